/*
 * Works out what a project loses when a package gives up a dependency, and words it for the
 * command line. removeDependencyAndOrphan makes the edit and returns a new project value;
 * describeRemovalEffects replays that same edit over a list of removals and compares the packages
 * before and after, so the text follows from the real edit. The two hints choose which removals to
 * propose, going through readOnlyDependencyRoutes where the declaring package is read-only, and
 * spell them as commands with removalCommand. Project values are passed along from step to step,
 * and the functions hand back results and strings for the caller to show.
 */
import { join } from 'node:path'
import type { CliDiagnostic } from '#cli/frame/cli-result.ts'
import { projectLabel } from '#cli/frame/project/project-dir.ts'
import { optionText } from '#cli/frame/shell-word.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { Package } from '#core/model/packages/package.ts'
import { packageFileStem } from '#core/model/persistence/persistence-naming.ts'
import {
  type KeptByReadOnlyPackages,
  readOnlyDependencyRoutes,
  remove,
  removeDependency,
} from '#core/model/project/edits/project-package-edits.ts'
import type { ProjectEditRefusal } from '#core/model/project/edits/project-revisions.ts'
import type { DependencyDeletion } from '#core/model/project/installation/installed-release.ts'
import { ProjectLock } from '#core/model/project/installation/project-lock.ts'
import type { Project } from '#core/model/project/project.ts'
import { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { DependencyDeletionImpact } from '#core/validation/deletion/dependency-deletion.ts'
import { COMMAND_NAME } from '#core/values/app-identity.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

export type RemovalOutcome = {
  readonly project: Project
  /** Packages that still depend on the dependency. */
  readonly dependents: readonly Package[]
  /** Packages that left the project, the dependency among them. */
  readonly leftWithIt: readonly PackageId[]
}

type RefusedRemoval = {
  readonly error: ProjectEditRefusal | KeptByReadOnlyPackages
  /** Before the refused edit. */
  readonly project: Project
}

/** Takes back a dependency, and takes out of the project what nothing needs any more. The user's own packages stay. */
export function removeDependencyAndOrphan(
  before: Project,
  { targetPackageId, dependencyPackageId }: DependencyDeletion,
): Result<RemovalOutcome, RefusedRemoval> {
  // The edit runs in two steps, each on the project the step before returned: first the
  // declaration goes, then, if nobody else needs it, the package itself.
  const released = removeDependency({ project: before, packageId: targetPackageId, dependencyPackageId })
  if (released.kind === 'failure') return Result.failure({ error: released.error, project: before })
  const { project, removedPackageIds } = released.value
  // Read from the edited project, so the target package is no longer counted for the declaration
  // it has just lost.
  const dependents = project.dependencyGraph.getDirectDependents(dependencyPackageId)
  // The comparison with false matters: if the first edit has already taken the package out,
  // getPackage gives undefined, this is not an orphan, and remove is not asked for a package that
  // is gone. An editable package stays even with no dependents.
  const isOrphan = dependents.length === 0 && project.getPackage(dependencyPackageId)?.isEditable === false
  if (!isOrphan) return Result.success({ project, dependents, leftWithIt: removedPackageIds })
  const removed = remove({ project, packageId: dependencyPackageId })
  // This failure carries the project after the first edit, not `before`, because that is the state
  // in which the second edit was refused.
  if (removed.kind === 'failure') return Result.failure({ error: removed.error, project })
  const leftWithIt = [...removedPackageIds, ...removed.value.removedPackageIds]
  return Result.success({ project: removed.value.project, dependents, leftWithIt })
}

export type RemovalContext = {
  /** As it was given. */
  readonly projectDir: string
  readonly lockEntries: readonly ProjectLockEntry[]
}

/** The command that takes back a dependency. */
export const removalCommand = (
  { targetPackageId, dependencyPackageId }: DependencyDeletion,
  projectDir: string,
): string =>
  [
    `${COMMAND_NAME} package remove`,
    optionText('package', dependencyPackageId),
    optionText('target-package', targetPackageId),
    optionText('dir', projectDir),
  ].join(' ')

/** A sentence on what leaves the project with the dependencies, after a blank; empty when nothing does. */
export function describeRemovalEffects(
  project: Project,
  removals: readonly DependencyDeletion[],
  context: RemovalContext,
  leadWords: string,
): string {
  // Each removal starts from what the previous one left. With A and B both declaring a read-only
  // C, the first removal leaves C in place because B still depends on it; the second finds no
  // dependents and takes C out. Checking each removal against the original project would miss
  // that.
  let after = project
  for (const removal of removals) {
    const removed = removeDependencyAndOrphan(after, removal)
    // One refused removal drops the whole sentence, since the effects of a half-done list would
    // mislead.
    if (removed.kind === 'failure') return ''
    after = removed.value.project
  }
  // Filters the packages of the original project, because effectOn needs their source and the
  // project afterwards no longer holds them.
  const gone = project.packages.toArray().filter(({ id }) => !after.packages.has(id))
  return gone.length === 0 ? '' : ` ${leadWords} ${gone.map((pkg) => effectOn(pkg, context)).join(', and ')}.`
}

function effectOn({ id, source }: Package, { projectDir, lockEntries }: RemovalContext): string {
  // A package kept in the project directory loses its file there, so the path is named. For other
  // sources only the project's entry goes, and the text says that the files stay.
  if (PackageSource.isPersistedInProjectDirectory(source)) {
    return `deletes ${join(projectLabel(projectDir), 'packages', packageFileStem(id))}`
  }
  // The pin is mentioned only when the lock entries hold one for this package.
  const pin = ProjectLock.entryOf(lockEntries, id) === undefined ? '' : ' with its pin in project-lock.json'
  return `takes ${id} out of the project${pin}, leaving its files where they are`
}

/** What people call the things of a package that lose something, and its rows. */
const THING_LABELS: Readonly<Record<ProblemSubject['kind'] | 'row', readonly [one: string, several: string]>> = {
  domainType: ['type', 'types'],
  masterDataResource: ['resource', 'resources'],
  userDataResource: ['player data resource', 'player data resources'],
  actionTransform: ['transform', 'transforms'],
  uiComponent: ['UI component', 'UI components'],
  row: ['row', 'rows'],
  package: ['fault of its own', 'faults of its own'],
}

/** One warning for all packages that a removed dependency leaves with references to nothing. */
export function danglingReferenceWarnings(
  { packages }: DependencyDeletionImpact,
  { dependencyPackageId, targetPackageId }: DependencyDeletion,
): readonly CliDiagnostic[] {
  if (packages.length === 0) return []
  const counts = packages.map(({ packageId, things, errors, rowCount }) => {
    // A thing can turn up both among the listed things and as the subject of an error. Both lists
    // are joined here and made distinct below, so that it is counted once.
    const subjects = [...[...things.values()].flat(), ...errors.map(({ subject }) => subject)]
    const byKind = Map.groupBy(ProblemSubject.distinct(subjects), ({ kind }): string => kind)
    // Going through the labels, not the groups, keeps the kinds in the same order for each
    // package. Rows are no subjects and have their own count. One type and a rowCount of 3 give "1
    // type, 3 rows"; kinds with a count of 0 are left out.
    const texts = Object.entries(THING_LABELS).flatMap(([kind, [one, several]]) => {
      const count = kind === 'row' ? rowCount : (byKind.get(kind)?.length ?? 0)
      return count === 0 ? [] : [`${count} ${count === 1 ? one : several}`]
    })
    return `${packageId}: ${texts.join(', ')}`
  })
  const message =
    `Removing ${dependencyPackageId} from ${targetPackageId} leaves references that no longer resolve in ` +
    counts.join('; ')
  return [{ severity: 'warning', message }]
}

/** Who declares a dependency that the target package does not declare, and how to take it back there. */
export function undeclaredDependencyHint(
  project: Project,
  dependencyPackageId: PackageId,
  context: RemovalContext,
): string {
  const declaring = project.packages.toArray().filter(({ dependencies }) => dependencies.has(dependencyPackageId))
  const editableIds = declaring.filter(({ isEditable }) => isEditable).map(({ id }) => id)
  // These are alternatives, so each is described alone against the same project, not as a
  // sequence.
  const effects = editableIds.map((targetPackageId) => {
    const removal = { targetPackageId, dependencyPackageId }
    return describeRemovalEffects(project, [removal], context, `Removing it from ${targetPackageId}`)
  })
  const byTarget =
    editableIds.length === 0
      ? []
      : [`Pass --target-package with the package that declares it: ${editableIds.join(', ')}.${effects.join('')}`]
  // The routes are asked for the declaring package, not for the dependency: a declaration in a
  // read-only package goes only when that package goes. A package without routes adds no sentence.
  const byRoutes = declaring.flatMap(({ id }) => {
    const routes = readOnlyDependencyRoutes(project, id)
    if (routes.length === 0) return []
    const { commands, effects: routeEffects } = describeRoutes(project, routes, context)
    return [
      `${id} declares it but is read-only, so the declaration leaves only with the dependency that brings ${id} in: ` +
        `${commands}.${routeEffects}`,
    ]
  })
  const parts = [...byTarget, ...byRoutes]
  return parts.length === 0 ? `No package of the project declares ${dependencyPackageId}.` : parts.join(' ')
}

/** How to take out of the project what other packages still need. It goes on a sentence without its full stop. */
export function stillDependedHint(
  project: Project,
  dependencyPackageId: PackageId,
  dependents: readonly Package[],
  context: RemovalContext,
): string {
  // An editable dependent can drop the dependency itself; a read-only one has to leave the
  // project, so its routes are taken instead.
  const found = dependents.flatMap(({ id, isEditable }) =>
    isEditable ? [{ targetPackageId: id, dependencyPackageId }] : readOnlyDependencyRoutes(project, id),
  )
  // Two read-only dependents may be brought in by the same declaration. Keying by the command text
  // keeps such a route once, so the user is not told to run the same command twice.
  const routes = [...new Map(found.map((route) => [removalCommand(route, context.projectDir), route])).values()]
  if (routes.length === 0) return ''
  const readOnlyIds = dependents.filter(({ isEditable }) => !isEditable).map(({ id }) => id)
  const { commands, effects } = describeRoutes(project, routes, context)
  return `. To take it out of the project as well, run ${commands}${readOnlyNote(readOnlyIds)}.${effects}`
}

function readOnlyNote(ids: readonly PackageId[]): string {
  if (ids.length === 0) return ''
  return ids.length === 1
    ? ` (${ids[0]} is read-only, so it goes with the dependency that brings it in)`
    : ` (${ids.join(', ')} are read-only, so they go with the dependency that brings them in)`
}

/**
 * The commands are joined with "and" because all of them are to be run; the effects are therefore
 * worked out for the whole list in the same order.
 */
const describeRoutes = (project: Project, routes: readonly DependencyDeletion[], context: RemovalContext) => ({
  commands: routes.map((route) => removalCommand(route, context.projectDir)).join(' and '),
  effects: describeRemovalEffects(project, routes, context, routes.length === 1 ? 'Running it' : 'Running them'),
})
