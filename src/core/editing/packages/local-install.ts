import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { PackageDependency } from '#core/model/package-sources/package-dependency.ts'
import { type LocalFilePackageSource, PackageSource } from '#core/model/package-sources/package-source.ts'
import { validateEditableTargetPackage } from '#core/model/packages/editable-package.ts'
import { resolveInstallationSources } from '#core/model/packages/installation-sources.ts'
import type { Package } from '#core/model/packages/package.ts'
import { checkPersistedPackageDirectoryName } from '#core/model/persistence/package-directory-name.ts'
import { withUnreachedPackagesRemoved } from '#core/model/project/installation/opening-reach.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { attachDependencyToTargetPackage } from './dependency-declaration.ts'
import {
  bundledIdMismatch,
  installedPackageRemovals,
  refuseForInstalled,
  refuseNewDependencyCycle,
} from './install-refusals.ts'
import { withInstalledCopy } from './installed-copy.ts'

/** Packages that were read from folders: the one that was chosen, and those that came along. */
export type ReadPackages = { readonly packages: readonly Package[]; readonly importedPackageId: PackageId }

type Target = {
  readonly project: Project
  /** Declares the dependency on the installed package. */
  readonly targetPackageId: PackageId
  readonly lockEntries: readonly ProjectLockEntry[]
}

type PackageOrigin =
  | { readonly sourceKind: 'bundled' }
  /** Folders by package id. */
  | { readonly sourceKind: 'localFile'; readonly sourcePaths: Readonly<Record<string, string>> }

type LocalInstall = Target & ReadPackages & PackageOrigin

type PutPackages = {
  readonly added: Project
  /** Under which source others declare a package. */
  readonly sourceOf: (id: PackageId) => PackageSource
}

/** Puts packages into the project, also in the place of those that are there. No other package changes. */
export function putReadPackages(put: AddedPackages & PackageOrigin): Result<PutPackages, ApplicationError> {
  const { packages } = put
  const sources = put.sourceKind === 'localFile' ? localFileSources(packages, put.sourcePaths) : undefined
  if (sources?.kind === 'failure') return sources
  // The project folder keeps a feature package, where those that depend on it expect it.
  const sourceOf = (id: PackageId): PackageSource => sources?.value.get(id) ?? PackageSource.project()
  const declaredSources = new Map(packages.map(({ id }) => [id, sourceOf(id)]))
  const installed = packages.map((pkg) => {
    const source = put.sourceKind === 'bundled' ? PackageSource.bundled() : sourceOf(pkg.id)
    return resolveInstallationSources(pkg, declaredSources, source)
  })
  return Result.map(addPackagesToProject({ ...put, packages: installed }), (added) => ({ added, sourceOf }))
}

/** Adds packages that lie in folders of this computer, or that ship with the application. */
export function installLocalFilePackage(install: LocalInstall): Result<Project, ApplicationError> {
  const { project, importedPackageId, targetPackageId } = install
  const target = validateEditableTargetPackage(project, targetPackageId)
  if (target.kind === 'failure') return Result.failure(toApplicationError(target.error))
  const put = putReadPackages(install)
  if (put.kind === 'failure') return put
  const { added, sourceOf } = put.value
  const dependency = PackageDependency.unranged(importedPackageId, sourceOf(importedPackageId))
  const attached = attachDependencyToTargetPackage(added, targetPackageId, dependency)
  if (attached.kind === 'failure') return attached
  const reduced = withUnreachedPackagesRemoved(project, attached.value)
  const edge = { packageId: targetPackageId, dependencyPackageId: importedPackageId }
  return refuseNewDependencyCycle(project, reduced.project, edge)
}

function localFileSources(
  packages: readonly Package[],
  sourcePaths: Readonly<Record<string, string>>,
): Result<ReadonlyMap<PackageId, LocalFilePackageSource>, ApplicationError> {
  const sources = Result.traverse(packages, ({ id }) =>
    Result.map(localFileSource(id, sourcePaths), (source) => [id, source] as const),
  )
  return Result.map(sources, (entries) => new Map(entries))
}

