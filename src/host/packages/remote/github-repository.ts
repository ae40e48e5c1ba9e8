/*
 * Turns an owner, a repository and optional details into a checked repository object, and sends
 * the requests that are made with it. Opening one validates the coordinates first and only then
 * derives the label and the web location, so the functions that take the object can build
 * addresses from its label without checking it again. The object also carries the hosts, the
 * transport and one abort signal, which every request sent through here uses.
 */
import type { RegistryFailure } from '#core/contract/registry-failure.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { GitHubPackageLocator } from '#core/model/package-sources/remote-package-locator.ts'
import { validateFileName } from '#core/values/names/file-name.ts'
import { type Failure, Result } from '#core/values/result.ts'
import type { GitHubHosts } from './package-hosts.ts'
import type { BufferedAnswer } from './pinned-request.ts'
import { invalidInput, requestUpstream, type Transport, upstreamGet } from './upstream-request.ts'

export type GitHubCoordinates = Omit<GitHubPackageLocator, 'kind'>

export type GitHubAccess = { readonly hosts: GitHubHosts; readonly transport: Transport }

/** A repository under checked coordinates, for the requests of one operation. */
export type GitHubRepository = GitHubAccess & {
  /**
   * In checked form: a commit SHA in here is already in lower case.
   */
  readonly coordinates: GitHubCoordinates
  /** Owner and repository, as in "owner/repository". */
  readonly label: string
  /** Where people find it on the web. */
  readonly location: string
  /**
   * Passed to each request for this repository, so one abort ends the whole operation.
   */
  readonly signal: AbortSignal
}

/**
 * Capital letters do not match, so a SHA from outside has to be put in lower case before it is
 * tested.
 */
const COMMIT_SHA = /^[0-9a-f]{40}$/

export const isCommitSha = (text: string): boolean => COMMIT_SHA.test(text)

/** The coordinates as requests need them, with the commit in lower case. */
function validateGitHubCoordinates({
  owner,
  repo,
  subdirectory,
  commitSha,
}: GitHubCoordinates): Result<GitHubCoordinates, RegistryFailure> {
  // The error tells which part was wrong by its field. Whatever does not name the owner is
  // reported as a problem of the repository.
  const source = PackageSource.github(owner, repo)
  if (source.kind === 'failure') {
    return 'field' in source.error && source.error.field === 'gitHubOwner'
      ? invalidInput('owner', owner, `Invalid GitHub owner: ${owner}`)
      : invalidInput('repo', repo, `Invalid GitHub repository: ${repo}`)
  }
  if (subdirectory !== undefined && !isSubdirectory(subdirectory)) {
    return invalidInput('subdirectory', subdirectory, `Invalid GitHub package subdirectory: ${subdirectory}`)
  }
  // Tested in lower case, but reported as it was typed, so that the message shows people their own
  // input.
  if (commitSha !== undefined && !isCommitSha(commitSha.toLowerCase())) {
    return invalidCommitSha(`${owner}/${repo}`, commitSha)
  }
  // Owner and repository are taken from the validated source and not from the input. The optional
  // keys are added only when they have a value, so an absent folder or commit stays an absent key
  // and is not one set to undefined.
  return Result.success({
    owner: source.value.owner,
    repo: source.value.repo,
    ...(subdirectory !== undefined && { subdirectory }),
    ...(commitSha !== undefined && { commitSha: commitSha.toLowerCase() }),
  })
}

/**
 * Each part between slashes has to be a valid file name by itself: "packages/a" is tested as
 * "packages" and then "a".
 */
const isSubdirectory = (path: string) =>
  path.split('/').every((segment) => validateFileName(segment).kind === 'success')

export const invalidCommitSha = (label: string, commitSha: string): Failure<RegistryFailure> =>
  invalidInput('commitSha', commitSha, `Invalid commit SHA for ${label}: ${commitSha}`)

export function openGitHubRepository(
  access: GitHubAccess,
  coordinates: GitHubCoordinates,
  signal: AbortSignal,
): Result<GitHubRepository, RegistryFailure> {
  // The mapping runs only for valid coordinates; a failure passes through unchanged and no
  // repository object comes into being.
  return Result.map(validateGitHubCoordinates(coordinates), (checked) => {
    const label = `${checked.owner}/${checked.repo}`
    return { ...access, coordinates: checked, label, location: `${access.hosts.web}/${label}`, signal }
  })
}

type GitHubRequest<T> = {
  readonly label: string
  readonly url: URL
  readonly accept?: string
  readonly maxBytes: number
  readonly timeoutMs?: number
  read(answer: BufferedAnswer): T
}

/**
 * Two labels meet here: that of the repository, renamed to name, tells what the request is about,
 * and that of the request tells which step it belongs to. The URL, the size limit and the optional
 * timeout go on to the request together as the rest of the target.
 */
export function requestGitHub<T>(
  { transport, label: name, signal }: GitHubRepository,
  { label, read, accept = 'application/vnd.github+json', ...target }: GitHubRequest<T>,
): Promise<Result<T, RegistryFailure>> {
  const request = upstreamGet({ ...target, accept, signal })
  return requestUpstream(transport, { label, subject: { registry: 'github', name }, request, read })
}

/** An address of the interface below the repository. */
export const repositoryUrl = ({ hosts, label }: GitHubRepository, path: string): URL =>
  new URL(`/repos/${label}/${path}`, hosts.api)
