/*
 * Times how the ids of rows are judged: many rows that store one id, all rows of a large project,
 * and all rows again after one changed cell. The first two and the floor of the third need
 * projects that were not judged before, which are rebuilt after a run. The edited project is
 * judged once on loading and then carried from run to run.
 */
import type { Project } from '#core/model/project/project.ts'
import { ProjectDiagnostics } from '#core/rows/identity/findings/identity-diagnostics.ts'
import { largeProject, largeProjectType, withPriceInFirstRow } from '#fixtures/large-project.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import type { Bench } from './ratio.ts'

/** A type of 50 rows on which nothing builds. */
const ORDINARY = largeProjectType(40, 2)

const build = (): Project => largeProject({ packages: 40, types: 400, rows: 30_000, keys: true })

/** The least that finds equal ids: the texts of the key members, joined. */
function joinKeys(project: Project): void {
  const rows = new Map<string, string>()
  for (const pkg of project) {
    for (const row of pkg.authoredInstances) {
      // Values that are not text give an empty list and so drop out; the texts "a" and "b" become
      // "a.b".
      const members = [...row.values].flatMap(([, value]) => (typeof value === 'string' ? [value] : []))
      rows.set(members.join('.'), row.id)
    }
  }
}

let fresh = build()
let asked = build()
// Judged before any edit, so that the first measured run also has an earlier judgement behind it.
ProjectDiagnostics.analyzeInstanceIdentity(asked)
let edits = 0

/** A bad import gave all rows one id, though their keys differ. */
const withOneId = (count: number): Project =>
  buildProject({
    core: {
      types: { Item: { key: ['code'], properties: { code: 'string' } } },
      authoredInstances: Array.from({ length: count }, (_, index) => ({
        type: { packageId: 'core', domainTypeId: 'dt_Item' },
        id: 'same',
        rowKey: `row_${index}`,
        values: { prop_code: `c${index}` },
      })),
    },
  })

/**
 * Ten times the rows: work that grows in step with them gives a ratio near 10, work that grows
 * with their square one near 100. The bar of 40 lies between.
 */
let [few, many] = [withOneId(2000), withOneId(20_000)]

export const rowIdentity: readonly Bench[] = [
  {
    name: 'the ids of 20,000 rows that store one judged',
    floorName: 'those of 2,000',
    bar: 40,
    rounds: 5,
    // Void keeps the result from being taken for a time in milliseconds.
    floor: () => void ProjectDiagnostics.analyzeInstanceIdentity(few),
    measured: () => void ProjectDiagnostics.analyzeInstanceIdentity(many),
    afterEach() {
      ;[few, many] = [withOneId(2000), withOneId(20_000)]
    },
  },
  {
    name: 'the ids of 30,000 rows judged',
    floorName: 'joining the members of their keys',
    bar: 4,
    rounds: 9,
    floor: () => joinKeys(fresh),
    measured() {
      ProjectDiagnostics.analyzeInstanceIdentity(fresh)
    },
    afterEach() {
      fresh = build()
    },
  },
  {
    name: 'a cell changed and all row ids judged',
    floorName: 'all row ids judged anew',
    bar: 0.1,
    rounds: 9,
    floor() {
      ProjectDiagnostics.analyzeInstanceIdentity(fresh)
    },
    measured() {
      // A new price per run makes a real change. If judging anew takes 200 ms, the bar leaves 20
      // ms for edit and judgement together.
      edits += 1
      asked = withPriceInFirstRow(asked, ORDINARY, edits)
      ProjectDiagnostics.analyzeInstanceIdentity(asked)
    },
    afterEach() {
      fresh = build()
    },
  },
]
