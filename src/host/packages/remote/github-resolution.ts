/*
 * Decides which commit and which folder of a repository a wanted package means, and gives back its
 * version. The commit is chosen first, from the coordinates, from a tag that fits the range, or
 * from the head of the default branch. The manifest is then found in that commit, after a search
 * by id if no folder is named, and checked against this program's version and the range. A failed
 * lookup gets a second look, to tell a missing commit from a missing repository. The files
 * themselves are not unpacked here.
 */
import type { RegistryFailure } from '#core/contract/registry-failure.ts'
import { varnRequirement, versionRangeAdmits } from '#core/model/package-sources/version-requirement.ts'
import { APP_NAME, APP_VERSION } from '#core/values/app-identity.ts'
import { type Failure, Result } from '#core/values/result.ts'
import { listCommitFiles, locatePackageSubdirectory, type ManifestHead, readManifests } from './github-packages.ts'
import type { GitHubRepository } from './github-repository.ts'
import { defaultBranchHead, type GitHubVersionInfo, resolveGitHubVersion } from './github-tags.ts'
import { registryFailure } from './upstream-request.ts'
import { invalidRange, statedRange } from './version-range.ts'

export type WantedPackage = {
  /** Searched for in the repository when the coordinates name no folder. */
  readonly packageId?: string
  /** Without one the head of the default branch. */
  readonly range?: string
}

/**
 * A package in the root of the repository has no subdirectory key at all.
 */
type ResolvedGitHubPackage = {
  readonly subdirectory?: string
  readonly versionInfo: GitHubVersionInfo
}

type ChosenCommit = {
  readonly commitSha: string
  /** Says in messages where the commit comes from; a tag names one as a person does. */
  readonly commitOrigin: 'named' | 'defaultBranchHead'
  /**
   * Set only when a range selected a tag. It then takes precedence over the version in the
   * manifest.
   */
  readonly tagVersion?: string
}

/** Finds the commit and the folder of a package, and refuses one that this program or the range does not admit. */
export async function resolveGitHubPackage(
  repository: GitHubRepository,
  { packageId, range }: WantedPackage,
): Promise<Result<ResolvedGitHubPackage, RegistryFailure>> {
  const chosen = await chooseCommit(repository, range)
  if (chosen.kind === 'failure') return chosen
  const commit = chosen.value
  const found = await findPackage(repository, commit, packageId)
  // The extra question is asked only after a failure. If it yields no better explanation, the
  // first failure is returned as it was.
  if (found.kind === 'failure') return (await missingCommit(repository, commit, found.error)) ?? found
  const { subdirectory, manifest } = found.value
  // The demand on this program comes first: a package that fails both checks is reported as
  // unsupported, and the range is not looked at.
  const refusal = unsupportedHere(repository, commit, manifest) ?? outsideRange(repository, commit, manifest, range)
  if (refusal !== undefined) return refusal
  // A tag "v2.0.0" whose manifest still says 1.9.0 is resolved as 2.0.0; a named commit or a
  // branch head with that manifest is 1.9.0.
  const version = commit.tagVersion ?? manifest.version
  // No integrity is given yet, because the digest is worked out when the commit is fetched.
  const versionInfo = { packageName: repository.label, version, commitSha: commit.commitSha }
  return Result.success({ ...(subdirectory !== undefined && { subdirectory }), versionInfo })
}

async function chooseCommit(
  repository: GitHubRepository,
  range: string | undefined,
): Promise<Result<ChosenCommit, RegistryFailure>> {
  const { commitSha } = repository.coordinates
  // A named commit needs no list of tags. A malformed range is still refused now, before any
  // request, while a well-formed one is compared with the manifest later, in outsideRange.
  if (commitSha !== undefined) {
    const refusal = range === undefined ? undefined : invalidRange(range)
    return refusal ?? Result.success({ commitSha, commitOrigin: 'named' })
  }
  return Result.map(await resolveGitHubVersion(repository, range), (resolution) => {
    // The head of a branch carries no version of its own, so tagVersion stays unset and the
    // manifest decides.
    if (resolution.kind === 'defaultBranch') {
      return { commitSha: resolution.commitSha, commitOrigin: 'defaultBranchHead' }
    }
    const { commitSha, version } = resolution.versionInfo
    return { commitSha, commitOrigin: 'named', tagVersion: version }
  })
}

/**
 * The key subdirectory is required but may be undefined, which means the root of the repository.
 */
