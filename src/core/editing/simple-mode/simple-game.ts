import type { Catalog } from '#core/catalog/catalog.ts'
import {
  type DeployProjectEntry,
  type DeployProjectPreparation,
  prepareDeployProject,
} from '#core/deploy/template/preparation/project-preparation.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { type Forecast, forecastOf } from '#core/project-report/forecast.ts'
import type { PackageReport } from '#core/project-report/package-report.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { textHash } from '#core/values/names/text-hash.ts'
import { type PublishObstacles, publishObstacles } from './publish-refusals.ts'
import { type SimpleTableGroup, visibleSimpleTableGroups } from './simple-tables.ts'

/** What simple mode reads of one revision of a project. */
export type JudgedGame = {
  readonly groups: readonly SimpleTableGroup[]
  readonly features: ReadonlySet<PackageId>
  readonly mistakes: ReadonlyMap<string, number>
  readonly outcome: Forecast['outcome']
  readonly obstacles: PublishObstacles
  readonly preflight: DeployProjectPreparation['preflight']
  /** Of all packages that send something, or would if nothing kept them back. */
  readonly revisions: ReadonlyMap<PackageId, string>
}

type Question = {
  readonly project: Project
  readonly catalog: Catalog
  readonly load: readonly Diagnostic[]
  readonly reportOf: (pkg: Package) => Pick<PackageReport, 'tables'>
}

/** Takes a moment, unless all of this was judged before. */
export function judgeGame({ project, catalog, load, reportOf }: Question): JudgedGame {
  const packages = Array.from(project)
  const forecast = forecastOf({ project, catalog, load, operation: 'deploy' })
  const { preflight, entries } = prepareDeployProject(project, catalog)
  const mistakes = new Map<string, number>()
  for (const pkg of packages.filter(({ isEditable }) => isEditable)) {
    for (const [key, { rowErrorCount }] of reportOf(pkg).tables) {
      mistakes.set(key, (mistakes.get(key) ?? 0) + rowErrorCount)
    }
  }
  return {
    groups: visibleSimpleTableGroups(project, catalog),
    features: new Set(packages.filter(({ isEditable }) => !isEditable).map(({ id }) => id)),
    mistakes,
    outcome: forecast?.outcome ?? 'nothingToRun',
    obstacles: publishObstacles(project, forecast ?? { refusals: [] }),
    preflight,
    revisions: new Map(entries.flatMap(revisionOf)),
  }
}

/** No text has this one: what is kept back differs from all that was sent. */
const KEPT_BACK = ''

function revisionOf({ packageId, preparation }: DeployProjectEntry): readonly (readonly [PackageId, string])[] {
  if (preparation.kind === 'noResources') return []
  return [
    [packageId, preparation.kind === 'ready' ? templateRevision(packageId, preparation.template.yaml) : KEPT_BACK],
  ]
}

/** Texts stay the same over most edits, and comparing them takes far less than their hash. */
const lastTexts = new Map<PackageId, { readonly yaml: string; readonly revision: string }>()

/** The same for the same text, whenever and wherever it was made. */
export function templateRevision(packageId: PackageId, yaml: string): string {
  const last = lastTexts.get(packageId)
  if (last?.yaml === yaml) return last.revision
  const revision = textHash(yaml)
  lastTexts.set(packageId, { yaml, revision })
  return revision
}
