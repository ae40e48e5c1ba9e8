import { isPlainObject } from '#core/values/json/json-kind.ts'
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

const GITHUB_FIELDS = ['kind', 'owner', 'repo', 'subdirectory', 'commitSha']

/** A GitHub locator that came from the other process; nothing when it has another form. */
export function parseGitHubLocator(value: unknown): GitHubPackageLocator | undefined {
  if (!isPlainObject(value) || value.kind !== 'github') return undefined
  if (!Object.keys(value).every((name) => GITHUB_FIELDS.includes(name))) return undefined
  const { owner, repo, subdirectory, commitSha } = value
  if (!isPresentText(owner) || !isPresentText(repo)) return undefined
  if (subdirectory !== undefined && !isPresentText(subdirectory)) return undefined
  if (commitSha !== undefined && !isPresentText(commitSha)) return undefined
  return gitHubLocator({
    kind: 'github',
    owner: owner.trim(),
    repo: repo.trim(),
    subdirectory: subdirectory?.trim(),
    commitSha: commitSha?.trim(),
  })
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

const isPresentText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''

function trimmed(field: PackageSourceField, text: string | undefined): Result<string | undefined, PackageError> {
  const value = text?.trim()
  return value === '' ? Result.failure(PackageError.emptySourceField(field)) : Result.success(value)
}