function localFileSource(
  packageId: PackageId,
  sourcePaths: Readonly<Record<string, string>>,
): Result<LocalFilePackageSource, ApplicationError> {
  const field = 'sourcePaths'
  const sourcePath = Object.hasOwn(sourcePaths, packageId) ? sourcePaths[packageId] : undefined
  if (sourcePath === undefined) {
    const context = { packageId }
    return Result.failure(typedValidationError({ field, code: 'localPackage.sourcePathMissing', context }))
  }
  const source = PackageSource.localFile(sourcePath)
  if (source.kind === 'failure') {
    const cause = { ...source.error, packageId }
    return Result.failure(typedValidationError({ field, code: 'emptyPackageSourceField', cause }))
  }
  if (!ABSOLUTE_PATH.test(sourcePath)) {
    const context = { packageId, sourcePath }
    return Result.failure(typedValidationError({ field, code: 'localPackage.sourcePathNotAbsolute', context }))
  }
  return source
}

/** Of any system: a project is opened on several. */
const ABSOLUTE_PATH = /^(?:\/|[A-Za-z]:[\\/]|\\\\)/

type AddedPackages = Pick<Target, 'project' | 'lockEntries'> & { readonly packages: readonly Package[] }

/** A package that is there already must have the same kind of source; it is replaced. */
function addPackagesToProject({ project, lockEntries, packages }: AddedPackages): Result<Project, ApplicationError> {
  let current = project
  for (const pkg of packages) {
    const installed = current.getPackage(pkg.id)
    if (installed !== undefined && installed.source.kind !== pkg.source.kind) {
      const context = { packageId: pkg.id, sourceKind: installed.source.kind }
      const removals = installedPackageRemovals({ project, installed, lockEntries })
      return Result.failure(
        refuseForInstalled({ field: 'packages', code: 'localPackage.sourceKindConflict', context }, removals),
      )
    }
    if (installed === undefined && pkg.source.kind === 'bundled') {
      const directory = checkPersistedPackageDirectoryName(current, pkg.id)
      if (directory.kind === 'failure') return directory
    }
    const added = withInstalledCopy(current, pkg)
    if (added.kind === 'failure') return added
    current = added.value
  }
  return Result.success(current)
}

type BundledInstall<Loaded extends ReadPackages, Failure> = Target & {
  /** Of the feature. */
  readonly packageId: PackageId
  readonly load: (packageId: PackageId) => Promise<Result<Loaded, Failure>>
}

type BundledInstallFailure<Failure> = {
  readonly packageId: PackageId
  readonly reason:
    | { readonly kind: 'unloaded'; readonly failure: Failure }
    | {
        readonly kind: 'refused'
        readonly error: ApplicationError
        readonly diagnostics: readonly Diagnostic[]
      }
}

/** Adds a feature that ships with the application. */
export async function installBundled<Loaded extends ReadPackages, Failure>({
  packageId,
  load,
  ...target
}: BundledInstall<Loaded, Failure>): Promise<
  Result<{ readonly project: Project; readonly loaded: Loaded }, BundledInstallFailure<Failure>>
> {
  const loaded = await load(packageId)
  if (loaded.kind === 'failure') {
    return Result.failure({ packageId, reason: { kind: 'unloaded', failure: loaded.error } })
  }
  const { packages, importedPackageId } = loaded.value
  const installed =
    importedPackageId === packageId
      ? installLocalFilePackage({ ...target, packages, importedPackageId, sourceKind: 'bundled' })
      : Result.failure(bundledIdMismatch(packageId, importedPackageId))
  return installed.kind === 'success'
    ? Result.success({ project: installed.value, loaded: loaded.value })
    : Result.failure({ packageId, reason: { kind: 'refused', error: installed.error, diagnostics: [] } })
}
