import { RestoreError } from '#core/values/errors/restore-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { PackageSource } from './package-source.ts'
import { gitHubLocator, type RemotePackageLocator } from './remote-package-locator.ts'

type PinnedRelease = {
  readonly packageId: PackageId
  readonly version: string
  /** Digest of the fetched package. */
  readonly integrity: string
}

export type NpmLockEntry = PinnedRelease & {
  readonly sourceKind: 'npm'
  readonly packageName: string
  readonly tarballUrl: string
}

export type GitHubLockEntry = PinnedRelease & {
  readonly sourceKind: 'github'
  readonly owner: string
  readonly repo: string
  /** The folder of the repository that holds the package. */
  readonly subdirectory?: string
  readonly commitSha: string
}

/** Pins one remote package, so that everybody who opens the project gets the same one. */
export type ProjectLockEntry = NpmLockEntry | GitHubLockEntry

const COMMON_FIELDS = ['sourceKind', 'packageId', 'version', 'integrity']
const FIELDS: Readonly<Record<ProjectLockEntry['sourceKind'], readonly string[]>> = {
  npm: [...COMMON_FIELDS, 'packageName', 'tarballUrl'],
  github: [...COMMON_FIELDS, 'owner', 'repo', 'subdirectory', 'commitSha'],
}

export const ProjectLockEntry = {
  /** Fetches exactly the pinned package. */
  toRemoteLocator: (entry: ProjectLockEntry): RemotePackageLocator =>
    entry.sourceKind === 'npm'
      ? { kind: 'npm', packageName: entry.packageName }
      : gitHubLocator({ ...entry, kind: 'github' }),

  /** Whether the entry pins a package of the source, whatever folder of a repository it lies in. */
  matchesRemoteSource(entry: ProjectLockEntry, source: PackageSource): boolean {
    if (entry.sourceKind === 'npm') return source.kind === 'npm' && source.packageName === entry.packageName
    return source.kind === 'github' && source.owner === entry.owner && source.repo === entry.repo
  },

  /** Names where the package lives, as in "acme/items/packages/base". */
  locationLabel: (entry: ProjectLockEntry): string =>
    entry.sourceKind === 'npm'
      ? entry.packageName
      : [entry.owner, entry.repo, ...(entry.subdirectory === undefined ? [] : [entry.subdirectory])].join('/'),

  /** Whether both pin the same package of the same place, in whatever version. */
  sameCoordinates: (a: ProjectLockEntry, b: ProjectLockEntry): boolean =>
    a.packageId === b.packageId &&
    a.sourceKind === b.sourceKind &&
    ProjectLockEntry.locationLabel(a) === ProjectLockEntry.locationLabel(b),

  equals: (a: ProjectLockEntry, b: ProjectLockEntry): boolean =>
    a === b || JSON.stringify(ProjectLockEntry.toSnapshotDto(a)) === JSON.stringify(ProjectLockEntry.toSnapshotDto(b)),

  /** The entry with its members in the order of the lock file. */
  toSnapshotDto(entry: ProjectLockEntry): ProjectLockEntry {
    const { packageId, version, integrity } = entry
    switch (entry.sourceKind) {
      case 'npm': {
        const { sourceKind, packageName, tarballUrl } = entry
        return { sourceKind, packageId, version, integrity, packageName, tarballUrl }
      }
      case 'github': {
        const { sourceKind, owner, repo, subdirectory, commitSha } = entry
        const folder = subdirectory === undefined ? {} : { subdirectory }
        return { sourceKind, packageId, version, integrity, owner, repo, ...folder, commitSha }
      }
      default:
        return assertNever(entry)
    }
  },

  restore(json: unknown): Result<ProjectLockEntry, RestoreError> {
    const notObject = RestoreError.unlessObject(json, 'lock entry')
    if (notObject) return notObject
    const fields = RestoreError.fieldsOf(json)
    const kind = RestoreError.oneOfAt(['sourceKind'], fields.sourceKind, ['npm', 'github'], 'npm or github')
    if (kind.kind === 'failure') return kind
    const refusal = RestoreError.unlessOnlyFields(json, FIELDS[kind.value])
    if (refusal) return refusal
    const release = Result.combine({
      packageId: () => RestoreError.parseAt(['packageId'], fields.packageId, PackageId),
      version: () => presentTextAt('version', fields),
      integrity: () => presentTextAt('integrity', fields),
    })
    if (release.kind === 'failure') return release
    if (kind.value === 'github') {
      const { packageId, version, integrity } = release.value
      return restoreGitHubEntry(json, packageId, version, integrity)
    }
    return Result.map(
      Result.combine({
        packageName: () => presentTextAt('packageName', fields),
        tarballUrl: () => presentTextAt('tarballUrl', fields),
      }),
      (location) => ({ sourceKind: 'npm', ...release.value, ...location }),
    )
  },
}

/** The GitHub form of an entry whose common members have been read. */
function restoreGitHubEntry(
  json: unknown,
  packageId: PackageId,
  version: string,
  integrity: string,
): Result<GitHubLockEntry, RestoreError> {
  const fields = RestoreError.fieldsOf(json)
  const location = Result.combine({
    owner: () => presentTextAt('owner', fields),
    repo: () => presentTextAt('repo', fields),
    subdirectory: () =>
      fields.subdirectory === undefined ? Result.success(undefined) : presentTextAt('subdirectory', fields),
    commitSha: () => presentTextAt('commitSha', fields),
  })
  return Result.map(location, ({ owner, repo, subdirectory, commitSha }) => ({
    sourceKind: 'github',
    packageId,
    owner,
    repo,
    ...(subdirectory === undefined ? {} : { subdirectory }),
    version,
    integrity,
    commitSha,
  }))
}

function presentTextAt(name: string, fields: Readonly<Record<string, unknown>>): Result<string, RestoreError> {
  const value = fields[name]
  return typeof value === 'string' && value.trim() !== ''
    ? Result.success(value)
    : Result.failure(RestoreError.invalidField([name], 'text that is not blank', value))
}
