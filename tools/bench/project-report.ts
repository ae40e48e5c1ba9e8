/*
 * Times the reports on a project after a changed cell against judging its packages as deployed,
 * and separating causes from consequences against collecting the findings. The first two
 * measurements and their floor edit one shared project in turn, and each run judges it whole again
 * before it ends. The last uses a small faulty project that is rebuilt after a run.
 */
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { forecastOf } from '#core/project-report/forecast.ts'
import { packageReport } from '#core/project-report/package-report.ts'
import { projectReport } from '#core/project-report/project-report.ts'
import { withoutConsequences } from '#core/validation/packages/consequences.ts'
import type { Fault } from '#core/validation/packages/findings.ts'
import { largeProject, largeProjectType, withPriceInFirstRow } from '#fixtures/large-project.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import type { Bench } from './ratio.ts'

const judgeDeployed = (project: Project): unknown =>
  Array.from(project, (pkg) => packageReport({ pkg, project, catalog }))

let project = largeProject({ packages: 40, types: 400, rows: 30_000, resources: true })
// Judged once up front, so that the very first edit also follows a judged project.
judgeDeployed(project)
let edits = 0

/** Each run follows an edit of its own, of a project that has been judged whole before it. */
const afterEdit = (ask: (project: Project) => unknown, before?: (project: Project) => unknown) => () => {
  edits += 1
  project = withPriceInFirstRow(project, largeProjectType(1, 1), edits)
  // Work done here lies between the edit and the clock. The forecast uses it to have the packages
  // judged already, so that only what it adds is timed.
  before?.(project)
  const start = performance.now()
  ask(project)
  const time = performance.now() - start
  // Runs after the time is taken, whatever was asked, so floor and measured runs leave the project
  // in the same state for the next edit.
  judgeDeployed(project)
  forecastOf({ operation: 'deploy', project, catalog, load: [] })
  return Promise.resolve(time)
}

const againstJudgement: Pick<Bench, 'floorName' | 'rounds' | 'floor'> = {
  floorName: 'all packages judged as deployed after it',
  rounds: 9,
  floor: afterEdit(judgeDeployed),
}

const FAULTY_ROWS = 10_000

/**
 * Every Item row stores a text where a number is declared, and Rank refers to a type that is not
 * declared, so there are faults in the rows as well as in a type.
 */
const faulty = () =>
  buildProject({
    game: {
      types: { Item: { properties: { price: 'int32' } }, Rank: { properties: { item: 'ref Gone' } } },
      rows: {
        Item: Object.fromEntries(Array.from({ length: FAULTY_ROWS }, (_, index) => [`i${index}`, { price: 'high' }])),
      },
    },
  })

let judged = faulty()
const findingsOf = (present: Project): readonly Fault[] =>
  Array.from(present, (pkg) => packageReport({ pkg, project: present, catalog })).flatMap(
    ({ subjects, findingsOf: of }) => subjects.flatMap(of),
  )

export const projectReports: readonly Bench[] = [
  {
    ...againstJudgement,
    name: 'the errors of a project counted after a cell was changed',
    bar: 1.1,
    measured: afterEdit((present) => projectReport({ project: present, catalog, load: [] })),
  },
  {
    ...againstJudgement,
    name: 'what a deployment would say after a cell was changed and all packages were judged',
    bar: 0.8,
    measured: afterEdit(
      (present) => forecastOf({ operation: 'deploy', project: present, catalog, load: [] }),
      judgeDeployed,
    ),
  },
  {
    name: 'causes told apart from what follows from them, for 10,000 faulty rows',
    floorName: 'the findings of these rows',
    bar: 0.2,
    rounds: 9,
    floor() {
      findingsOf(judged)
    },
    measured() {
      // Collecting the findings is the floor's work and stays outside the clock. A floor of 100 ms
      // thus leaves 20 ms for telling the causes apart.
      const found = findingsOf(judged)
      const [pkg] = judged
      const start = performance.now()
      if (pkg !== undefined) withoutConsequences(found, requirePackage(judged, pkg.id))
      return Promise.resolve(performance.now() - start)
    },
    afterEach() {
      // A rebuilt project has answered nothing yet, so the floor has to find everything again.
      judged = faulty()
    },
  },
]
