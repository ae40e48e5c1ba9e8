/*
 * Turns a folder of the cache into a loaded package or a list of errors. The checks run in order,
 * on the subdirectory, the marker, recorded links, the manifest and the version, and the first
 * refusal ends the load. Only then is the whole folder read, which is also the only source of
 * warnings. Refusals are returned as a failed load, not thrown.
 */
import { join } from 'node:path'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { PackageSource } from '#core/model/package-sources/package-source.ts'
import { normalizeVersion, type Package } from '#core/model/packages/package.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { validateFileName } from '#core/values/names/file-name.ts'
import { Result } from '#core/values/result.ts'
import type { ProjectLoadDiagnostic } from '#host/packages/load-diagnostics.ts'
import { notRead } from '#host/packages/package-folder/folder-rules.ts'
import { ENTRY_NAMES } from '#host/packages/package-folder/package-folder-reader.ts'
import { readPackageFolder } from '#host/packages/package-folder/read-package-folder.ts'
import { readPackageManifest } from '#host/packages/package-folder/read-packages-folder.ts'
import { markerUnreadable, readCacheMarker } from './cache-marker.ts'

type CachedPackageRequest = {
  /** Where the package was fetched from. */
  readonly source: PackageSource
  /**
   * Compared as it stands with the normalized version of the manifest, so it has to be given in
   * that form.
   */
  readonly expectedVersion: string
  readonly catalog: Catalog
  readonly packageCacheDir: string
  /** The folder of a repository that holds the package. */
  readonly subdirectory?: string | undefined
}

/**
 * The two added kinds carry a message alone, without paths or localization.
 */
export type CachedPackageError =
  ProjectLoadDiagnostic | { readonly kind: 'invalid_package' | 'version_mismatch'; readonly message: string }

type CachedPackageLoad =
  | { readonly kind: 'loaded'; readonly package: Package; readonly warnings: readonly ProjectLoadDiagnostic[] }
  | {
      readonly kind: 'failed'
      /**
       * The tuple type promises a first error, so errors[0] needs no check.
       */
      readonly errors: readonly [CachedPackageError, ...CachedPackageError[]]
      readonly warnings: readonly ProjectLoadDiagnostic[]
    }

/** Reads a package out of the cache, inside a read boundary that takes in the cache. */
export async function loadCachedPackage(request: CachedPackageRequest): Promise<CachedPackageLoad> {
  const { source, expectedVersion, catalog, packageCacheDir, subdirectory } = request
  // Without a subdirectory the list is empty and the package is the cache folder itself.
  const segments = subdirectory === undefined ? [] : subdirectory.split('/')
  if (segments.some((segment) => validateFileName(segment).kind === 'failure')) {
    return failed('invalid_package', `Invalid package subdirectory: ${subdirectory}`)
  }
  const marker = readCacheMarker(packageCacheDir)
  if (marker.kind === 'failure') return failed('invalid_package', markerUnreadable(marker.error))
  // A missing marker or one without links lets the load go on. A link elsewhere in the repository
  // does not stop this package.
  const link = marker.value?.links?.find((path) => isPartOfPackage(path, segments))
  if (link !== undefined) {
    const refusal = new Error('A package cannot hold symbolic links')
    return { kind: 'failed', errors: [notRead(link, refusal)], warnings: [] }
  }
  const packageDir = join(packageCacheDir, ...segments)
  const manifest = readPackageManifest(packageDir, 'published')
  if (manifest.kind === 'failure') {
    const { kind, cause } = manifest.error
    const reason = kind === 'not_found' ? 'package.json not found' : cause.message
    return failed('invalid_package', `Cached package at ${packageDir} is not a valid varn2 package: ${reason}`)
  }
  const { version } = manifest.value
  // A version that cannot be normalized becomes undefined, equals no expected version and is
  // reported as a mismatch too.
  if (Result.valueOrUndefined(normalizeVersion(version)) !== expectedVersion) {
    const hint =
      source.kind === 'github'
        ? " (the tag's semver must match the version field of the repository's package.json)"
        : ''
    const message = `Package version mismatch: resolved ${expectedVersion} but the package.json declares ${version}${hint}`
    return failed('version_mismatch', message)
  }
  const folder = await readPackageFolder({ packageDir, manifest: manifest.value, catalog, source })
  // A successful read can carry errors as well. One is enough to fail the load, and the warnings
  // are passed on either way.
  const { errors, warnings } = folder.kind === 'success' ? folder.value : folder.error
  // Taking the first error apart lets the compiler see that the list in the failed load is not
  // empty.
  const [error, ...otherErrors] = errors
  if (error !== undefined) return { kind: 'failed', errors: [error, ...otherErrors], warnings }
  if (folder.kind === 'success') return { kind: 'loaded', package: folder.value.package, warnings }
  return invariantViolation('Invariant violation: a package folder that gives no package tells an error')
}

/** Whatever else lies in the folder is never read. */
function isPartOfPackage(path: string, folder: readonly string[]): boolean {
  // For the folder ["packages", "items"] and the path "packages/items/a/b", both leading names
  // match and "a", at index 2, is looked up in ENTRY_NAMES. "packages/maps/a" already fails at
  // index 1.
  const names = path.split('/')
  return folder.every((name, index) => names[index] === name) && ENTRY_NAMES.has(names[folder.length] ?? '')
}

const failed = (kind: 'invalid_package' | 'version_mismatch', message: string): CachedPackageLoad => ({
  kind: 'failed',
  errors: [{ kind, message }],
  warnings: [],
})
