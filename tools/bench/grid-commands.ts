/*
 * Times grid commands that write prices into a type with 10,000 rows, against copying one map of
 * those rows. `paste` plans a command from the rows of the present project, and `timeOfCommand`
 * runs it and keeps the resulting project. Each command thus works on the outcome of the one
 * before, in both benches.
 */
import { executeGridCommandInPackage } from '#core/editing/grid/commands/execute-grid-command.ts'
import { type GridCommandPayload, GridInstanceId, GridRowOperationTarget } from '#core/editing/grid/grid-payload.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { AuthoredRowTarget } from '#core/rows/identity/row-key.ts'
import { largeProject, largeProjectType } from '#fixtures/large-project.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import type { Bench } from './ratio.ts'

/** 10,000 rows. */
const LARGEST = largeProjectType(1, 1)

let project: Project | undefined
let edits = 0

/**
 * Built at the first use, then shared by both benches and replaced by each command.
 */
const openedProject = (): Project => {
  project ??= largeProject({ packages: 40, types: 400, rows: 30_000, resources: true })
  return project
}

const rowsOf = (opened: Project) => requirePackage(opened, LARGEST.packageId).pkg.authoredInstances.getByType(LARGEST)

/** As planned by the grid: a new price in the first rows. */
function paste(count: number): GridCommandPayload {
  edits += 1
  const targets: AuthoredRowTarget[] = []
  // Takes rows in their stored order and stops at `count`; with fewer rows than asked for, the
  // command just gets shorter.
  for (const { type, id, rowKey } of rowsOf(openedProject())) {
    if (targets.length === count) break
    targets.push({ kind: 'authored', type, id, rowKey })
  }
  // The values differ from cell to cell and from paste to paste: the first paste writes 1000,
  // 1001, 1002 and so on, the second 2000, 2001, 2002. A row keeps its index, so its price rises
  // each time and no write leaves a cell as it was.
  return {
    type: 'PASTE_CELLS',
    renames: [],
    changes: targets.map((target, index) => ({
      type: 'SET_VALUE',
      target: GridRowOperationTarget.authored(target),
      instanceId: GridInstanceId.fromInstanceId(target.id),
      propertyId: 'prop_price',
      newValue: edits * 1000 + index,
    })),
  }
}

/**
 * The payload is planned before the call, and the package is looked up before the clock starts, so
 * the time is that of the command alone.
 */
function timeOfCommand(payload: GridCommandPayload): number {
  const present = openedProject()
  const { pkg } = requirePackage(present, LARGEST.packageId)
  const start = performance.now()
  const outcome = executeGridCommandInPackage({
    project: present,
    pkg,
    catalog: smallCatalog,
    payload,
    definitionDomainTypeId: LARGEST.domainTypeId,
  })
  const time = performance.now() - start
  // A command that was refused or changed nothing would give a time for work that was not done.
  if (outcome.kind === 'refused' || outcome.change === undefined) throw new Error('the command writes cells')
  // The next paste reads its rows from here, so its targets match the project it is run on.
  project = outcome.project
  return time
}

/** What a table does before anything else: one map of all its rows is copied. */
function timeOfCopying(): number {
  // The first map is filled outside the measured time; only the copy from map to map is timed.
  const entries = new Map(rowsOf(openedProject()).entries())
  const start = performance.now()
  const copy = new Map(entries)
  const time = performance.now() - start
  if (copy.size !== entries.size) throw new Error('the copy has all entries')
  return time
}

export const gridCommands: readonly Bench[] = [
  {
    name: 'a cell among 10,000 rows written as a command',
    floorName: 'copying a map of 10,000 entries',
    bar: 9,
    rounds: 60,
    floor: async () => timeOfCopying(),
    measured: async () => timeOfCommand(paste(1)),
  },
  {
    name: '10,000 cells pasted by one command',
    floorName: 'copying a map of 10,000 entries',
    bar: 100,
    rounds: 15,
    floor: async () => timeOfCopying(),
    measured: async () => timeOfCommand(paste(10_000)),
  },
]
