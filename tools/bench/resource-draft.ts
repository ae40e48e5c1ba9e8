/*
 * Times judging one changed binding of a resource against analysing its whole package for the
 * first time. One project is analysed and has 50 drafts judged while the module loads, and the
 * measured runs go on with it. The floor gets a project that is built anew after a run. Drafts are
 * never put into the project: they are judged beside the stored resource.
 */
import { packageMasterDataAnalysis } from '#core/deploy/rows/package-analysis.ts'
import { judgeMasterDataEdit } from '#core/editing/resources/judge-edit.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { largeProject } from '#fixtures/large-project.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import type { Bench } from './ratio.ts'

const build = (): Project => largeProject({ packages: 40, types: 400, rows: 30_000, resources: true })

/** The package with the most resources, and the one of them with the most bindings. */
function edited(project: Project): { readonly pkg: Package; readonly resource: MasterDataResource } {
  const [pkg] = project.packages.toArray().toSorted((a, b) => b.masterDataResources.size - a.masterDataResources.size)
  // The empty list lets the destructuring work without a package, so that the error below is what
  // gets reported.
  const [resource] =
    pkg?.masterDataResources.toArray().toSorted((a, b) => b.declaredBindings.size - a.declaredBindings.size) ?? []
  if (pkg === undefined || resource === undefined) throw new Error('The project has resources')
  return { pkg, resource }
}

let fresh = build()
const asked = build()
/**
 * This package and resource belong to the asked project and are judged with it; the floor looks up
 * the package of its own project.
 */
const { pkg, resource: stored } = edited(asked)
let letters = 0

/** Another value in the last of its bindings. */
function typed(): MasterDataResource {
  letters += 1
  // Reversing brings the last binding to the front, and the others are turned back below: a, b, c
  // becomes a, b and a changed c.
  const [last, ...others] = stored.declaredBindings.toArray().toReversed()
  if (last === undefined) return stored
  const { parameterName } = last
  // The counter makes each draft differ from those judged before.
  const changed = { kind: 'static', parameterName, value: letters } as const
  return { ...stored, declaredBindings: ValueBindingCollection.of([...others.toReversed(), changed]) }
}

packageMasterDataAnalysis({ catalog, pkg, project: asked })
// Whoever types has typed before.
for (let letter = 0; letter < 50; letter += 1) {
  judgeMasterDataEdit({ catalog, pkg, project: asked, stored, edited: typed() })
}

export const resourceDraft: Bench = {
  name: 'a draft judged after a letter',
  floorName: 'its package judged for the first time',
  bar: 0.1,
  rounds: 15,
  // The result is dropped with void, because measureRatio takes a returned value for the
  // milliseconds.
  floor: () => void packageMasterDataAnalysis({ catalog, pkg: edited(fresh).pkg, project: fresh }),
  measured: () => void judgeMasterDataEdit({ catalog, pkg, project: asked, stored, edited: typed() }),
  afterEach() {
    fresh = build()
  },
}
