import type { RegistryFailure } from '#core/contract/registry-failure.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import type { GitHubPackageSource, NpmPackageSource } from '#core/model/package-sources/package-source.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { Result } from '#core/values/result.ts'

/** Finds the release that a declaration without a pin gets, brings it into the cache and gives its pin. */
export type RangePackageResolver = (
  cacheRoot: string,
  packageId: PackageId,
  source: NpmPackageSource | GitHubPackageSource,
  versionRange: string | undefined,
) => Promise<Result<ProjectLockEntry, RegistryFailure>>
