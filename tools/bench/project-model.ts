/*
 * Times work on the project model in memory: composing a type after an edit, asking the window's
 * questions again, restoring from a snapshot, and the memory that many edits leave. One project is
 * edited on from run to run and keeps what it was asked, while another is restored after a run so
 * that the floor meets it unasked. The edit counter is shared by all of them.
 */
import { getProjectCanonicalContext } from '#core/model/canonical-types/canonical-context.ts'
import type { Project } from '#core/model/project/project.ts'
import { restoreProjectSnapshot, toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import { Result } from '#core/values/result.ts'
import { largeProject, largeProjectType, withPriceInFirstRow, withPriceRenamed } from '#fixtures/large-project.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import type { Bench, HeapBench } from './ratio.ts'

/** The type of 10,000 rows, and one of 50 on which nothing builds. */
const LARGEST = largeProjectType(1, 1)
const ORDINARY = largeProjectType(40, 2)

const snapshotText = JSON.stringify(toProjectSnapshotDto(largeProject({ packages: 40, types: 400, rows: 30_000 })))
/**
 * Parses the text on each call, so the project is built from data that no earlier one holds.
 */
const restore = (): Project => Result.unwrap(restoreProjectSnapshot(JSON.parse(snapshotText)))

let edits = 0

/** Each time another value, so that no earlier answer fits. */
function nextEdit(): number {
  edits += 1
  return edits
}

/** What the window asks after every edit. */
function ask(project: Project): void {
  for (const pkg of project) project.typeIndex.resolvedTypesInPackage(pkg)
  getProjectCanonicalContext(project, smallCatalog)
  composeProjectRows(project, ORDINARY)
}

/** A project that nobody has asked anything yet; made while no time counts. */
let restored = restore()
let asked = restore()
ask(asked)

/**
 * The measured side includes the edit itself. With a floor of 100 ms, a bar of 0.05 leaves 5 ms
 * for the edit and all questions after it.
 */
const againstRestored = (name: string, bar: number, edit: (project: Project) => Project): Bench => ({
  name,
  floorName: 'the same questions to the project just restored',
  bar,
  rounds: 15,
  floor: () => ask(restored),
  measured() {
    asked = edit(asked)
    ask(asked)
  },
  // The floor uses up its project by asking it, so a new one has to be there before the next
  // round.
  afterEach() {
    restored = restore()
  },
})

const largestRows = new Map(Array.from({ length: 10_000 }, (_, index) => [`row_${index}`, index]))

export const projectModel: readonly Bench[] = [
  {
    name: 'a cell changed and its type of 10,000 rows composed',
    floorName: 'copying a map of 10,000 entries',
    bar: 7,
    rounds: 60,
    floor() {
      new Map(largestRows)
    },
    measured() {
      asked = withPriceInFirstRow(asked, LARGEST, nextEdit())
      composeProjectRows(asked, LARGEST)
    },
  },
  againstRestored('a cell changed and all types read', 0.05, (project) =>
    withPriceInFirstRow(project, ORDINARY, nextEdit()),
  ),
  againstRestored('a type changed and all types read', 0.4, (project) =>
    withPriceRenamed(project, ORDINARY, `price${nextEdit()}`),
  ),
  {
    name: 'a project restored',
    floorName: 'JSON.parse of its text',
    bar: 5,
    rounds: 15,
    floor() {
      JSON.parse(snapshotText)
    },
    // Parsing is part of this run too, so the bar of 5 leaves about four times the parsing for
    // building the project.
    measured() {
      restore()
    },
  },
]

let circleProject = restore()

export const projectHeap: HeapBench = {
  name: 'memory over 2,000 edits of types in packages that depend on each other',
  floorName: 'that after the first 200',
  bar: 1.5,
  samples: 10,
  stepsPerSample: 200,
  step(index) {
    // The index picks packages 2, 3 and 4 in turn. Each edit replaces the project before it, so
    // memory that still grows over the 10 samples of 200 steps is held from elsewhere.
    circleProject = withPriceRenamed(circleProject, largeProjectType(2 + (index % 3), 1), `price${nextEdit()}`)
    ask(circleProject)
  },
}
