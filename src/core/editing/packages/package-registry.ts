import type { ResolvedVersion } from '#core/contract/package-channels.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import type { RemotePackageLocator } from '#core/model/package-sources/remote-package-locator.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { RemoteDependency } from '#core/model/project/installation/remote-fetch-order.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import type { DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import type { Result } from '#core/values/result.ts'

/** A package as it was fetched, with the entry that pins it. */
export type FetchedPackage = { readonly package: Package; readonly lockEntry: ProjectLockEntry }

/**
 * Where the planning of installations gets packages from: the host for a window, the sources themselves for a command.
 * Only the version that was resolved last can be fetched.
 */
export type PackageRegistry<Refusal = ApplicationError> = {
  /** Without a range the version that its publisher recommends. */
  resolveVersion(source: RemotePackageLocator, range?: string): Promise<Result<ResolvedVersion, Refusal>>
  resolveDeclared(declaration: RemoteDependency): Promise<Result<ResolvedVersion, Refusal>>
  /** Asks nobody: a pin says all. */
  resolveLocked(lockEntry: ProjectLockEntry): Promise<Result<ResolvedVersion, Refusal>>
  /** The packages of the pins to keep stay in the cache as they are. */
  fetchPackage(
    version: ResolvedVersion,
    keepPinned: readonly ProjectLockEntry[],
  ): Promise<DiagnosticResult<FetchedPackage, Refusal>>
}
