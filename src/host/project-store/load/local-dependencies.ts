import { dirname, join, resolve } from 'node:path'
import type { Catalog } from '#core/catalog/catalog.ts'
import { translateEnglish } from '#core/messages/english.ts'
import type { TextBelow } from '#core/messages/text-key.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { Package } from '#core/model/packages/package.ts'
import { parseDependencySpec } from '#core/model/persistence/package-manifest.ts'
import { packageFileStem } from '#core/model/persistence/persistence-naming.ts'
import { joinMessages } from '#core/values/errors/diagnostic-texts.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { canonicalPathOf } from '#host/files/directory-identity.ts'
import { isInside } from '#host/files/guarded-file.ts'
import { ReadBoundary, type ReadRoot } from '#host/files/read-boundary.ts'
import { type ProjectLoadDiagnostic, ProjectLoadDiagnostics } from '#host/packages/load-diagnostics.ts'
import type { LocalFileLocator } from '#host/packages/local-file-locators.ts'
import type { StoredManifest } from '#host/packages/package-files/file-schemas.ts'
import { listFolder } from '#host/packages/package-folder/folder-rules.ts'
import { readPackageFolder } from '#host/packages/package-folder/read-package-folder.ts'
import {
  readPackageManifest,
  readPackagesFolder,
  type StoredPackage,
} from '#host/packages/package-folder/read-packages-folder.ts'

/** Where a load may read packages outside the project folder. */
export type ExternalFolders = {
  /** Folders by the package that may be read from them. */
  readonly granted: ReadonlyMap<PackageId, string>
  /** Anything in these may be read. */
  readonly allowedRoots: readonly string[]
}

/** A package in a folder outside the project that the project needs. */
type LocalDependency = LocalFileLocator & {
  readonly packageId: PackageId
  /** The package that declares it. */
  readonly dependedBy: PackageId
  readonly found: Result<FoundPackage, LocalDependencyFailure>
}

type FoundPackage = { readonly folder: string; readonly manifest: StoredManifest }

type LocalDependencyFailure = {
  readonly kind: TextBelow<'validation:adapters.project.load.externalDependency'>
  readonly cause?: string
  /** Id of the package that is there instead. */
  readonly found?: string
}

type StoredPackages = ReadonlyMap<PackageId, StoredPackage>

/**
 * Follows the folders that manifests name, as far as they may be read. A package in such a folder expects its own
 * dependencies beside it, unless the project holds them.
 */
function findLocalDependencies(stored: StoredPackages, folders: ExternalFolders): readonly LocalDependency[] {
  const found = new Map<PackageId, LocalDependency>()
  const add = (dependedBy: PackageId, folder: string, manifest: StoredManifest, isExternal: boolean): void => {
    for (const { packageId, path } of declaredFolders(folder, manifest, isExternal)) {
      if (stored.has(packageId) || found.has(packageId)) continue
      found.set(packageId, { packageId, path, dependedBy, found: findPackage({ packageId, path }, folders) })
    }
  }
  for (const { id, directory, manifest } of stored.values()) add(id, directory, manifest, false)
  // The loop also visits what it adds.
  for (const { packageId, found: pkg } of found.values()) {
    if (pkg.kind === 'success') add(packageId, pkg.value.folder, pkg.value.manifest, true)
  }
  return [...found.values()]
}

/** Specs that cannot be read are told when the package itself is. */
const declaredFolders = (folder: string, { dependencies = {} }: StoredManifest, isExternal: boolean) =>
  Object.entries(dependencies).flatMap(([key, spec]) => {
    const packageId = PackageId.create(key)
    if (packageId.kind === 'failure') return []
    const declared = parseDependencySpec(packageId.value, spec)
    if (declared.kind === 'failure') return []
    const { source } = declared.value
    if (source.kind === 'localFile') return [{ packageId: packageId.value, path: resolve(folder, source.path) }]
    if (source.kind !== 'project' || !isExternal) return []
    return [{ packageId: packageId.value, path: join(dirname(folder), packageFileStem(packageId.value)) }]
  })

