import { Result } from '#core/values/result.ts'
import { PackageError, type PackageSourceField } from './package-error.ts'
import { type GitHubPackageSource, type NpmPackageSource, PackageSource } from './package-source.ts'

export const GITHUB_WEB_ORIGIN = 'https://github.com'

export type GitHubPackageLocator = GitHubPackageSource & {
  /** The folder of the repository that holds the package. */
  readonly subdirectory?: string
  readonly commitSha?: string
}

/** What to fetch. */
export type RemotePackageLocator = NpmPackageSource | GitHubPackageLocator

export const RemotePackageLocator = {
  create(given: RemotePackageLocator): Result<RemotePackageLocator, PackageError> {
    if (given.kind === 'npm') return PackageSource.npm(given.packageName)
    return Result.flatMap(PackageSource.github(given.owner, given.repo), (source) =>
      Result.map(
        Result.combine({
          subdirectory: () => trimmed('gitHubSubdirectory', given.subdirectory),
          commitSha: () => trimmed('gitHubCommitSha', given.commitSha),
        }),
        (optional) => gitHubLocator({ ...source, ...optional }),
      ),
    )
  },
}

/** Leaves out what is absent, so that two locators of one place are equal as data. */
export const gitHubLocator = ({
  owner,
  repo,
  subdirectory,
  commitSha,
}: GitHubPackageLocator): GitHubPackageLocator => ({
  kind: 'github',
  owner,
  repo,
  ...(subdirectory === undefined ? {} : { subdirectory }),
  ...(commitSha === undefined ? {} : { commitSha }),
})

function trimmed(field: PackageSourceField, text: string | undefined): Result<string | undefined, PackageError> {
  const value = text?.trim()
  return value === '' ? Result.failure(PackageError.emptySourceField(field)) : Result.success(value)
}
