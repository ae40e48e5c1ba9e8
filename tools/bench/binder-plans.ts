import { planningOf } from '#codegen/binders/context/planning.ts'
import { planParentWrites } from '#codegen/binders/parent-rows/plan-parent-writes.ts'
import { binderFilePlans } from '#codegen/binders/plan/file-plans.ts'
import { buildProjectDeployTemplates } from '#core/deploy/template/preparation/export-entries.ts'
import type { Project } from '#core/model/project/project.ts'
import { restoreProjectSnapshot, toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import { Result } from '#core/values/result.ts'
import { EditedRows } from '#fixtures/grid-edits.ts'
import { largeProject } from '#fixtures/large-project.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import type { Bench } from './ratio.ts'

const textOf = (packages: number, types: number) =>
  JSON.stringify(toProjectSnapshotDto(largeProject({ packages, types, rows: 30_000, resources: true })))
const [whole, half] = [textOf(40, 400), textOf(20, 200)]
const restore = (text: string): Project => Result.unwrap(restoreProjectSnapshot(JSON.parse(text)))

/** All three steps, for all binders. */
function planBinders(project: Project): void {
  const binders = planParentWrites(planningOf(project, realCatalog, 'Game'))
  for (const entry of binders.entriesByTarget.values()) binderFilePlans(binders, entry)
}

/** Nothing is known yet of a project that was just loaded; loading it does not count. */
const timedOn = (text: string, run: (project: Project) => void) => async () => {
  const project = restore(text)
  const start = performance.now()
  run(project)
  return performance.now() - start
}

const rows = new EditedRows('p1.P1Type1', 'p1')
let edited = restore(whole)
let price = 0

export const binderPlans: readonly Bench[] = [
  {
    name: 'plan the binders of a large project',
    floorName: 'building its deploy templates',
    bar: 1,
    rounds: 7,
    floor: timedOn(whole, (project) => void buildProjectDeployTemplates(project, realCatalog)),
    measured: timedOn(whole, planBinders),
  },
  {
    name: 'plan the binders again after the edit of a cell',
    floorName: 'planning them first',
    bar: 0.01,
    rounds: 7,
    floor: timedOn(whole, planBinders),
    async measured() {
      price += 1
      edited = rows.apply(edited, {
        type: 'BATCH_UPDATE',
        changes: rows.set(edited, 'P1Type1_0', { price }),
      }).project
      const start = performance.now()
      planBinders(edited)
      return performance.now() - start
    },
  },
  {
    name: 'plan the binders of twice as many packages',
    floorName: 'planning those of half the project',
    bar: 2.5,
    rounds: 21,
    floor: timedOn(half, planBinders),
    measured: timedOn(whole, planBinders),
  },
]
