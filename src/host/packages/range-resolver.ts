/*
 * Turns a request for a package, with an optional version range, into one concrete release.
 * Resolving first picks the client by the kind of source and puts its answer into one artifact
 * shape, which names either an npm release or a commit of a repository. The resolver for
 * declarations then hands that artifact to the cache step and gets back a pin. A failure to
 * resolve returns before the cache is touched.
 */
import type { RegistryFailure } from '#core/contract/registry-failure.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import type { GitHubPackageSource, NpmPackageSource } from '#core/model/package-sources/package-source.ts'
import type { RemotePackageLocator } from '#core/model/package-sources/remote-package-locator.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type PackageClients, populateRemotePackageCache } from './populate-cache.ts'
import { RemoteArtifact } from './remote/remote-artifact.ts'

/** Finds the release that a declaration without a pin gets, brings it into the cache and gives its pin. */
export type RangePackageResolver = (
  cacheRoot: string,
  packageId: PackageId,
  source: NpmPackageSource | GitHubPackageSource,
  versionRange: string | undefined,
) => Promise<Result<ProjectLockEntry, RegistryFailure>>

export const createRangePackageResolver =
  (clients: PackageClients): RangePackageResolver =>
  async (cacheRoot, packageId, source, range) => {
    // The controller is dropped at once, so nothing can abort this signal. It is there because the
    // clients and the cache step ask for one.
    const { signal } = new AbortController()
    const resolved = await resolveArtifact(clients, { source, packageId, range }, signal)
    if (resolved.kind === 'failure') return resolved
    const artifact = resolved.value
    // The integrity comes from the cache step, so the pin can be made only there. It carries the
    // id from the declaration.
    const read = ({ integrity }: { readonly integrity: string }) => RemoteArtifact.pin(artifact, packageId, integrity)
    return populateRemotePackageCache({ cacheRoot, artifact, clients, signal, read })
  }

export type WantedRelease = {
  readonly source: RemotePackageLocator
  readonly range: string | undefined
  /** Searched for in the repository when the source names no folder. */
  readonly packageId?: string
}

/** The release that an installation takes. */
export async function resolveArtifact(
  { registry, github }: PackageClients,
  { source, range, packageId }: WantedRelease,
  signal: AbortSignal,
): Promise<Result<RemoteArtifact, RegistryFailure>> {
  switch (source.kind) {
    case 'npm':
      return Result.map(await registry.resolveVersion(source.packageName, range, signal), (release) => ({
        sourceKind: 'npm',
        ...release,
      }))
    case 'github': {
      // A value that is undefined is left out as a key, so the client can tell what was asked for
      // by the keys alone.
      const wanted = { ...(packageId !== undefined && { packageId }), ...(range !== undefined && { range }) }
      return Result.map(await github.resolvePackage(source, wanted, signal), ({ subdirectory, versionInfo }) => {
        const { version, commitSha } = versionInfo
        // The name 'acme/game' gives owner 'acme' and repo 'game'. The defaults stand in for a
        // part that the split does not yield.
        const [owner = '', repo = ''] = versionInfo.packageName.split('/')
        return {
          sourceKind: 'github',
          owner,
          repo,
          ...(subdirectory !== undefined && { subdirectory }),
          version,
          commitSha,
        }
      })
    }
    default:
      return assertNever(source)
  }
}