function findPackage(
  { packageId, path }: LocalFileLocator & { readonly packageId: PackageId },
  { granted, allowedRoots }: ExternalFolders,
): LocalDependency['found'] {
  const folder = granted.get(packageId) ?? (isInAny(allowedRoots, path) ? path : undefined)
  if (folder === undefined) return Result.failure({ kind: 'notAllowed' })
  const manifest = readPackageManifest(folder, 'published')
  if (manifest.kind === 'failure') {
    const { kind, cause } = manifest.error
    return Result.failure(
      kind === 'not_found' ? { kind: 'manifestMissing' } : { kind: 'manifestUnreadable', cause: cause.message },
    )
  }
  const { id } = manifest.value
  return id === packageId
    ? Result.success({ folder, manifest: manifest.value })
    : Result.failure({ kind: 'otherPackage', found: id })
}

/** Links may lead to either: the folder counts, not the way to it. */
const isInAny = (roots: readonly string[], folder: string): boolean =>
  roots.some((root) => isInside(root, folder) || isInside(canonicalPathOf(root), canonicalPathOf(folder)))

/** For asking, before the project is opened, whether these may be read. What is damaged is told by the load. */
export function localFolderLocators(
  projectDir: string,
  authorized: readonly { readonly packageId: string; readonly root: string }[],
): readonly LocalFileLocator[] {
  const granted = new Map(authorized.map(({ packageId, root }) => [PackageId.trusted(packageId), root]))
  const roots = Array.from(granted.values(), (path): ReadRoot => ({ kind: 'exact', path }))
  return ReadBoundary.enter(projectDir, roots, () => {
    const packagesDir = join(projectDir, 'packages')
    const entries = listFolder(packagesDir)
    const { packageDtos } = readPackagesFolder(packagesDir, entries.kind === 'success' ? entries.value : [])
    return findLocalDependencies(packageDtos, { granted, allowedRoots: [] })
  })
}

type LocalPackages = {
  /** With the folders from which they were read. */
  readonly packages: ReadonlyMap<Package, string>
  readonly errors: readonly ProjectLoadDiagnostic[]
  readonly warnings: readonly ProjectLoadDiagnostic[]
}

/** A package that cannot be read stays away; what needs it still opens. */
export async function readLocalDependencies(
  stored: StoredPackages,
  folders: ExternalFolders,
  catalog: Catalog,
): Promise<LocalPackages> {
  const packages = new Map<Package, string>()
  const errors: ProjectLoadDiagnostic[] = []
  const warnings: ProjectLoadDiagnostic[] = []
  for (const dependency of findLocalDependencies(stored, folders)) {
    const { found } = dependency
    if (found.kind === 'failure') {
      errors.push(unavailable(dependency, found.error))
      continue
    }
    const { folder, manifest } = found.value
    const source = Result.unwrapInvariant(PackageSource.localFile(folder), 'a folder has a path')
    const read = await readPackageFolder({ packageDir: folder, manifest, catalog, source })
    if (read.kind === 'failure') {
      const cause = joinMessages(read.error.errors.map(({ message }) => message))
      errors.push(unavailable(dependency, { kind: 'packageUnreadable', cause }))
      continue
    }
    packages.set(read.value.package, folder)
    errors.push(...read.value.errors)
    warnings.push(...read.value.warnings)
  }
  return { packages, errors, warnings }
}

function unavailable(
  { packageId, path, dependedBy }: LocalDependency,
  { kind, ...details }: LocalDependencyFailure,
): ProjectLoadDiagnostic {
  const textKey = `validation:adapters.project.load.externalDependency.${kind}` as const
  const params = { packageId, path, dependedBy, ...details }
  return ProjectLoadDiagnostics.externalDependencyUnavailable(path, translateEnglish(textKey, params), {
    kind,
    textKey,
    params,
  })
}