type FoundPackage = { readonly subdirectory: string | undefined; readonly manifest: ManifestHead }

async function findPackage(
  repository: GitHubRepository,
  commit: ChosenCommit,
  packageId: string | undefined,
): Promise<Result<FoundPackage, RegistryFailure>> {
  const { commitSha } = commit
  let { subdirectory } = repository.coordinates
  // A folder in the coordinates wins over the search. With neither a folder nor an id, the
  // manifest in the root is used.
  if (subdirectory === undefined && packageId !== undefined) {
    const files = await listCommitFiles(repository, commitSha)
    if (files.kind === 'failure') return files
    const located = await locatePackageSubdirectory(repository, commitSha, packageId, files.value)
    if (located.kind === 'failure') return located
    // May still be undefined after a successful search, when the root is what declares the
    // package.
    subdirectory = located.value
  }
  const path = manifestPathIn(subdirectory)
  const manifests = await readManifests(repository, commitSha, [path])
  if (manifests.kind === 'failure') return manifests
  // Two cases give undefined: the file is absent, or it is there but no valid manifest. The next
  // lines separate them by asking whether the map has the path.
  const manifest = manifests.value.get(path)
  if (manifest !== undefined) return Result.success({ subdirectory, manifest })
  if (!manifests.value.has(path)) return noPackageJson(repository, commit, path)
  return registryFailure(`${path} at commit ${commitSha} of ${repository.location} is no manifest of a package`)
}

const manifestPathIn = (subdirectory: string | undefined) =>
  subdirectory === undefined ? 'package.json' : `${subdirectory}/package.json`

function noPackageJson(
  { label, location }: GitHubRepository,
  { commitSha, commitOrigin }: ChosenCommit,
  path: string,
): Failure<RegistryFailure> {
  const reason = { kind: 'noPackageJson', repository: label, commitSha, commitOrigin, path } as const
  return registryFailure(`${location} has no ${path} at commit ${commitSha}`, reason)
}

/** GitHub says "not found" of a commit that was never pushed as of a repository that does not exist. */
async function missingCommit(
  repository: GitHubRepository,
  commit: ChosenCommit,
  { reason }: RegistryFailure,
): Promise<Failure<RegistryFailure> | undefined> {
  const { coordinates } = repository
  // Only a commit named in the coordinates can be missing in this way; one taken from a tag or
  // from the branch was just reported by GitHub itself.
  if (reason?.kind !== 'packageNotFound' || coordinates.commitSha === undefined) return undefined
  // If the head of the default branch can be read, the repository exists and the named commit must
  // be what is missing, which is then reported as a commit without the manifest. If this request
  // fails too, undefined leaves the first failure in place.
  const head = await defaultBranchHead(repository)
  return head.kind === 'success'
    ? noPackageJson(repository, commit, manifestPathIn(coordinates.subdirectory))
    : undefined
}

function unsupportedHere(
  { label, location }: GitHubRepository,
  { commitSha }: ChosenCommit,
  { engines }: ManifestHead,
): Failure<RegistryFailure> | undefined {
  // A manifest without engines, or without this entry in it, passes undefined on as its
  // requirement.
  const unmet = varnRequirement.unmetBy(engines?.kvxvarn, APP_VERSION)
  if (unmet === undefined) return undefined
  const { minimum: required } = unmet
  return registryFailure(
    `The package at commit ${commitSha} of ${location} needs ${APP_NAME} ${required} or later; ` +
      `this is ${APP_NAME} ${APP_VERSION}`,
    { kind: 'varnVersionUnsupported', repository: label, commitSha, required, running: APP_VERSION },
  )
}

/** Only a commit that a person named can lie outside: tags are chosen by the range. */
function outsideRange(
  { label, location, coordinates }: GitHubRepository,
  { commitSha }: ChosenCommit,
  { version }: ManifestHead,
  range: string | undefined,
): Failure<RegistryFailure> | undefined {
  // The version compared here is that of the manifest. For a named commit whose manifest says
  // 1.4.0, a range that admits only 2.x leads to the failure below. Without a named commit or a
  // stated range there is nothing to compare.
  const stated = statedRange(range)
  if (coordinates.commitSha === undefined || stated === undefined || versionRangeAdmits(stated, version)) {
    return undefined
  }
  const reason = { kind: 'commitVersionOutsideRange', repository: label, commitSha, version, range: stated } as const
  return registryFailure(`Commit ${commitSha} of ${location} holds version ${version}, not "${stated}"`, reason)
}
