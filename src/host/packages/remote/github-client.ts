import type { RegistryFailure } from '#core/contract/registry-failure.ts'
import type { Result } from '#core/values/result.ts'
import { fetchGitHubPackageInto, listCommitFiles, locatePackageSubdirectory } from './github-packages.ts'
import {
  type GitHubAccess,
  type GitHubCoordinates,
  type GitHubRepository,
  openGitHubRepository,
} from './github-repository.ts'
import { resolveGitHubPackage, type WantedPackage } from './github-resolution.ts'
import { type GitHubVersionInfo, resolveGitHubVersion } from './github-tags.ts'

type Answer<T> = Promise<Result<T, RegistryFailure>>

export type GitHubPackageClient = ReturnType<typeof createGitHubPackageClient>

/**
 * Packages in GitHub repositories. Resolving one reads its archive and installing it reads that again, so that the
 * transport should be one that remembers answers.
 */
export function createGitHubPackageClient(access: GitHubAccess) {
  async function within<T>(
    coordinates: GitHubCoordinates,
    signal: AbortSignal,
    operate: (repository: GitHubRepository) => Answer<T>,
  ): Answer<T> {
    const repository = openGitHubRepository(access, coordinates, signal)
    return repository.kind === 'failure' ? repository : operate(repository.value)
  }

  return {
    resolveVersion: (coordinates: GitHubCoordinates, range: string | undefined, signal: AbortSignal) =>
      within(coordinates, signal, (repository) => resolveGitHubVersion(repository, range)),

    /** The commit and the folder from which an installation takes the package. */
    resolvePackage: (coordinates: GitHubCoordinates, wanted: WantedPackage, signal: AbortSignal) =>
      within(coordinates, signal, (repository) => resolveGitHubPackage(repository, wanted)),

    listCommitFiles: (coordinates: GitHubCoordinates, commitSha: string, signal: AbortSignal) =>
      within(coordinates, signal, (repository) => listCommitFiles(repository, commitSha)),

    locatePackageSubdirectory(
      coordinates: GitHubCoordinates,
      commitSha: string,
      packageId: string,
      files: readonly string[],
      signal: AbortSignal,
    ) {
      return within(coordinates, signal, (repository) =>
        locatePackageSubdirectory(repository, commitSha, packageId, files),
      )
    },

    /** The digest of the archive must match where the version info names one. */
    fetchPackageInto(
      coordinates: GitHubCoordinates,
      versionInfo: Pick<GitHubVersionInfo, 'commitSha' | 'integrity'>,
      destination: string,
      signal: AbortSignal,
    ) {
      return within(coordinates, signal, (repository) => fetchGitHubPackageInto(repository, versionInfo, destination))
    },
  }
}
