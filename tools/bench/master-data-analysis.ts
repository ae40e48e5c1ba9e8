/*
 * Times the master data analysis of all packages after one cell has changed, against the same
 * analysis of a project just built. `asked` goes from round to round with its edits, while `fresh`
 * is built anew after each one because the floor has analysed it.
 */
import { packageMasterDataAnalysis } from '#core/deploy/rows/package-analysis.ts'
import type { Project } from '#core/model/project/project.ts'
import { largeProject, largeProjectType, withPriceInFirstRow } from '#fixtures/large-project.ts'
import { smallCatalog as catalog } from '#fixtures/small-catalog.ts'
import type { Bench } from './ratio.ts'

/** A type whose rows a resource reads. */
const SENT = largeProjectType(40, 1)

const build = (): Project => largeProject({ packages: 40, types: 400, rows: 30_000, keys: true })

function analyze(project: Project): void {
  for (const pkg of project) packageMasterDataAnalysis({ catalog, pkg, project })
}

let fresh = build()
let asked = build()
// Done once without timing, so that the first measured edit also follows on an analysed project.
analyze(asked)
let edits = 0

export const masterDataAnalysis: Bench = {
  name: 'a cell changed and the master data of 40 packages judged',
  floorName: 'all of it judged anew',
  bar: 0.05,
  rounds: 9,
  floor: () => analyze(fresh),
  measured() {
    edits += 1
    // The rising number gives the cell another price each time.
    asked = withPriceInFirstRow(asked, SENT, edits)
    analyze(asked)
  },
  afterEach() {
    fresh = build()
  },
}
