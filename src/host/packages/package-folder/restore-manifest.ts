import { translateEnglish } from '#core/messages/english.ts'
import { valueReason } from '#core/messages/errors/restore-failure.ts'
import { PackageDependency, PackageDependencyCollection } from '#core/model/package-sources/package-dependency.ts'
import type { PackageError } from '#core/model/package-sources/package-error.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import { normalizeVersion } from '#core/model/packages/package.ts'
import type { PackageHead } from '#core/model/packages/package-contents.ts'
import {
  type PathMapper,
  packageSourceFromManifest,
  parseDependencySpec,
} from '#core/model/persistence/package-manifest.ts'
import { refusalText } from '#core/values/errors/refusal-text.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { LocalizedDisplay } from '#core/values/types/localized-display.ts'
import { type ProjectLoadDiagnostic, ProjectLoadDiagnostics } from '#host/packages/load-diagnostics.ts'
import type { StoredManifest } from '#host/packages/package-files/file-schemas.ts'

export type PackageCoordinates = { readonly id: PackageId; readonly name: PackageName }

export type ManifestOptions = {
  /** Gives the folder that a path in the manifest names. */
  readonly resolveLocalFile?: PathMapper | undefined
  /** Packages among which a dependency without a source of its own is looked for. */
  readonly projectPackages?: ReadonlySet<PackageId> | undefined
  /** Where the package was found, whatever its manifest says. */
  readonly source?: PackageSource | undefined
}

type ManifestOrigin = {
  readonly path: string
  /** What people edit to change the manifest. */
  readonly kind: 'manifest' | 'dsl'
}

export const readPackageCoordinates = (
  { id, name }: StoredManifest,
  path: string,
): Result<PackageCoordinates, ProjectLoadDiagnostic> =>
  Result.mapError(
    Result.combine({ id: () => PackageId.create(id), name: () => PackageName.create(name) }),
    ({ subject, reason }) =>
      invalidManifest(
        path,
        `Invalid ${subject === 'PackageId' ? 'package id' : 'package name'} in the package manifest ${path}: ` +
          valueReason(translateEnglish, reason),
      ),
  )

const invalidManifest = (path: string, cause: string): ProjectLoadDiagnostic =>
  ProjectLoadDiagnostics.invalidEntry([path], { key: 'manifestInvalid', params: { path, cause } })

type RestoredManifest = {
  readonly coordinates: PackageCoordinates | undefined
  /** Everything about the package that its manifest tells; absent when that is not enough for a package. */
  readonly head: PackageHead | undefined
  readonly problems: readonly ProjectLoadDiagnostic[]
}

export function restoreManifest(
  manifest: StoredManifest,
  origin: ManifestOrigin,
  options: ManifestOptions,
): RestoredManifest {
  const problems: ProjectLoadDiagnostic[] = []
  const reported = <T>(result: Result<T, string>): T | undefined => {
    if (result.kind === 'success') return result.value
    problems.push(invalidManifest(origin.path, result.error))
    return undefined
  }
  const declared = Object.entries(manifest.dependencies ?? {}).flatMap(
    ([key, spec]) => reported(restoreDependency(key, spec, options)) ?? [],
  )
  for (const { packageId, source } of declared) {
    if (!PackageSource.isProject(source) || (options.projectPackages?.has(packageId) ?? true)) continue
    problems.push(ProjectLoadDiagnostics.dependencyNotFound(origin.path, packageId))
  }
  const source = reported(restoreSource(manifest, options))
  const coordinates = readPackageCoordinates(manifest, origin.path)
  if (coordinates.kind === 'failure') {
    return { coordinates: undefined, head: undefined, problems: [...problems, coordinates.error] }
  }
  const { id, name } = coordinates.value
  if (declared.some(({ packageId }) => packageId === id)) {
    problems.push(ProjectLoadDiagnostics.selfDependency(origin.path, id, origin.kind))
  }
  const dependencies = reported(
    Result.mapError(
      PackageDependencyCollection.from(declared.filter(({ packageId }) => packageId !== id)),
      ({ kind, value }) => `Dependency collection error (${kind}): ${value}`,
    ),
  )
  const version = reported(
    Result.mapError(
      normalizeVersion(manifest.version),
      () => `Invalid package version: ${manifest.version}. A version looks like 1.0.0`,
    ),
  )
  const display = reported(
    Result.mapError(LocalizedDisplay.create(manifest.display), ({ reason }) => `Invalid display metadata: ${reason}`),
  )
  const isWhole = source !== undefined && dependencies !== undefined && version !== undefined && display !== undefined
  const head = isWhole ? { id, name, version, source, dependencies, display } : undefined
  return { coordinates: coordinates.value, head, problems }
}

function restoreDependency(
  key: string,
  spec: string,
  { resolveLocalFile }: ManifestOptions,
): Result<PackageDependency, string> {
  const packageId = PackageId.create(key)
  if (packageId.kind === 'failure') return Result.failure(`Invalid dependency package id: "${key}"`)
  const dependency = parseDependencySpec(packageId.value, spec)
  if (dependency.kind === 'failure') {
    return Result.failure(`Failed to parse dependency "${key}": ${refusalText(dependency.error)}`)
  }
  const source = withResolvedPath(dependency.value.source, resolveLocalFile)
  return source.kind === 'failure'
    ? Result.failure(`Invalid local file path for dependency "${key}"`)
    : Result.success(PackageDependency.withSource(dependency.value, source.value))
}

function restoreSource(manifest: StoredManifest, options: ManifestOptions): Result<PackageSource, string> {
  if (options.source !== undefined) return Result.success(options.source)
  const source = packageSourceFromManifest(manifest)
  if (source.kind === 'failure') return Result.failure(`Failed to convert package source: ${refusalText(source.error)}`)
  return Result.mapError(
    withResolvedPath(source.value, options.resolveLocalFile),
    () => 'Invalid local file source path',
  )
}

const withResolvedPath = (
  source: PackageSource,
  resolveLocalFile: PathMapper | undefined,
): Result<PackageSource, PackageError> =>
  source.kind === 'localFile' && resolveLocalFile !== undefined
    ? PackageSource.localFile(resolveLocalFile(source.path))
    : Result.success(source)
