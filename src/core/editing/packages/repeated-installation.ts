import type { ProjectEditReplay } from '#core/editing/journal/project-edit-journal.ts'
import type { PackageDependency } from '#core/model/package-sources/package-dependency.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import { versionRangeAdmits } from '#core/model/package-sources/version-requirement.ts'
import { EditablePackage } from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import { editProjectPackage } from '#core/model/project/edits/project-package-edits.ts'
import { withUnreachedPackagesRemoved } from '#core/model/project/installation/opening-reach.ts'
import type { Project } from '#core/model/project/project.ts'
import { CoreError } from '#core/values/errors/core-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { attachDependencyToTargetPackage } from './dependency-declaration.ts'
import { contentOf, withInstalledCopy } from './installed-copy.ts'

/** What an installation or an update did to a project, with all that it takes to do the same to another one. */
type Installation = {
  readonly installed: readonly InstalledPackage[]
  /** Of packages of the user's own. */
  readonly declarations: readonly ChangedDeclaration[]
}

type InstalledPackage = {
  readonly pkg: Package
  /** The release that it took the place of. */
  readonly replacedVersion?: string
}

type ChangedDeclaration = {
  readonly packageId: PackageId
  readonly dependencyPackageId: PackageId
  /** Missing when it was taken back. */
  readonly dependency?: PackageDependency | undefined
}

/**
 * Runs an installation again without network, because its packages are at hand. Null for an edit that did more than
 * install packages and declare them.
 */
export function replayOfInstallation(before: Project, after: Project): ProjectEditReplay | null {
  const own = after.packages.toArray().filter((pkg) => pkg.isEditable && before.packages.has(pkg.id))
  const installed = after.packages.toArray().flatMap((pkg) => installedPackage(before.getPackage(pkg.id), pkg))
  const edited = own.filter((pkg) => !isSameButDependencies(before.getPackage(pkg.id), pkg))
  // Only a new release lets names in the user's own packages follow, and does so again when it is repeated.
  if (edited.length > 0 && installed.every(({ replacedVersion }) => replacedVersion === undefined)) return null
  const installation: Installation = {
    installed,
    declarations: own.flatMap((pkg) => changedDeclarations(before.getPackage(pkg.id), pkg)),
  }
  const repeated = repeatInstallation(before, installation)
  if (repeated.kind === 'failure' || !hasSamePackages(repeated.value, after)) return null
  const isRepeated = (pkg: Package): boolean => {
    const again = repeated.value.getPackage(pkg.id)
    return again !== undefined && contentOf(again) === contentOf(pkg)
  }
  return edited.every(isRepeated) ? replayOf(installation) : null
}

const replayOf =
  (installation: Installation): ProjectEditReplay =>
  (project) =>
    repeatInstallation(project, installation)

const hasSamePackages = ({ packages }: Project, { packages: expected }: Project): boolean =>
  packages.size === expected.size && expected.toArray().every(({ id }) => packages.has(id))

function isSameButDependencies(before: Package | undefined, after: Package): boolean {
  const { structure, authoredInstances, overlayInstances } = after
  const { dependencies: _, ...others } = structure
  return before?.withFields({ ...others, authoredInstances, overlayInstances }) === before
}

function installedPackage(before: Package | undefined, pkg: Package): readonly InstalledPackage[] {
  if (before === undefined) return [{ pkg }]
  return pkg === before || pkg.isEditable ? [] : [{ pkg, replacedVersion: before.version }]
}

function changedDeclarations(before: Package | undefined, pkg: Package): readonly ChangedDeclaration[] {
  if (before === undefined || before.dependencies === pkg.dependencies) return []
  const ids = new Set([...before.dependencies.keys(), ...pkg.dependencies.keys()])
  return Array.from(ids)
    .filter((id) => before.dependencies.get(id) !== pkg.dependencies.get(id))
    .map((id) => ({ packageId: pkg.id, dependencyPackageId: id, dependency: pkg.dependencies.get(id) }))
}

function repeatInstallation(project: Project, { installed, declarations }: Installation): Result<Project, unknown> {
  const wanted = [
    ...declarations.flatMap(({ dependency }) => dependency ?? []),
    ...installed.flatMap(({ pkg }) => pkg.dependencies.toArray()),
  ]
  let repeated = project
  for (const one of installed) {
    const added = withPackage(repeated, one, wanted)
    if (added.kind === 'failure') return added
    repeated = added.value
  }
  for (const declaration of declarations) {
    const declared = withDeclaration(repeated, declaration)
    if (declared.kind === 'failure') return declared
    repeated = declared.value
  }
  const reduced = withUnreachedPackagesRemoved(project, repeated).project
  const cycle = reduced.dependencyGraph.cycleClosedSince(project.dependencyGraph)
  return cycle === undefined ? Result.success(reduced) : Result.failure(cycle)
}

/** A release that others have installed meanwhile stays, if it is one that was asked for. */
function withPackage(
  project: Project,
  { pkg, replacedVersion }: InstalledPackage,
  wanted: readonly PackageDependency[],
): Result<Project, unknown> {
  const present = project.getPackage(pkg.id)
  if (present === undefined) return withInstalledCopy(project, pkg)
  if (!present.isEditable && present.version === replacedVersion) return withInstalledCopy(project, pkg)
  const isWanted = ({ packageId, versionRange }: PackageDependency) =>
    packageId !== pkg.id || versionRange === undefined || versionRangeAdmits(versionRange, present.version)
  return !present.isEditable && PackageSource.equals(present.source, pkg.source) && wanted.every(isWanted)
    ? Result.success(project)
    : Result.failure(CoreError.duplicate('PackageId', pkg.id))
}

function withDeclaration(
  project: Project,
  { packageId, dependencyPackageId, dependency }: ChangedDeclaration,
): Result<Project, unknown> {
  if (dependency !== undefined) return attachDependencyToTargetPackage(project, packageId, dependency)
  if (!project.getPackage(packageId)?.dependencies.has(dependencyPackageId)) return Result.success(project)
  return editProjectPackage(project, packageId, (pkg) => EditablePackage.removeDependency(pkg, dependencyPackageId))
}
