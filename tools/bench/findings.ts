/*
 * Times how long the validation of a large project takes after a small edit, against a floor that
 * mostly asks the same of a project not judged before. The module keeps three variables between
 * rounds: `fresh` is replaced once it has been judged, `judged` carries every edit on to the next
 * round, and `edits` numbers them. `afterEdit` turns an edit and a question into a bench over
 * these variables. The first and the last bench are written out by hand, because they measure
 * loading and deletion instead of an edit.
 */
import type { Project } from '#core/model/project/project.ts'
import { toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import { analyzeDomainTypeDeletionImpact } from '#core/validation/deletion/type-deletion.ts'
import { cachedInstanceValidation } from '#core/validation/instances/instance-validation.ts'
import { collectPackageValidationDetails } from '#core/validation/packages/package-details.ts'
import {
  largeProject,
  largeProjectType,
  withFirstRowRenamed,
  withPriceInFirstRow,
  withPriceRenamed,
} from '#fixtures/large-project.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import type { Bench } from './ratio.ts'

/** It has a third of all rows. */
const LARGEST = largeProjectType(1, 1)

const build = (): Project => largeProject({ packages: 40, types: 400, rows: 30_000, resources: true })

/**
 * Made once at load, so the floor of the first bench times the parsing alone and not the encoding.
 */
const snapshotText = JSON.stringify(toProjectSnapshotDto(build()))

const packageOfLargest = (project: Project) => {
  const pkg = project.getPackage(LARGEST.packageId)
  if (pkg === undefined) throw new Error('The project has the package')
  return pkg
}

const judgeRowsOfLargest = (project: Project): unknown =>
  cachedInstanceValidation({ project, catalog, pkg: packageOfLargest(project), type: LARGEST })

/**
 * Goes type by type through the rows only; `judge` below asks for the details of whole packages.
 */
function judgeRows(project: Project): void {
  for (const pkg of project) {
    for (const type of pkg.authoredInstances.types) cachedInstanceValidation({ project, catalog, pkg, type })
  }
}

function judge(project: Project): void {
  for (const pkg of project) collectPackageValidationDetails({ pkg, project, catalog })
}

/** As the window asks while somebody types: what only a deployment finds stays as it was. */
const earlier = { ofDeployment: [] }

function judgeTyped(project: Project): void {
  for (const pkg of project) collectPackageValidationDetails({ pkg, project, catalog, earlier })
}

/**
 * Two separate builds, because judging one must not count as having judged the other. Only
 * `judged` is gone through here, before the first edit.
 */
let fresh = build()
let judged = build()
judge(judged)
/**
 * Shared by all edit benches, so no two edits get the same number. If the third edit is a new
 * price it writes 3, if it renames a row it writes `renamed_3`.
 */
let edits = 0

type EditBench = Pick<Bench, 'name' | 'bar'> & {
  readonly edit: (project: Project, number: number) => Project
  /** What is asked after each edit. */
  readonly ask: (project: Project) => unknown
  /** Asked of a project of which nothing is known yet; the same when absent. */
  readonly floor?: (project: Project) => unknown
}

/**
 * The label is chosen by comparing functions: without a `floor` the question itself is used, and
 * both are the same. Every other floor is labelled as judging all packages, so only a function
 * that does this may be passed.
 */
const afterEdit = ({ name, bar, edit, ask, floor = ask }: EditBench): Bench => ({
  name,
  floorName: floor === ask ? 'the same of a project that was just loaded' : 'all packages of one that was just loaded',
  bar,
  rounds: 9,
  // Inside the method `floor` still means the destructured argument, since a method's name is no
  // variable in its own body.
  floor() {
    floor(fresh)
  },
  measured() {
    // The edit is part of the measured time, along with the question. Its result replaces
    // `judged`, so the next round edits a project that was asked about before.
    edits += 1
    judged = edit(judged, edits)
    ask(judged)
  },
  // The floor has used up `fresh` by judging it; without a new build the next floor would meet a
  // project that is already known.
  afterEach() {
    fresh = build()
  },
})

const editCell = (project: Project, number: number): Project => withPriceInFirstRow(project, LARGEST, number)

export const findings: readonly Bench[] = [
  {
    name: 'all packages judged after loading',
    floorName: 'JSON.parse of their text',
    bar: 60,
    rounds: 9,
    floor() {
      JSON.parse(snapshotText)
    },
    // Reads `fresh` when called, and so gets the build that `afterEach` put there last.
    measured: () => judge(fresh),
    afterEach() {
      fresh = build()
    },
  },
  afterEdit({ name: 'a cell changed and 10,000 rows judged', bar: 0.1, edit: editCell, ask: judgeRowsOfLargest }),
  afterEdit({
    name: 'a row renamed and 10,000 rows judged',
    bar: 0.2,
    edit: (project, number) => withFirstRowRenamed(project, LARGEST, `renamed_${number}`),
    ask: judgeRowsOfLargest,
  }),
  afterEdit({
    name: 'a property renamed and the rows of all packages judged',
    bar: 0.5,
    edit: (project, number) => withPriceRenamed(project, LARGEST, `price${number}`),
    ask: judgeRows,
  }),
  afterEdit({
    name: 'a cell changed and its package judged',
    bar: 0.05,
    edit: editCell,
    // Only the edited package is asked about, while the floor judges all 40.
    ask: (project) => collectPackageValidationDetails({ pkg: packageOfLargest(project), project, catalog, earlier }),
    floor: judge,
  }),
  afterEdit({
    name: 'a cell changed and all packages judged',
    bar: 0.15,
    edit: editCell,
    ask: judgeTyped,
    floor: judge,
  }),
  afterEdit({ name: 'a cell changed and all packages judged as deployed', bar: 0.3, edit: editCell, ask: judge }),
  {
    name: 'the impact of deleting a type of the package on which all others build',
    floorName: 'all packages judged after loading',
    bar: 0.2,
    rounds: 9,
    floor: () => judge(fresh),
    // The result is dropped and `judged` stays as it is: the impact is worked out without deleting
    // the type.
    measured() {
      const { packageId, domainTypeId: typeId } = LARGEST
      analyzeDomainTypeDeletionImpact({ project: judged, catalog, packageId, typeId })
    },
    // The window has judged a project before anything is deleted from it.
    afterEach() {
      fresh = build()
      judged = build()
      judge(judged)
    },
  },
]
