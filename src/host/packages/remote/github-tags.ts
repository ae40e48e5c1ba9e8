/*
 * Turns a version range into a commit of a repository. Without a range it asks for the head of the
 * default branch; with one it collects the tags page by page, picks the newest version that
 * satisfies the range, and follows that tag to its commit. Pages and tag objects are both followed
 * under a limit and with a memory of what was already requested, so a faulty chain of answers ends
 * in a failure and not in an endless loop. SHAs are put in lower case before they are tested.
 */
import { valid } from 'semver'
import { z } from 'zod'
import type { RegistryFailure } from '#core/contract/registry-failure.ts'
import { Result } from '#core/values/result.ts'
import { type GitHubRepository, isCommitSha, repositoryUrl, requestGitHub } from './github-repository.ts'
import { readJson, readText, registryFailure } from './upstream-request.ts'
import { invalidRange, newestSatisfying } from './version-range.ts'

export type GitHubVersionInfo = {
  /** Owner and repository. */
  readonly packageName: string
  readonly version: string
  readonly commitSha: string
  /**
   * The digest that a fetch of this commit is given to compare with; the versions resolved here
   * come without one.
   */
  readonly integrity?: string
}

type GitHubVersionResolution =
  | { readonly kind: 'defaultBranch'; readonly commitSha: string }
  | { readonly kind: 'tag'; readonly versionInfo: GitHubVersionInfo }

/**
 * Keeps the tag's own name next to the version: "v1.2.3" is stored under "1.2.3", but GitHub has
 * to be asked for "v1.2.3".
 */
type VersionTag = GitHubVersionInfo & { readonly tagName: string }

/**
 * With 100 tags a page, at most 1000 are read. A further page is a failure and not a shortened
 * list, which could hide the newest version.
 */
const MAX_TAG_PAGES = 10
const TAGS_PER_PAGE = 100
/** Tags that point to tags. */
const MAX_TAG_OBJECTS = 5

const MEBIBYTE = 1024 * 1024
const TAG_PAGE_BYTES = 2 * MEBIBYTE
/** A tag carries its message, which may be the notes of a release. */
const TAG_OBJECT_BYTES = MEBIBYTE
/** Room for the page of an error, which says more than a commit. */
const SHA_ANSWER_BYTES = 256 * 1024

const tagPage = z
  .array(z.looseObject({ name: z.string(), commit: z.looseObject({ sha: z.string() }) }))
  .max(TAGS_PER_PAGE)
/**
 * Fits both answers that dereferenceTag reads, that for a ref and that for a tag object, as each
 * names its target under "object".
 */
const gitObject = z.looseObject({ object: z.looseObject({ type: z.string(), sha: z.string() }) })

/** Without a range the head of the default branch, else the newest tag that satisfies it. */
export async function resolveGitHubVersion(
  repository: GitHubRepository,
  range: string | undefined,
): Promise<Result<GitHubVersionResolution, RegistryFailure>> {
  // A range of nothing but spaces counts as no range.
  if (range === undefined || range.trim() === '') {
    return Result.map(await defaultBranchHead(repository), (commitSha) => ({ kind: 'defaultBranch', commitSha }))
  }
  // Refused before the tags are listed, which can take up to ten requests.
  const refusal = invalidRange(range)
  if (refusal !== undefined) return refusal
  const tags = await listVersionTags(repository)
  if (tags.kind === 'failure') return tags
  const { label: name, location } = repository
  const versions = [...tags.value.keys()]
  const newest = newestSatisfying({ registry: 'github', name, versions, description: `tag of ${location}` }, range)
  if (newest.kind === 'failure') return newest
  const version = newest.value
  // The lookup goes by the listed name of the tag, since the version alone may lack the "v".
  return Result.map(await dereferenceTag(repository, tags.value.get(version)?.tagName ?? version), (commitSha) => ({
    kind: 'tag',
    versionInfo: { packageName: name, version, commitSha },
  }))
}

export async function defaultBranchHead(repository: GitHubRepository): Promise<Result<string, RegistryFailure>> {
  const answer = await requestGitHub(repository, {
    label: 'GitHub default branch request',
    url: repositoryUrl(repository, 'commits/HEAD'),
    accept: 'application/vnd.github.sha',
    maxBytes: SHA_ANSWER_BYTES,
    read: (answer) => readText(answer).trim().toLowerCase(),
  })
  // Failures and valid SHAs both leave here unchanged; only a successful answer that is no SHA
  // goes on to the failure below.
  if (answer.kind === 'failure' || isCommitSha(answer.value)) return answer
  return registryFailure('GitHub default branch request returned an invalid commit SHA')
}

/** The tags that name a version, by version, in the order in which they are listed. */
async function listVersionTags(
  repository: GitHubRepository,
): Promise<Result<ReadonlyMap<string, VersionTag>, RegistryFailure>> {
  const { label: packageName } = repository
  const tags = new Map<string, VersionTag>()
  const requested = new Set<string>()
  let url: URL | undefined = repositoryUrl(repository, `tags?per_page=${TAGS_PER_PAGE}`)
  while (url !== undefined) {
    // Tested before the next request, so ten pages are read and an eleventh is refused.
    if (requested.size === MAX_TAG_PAGES) return registryFailure('GitHub pagination limit exceeded')
    if (requested.has(url.href)) return registryFailure('GitHub pagination cycle detected')
    requested.add(url.href)
    const answer: Result<{ json: unknown; link: string | null }, RegistryFailure> = await requestGitHub(repository, {
      label: 'GitHub tags request',
      url,
      maxBytes: TAG_PAGE_BYTES,
      // The address of the next page is in the link header, so it has to be taken along with the
      // body.
      read: (answer) => ({ json: readJson(answer), link: answer.response.headers.get('link') }),
    })
    if (answer.kind === 'failure') return answer
    const page = tagPage.safeParse(answer.value.json)
    if (!page.success) return registryFailure('GitHub tags response is invalid or oversized')
    for (const { name, commit } of page.data) {
      const version = versionOfTag(name)
      // Other tags, such as "nightly" or the incomplete "v1.2", are passed over and do not fail
      // the list.
      if (version === null) continue
      const commitSha = commit.sha.toLowerCase()
      if (!isCommitSha(commitSha)) return registryFailure(`GitHub semver tag ${name} has an invalid commit SHA`)
      // "v1.0.0" and "1.0.0" are the same version but may point to different commits. Since
      // nothing says which is meant, the whole listing fails. Build data does not keep two tags
      // apart either: semver reduces "1.0.0+a" to "1.0.0".
      if (tags.has(version)) return registryFailure(`GitHub tags normalize to duplicate version ${version}`)
      tags.set(version, { packageName, version, commitSha, tagName: name })
    }
    const next = nextPage(repository, answer.value.link)
    if (next.kind === 'failure') return next
    url = next.value
  }
  return Result.success(tags)
}

/** A full version, with or without a "v" in front. */
const versionOfTag = (name: string) => (/^v?\d/.test(name) ? valid(name) : null)

/** GitHub names the pages after the first by the number of the repository. */
const TAGS_PATH_BY_NUMBER = /^\/repositories\/\d+\/tags$/

function nextPage(repository: GitHubRepository, links: string | null): Result<URL | undefined, RegistryFailure> {
  // Splits only at commas that a "<" follows, so a comma within an address does not cut it in two.
  // The relation may be written with or without quotes.
  const link = links?.split(/,(?=\s*<)/).find((each) => /;\s*rel="?next"?\s*(?:;|$)/.test(each))
  // No header, or one without a next page, is the normal end of the list.
  if (link === undefined) return Result.success(undefined)
  const first = repositoryUrl(repository, 'tags')
  const url = URL.parse(link.replace(/^\s*<([^>]*)>.*$/s, '$1'), first)
  // The next page must have the same origin as the first and one of the two known paths. The query
  // is left free, as it carries the page number. An address that cannot be parsed is null, has no
  // origin to compare, and ends in the failure below.
  if (url?.origin === first.origin && (url.pathname === first.pathname || TAGS_PATH_BY_NUMBER.test(url.pathname))) {
    return Result.success(url)
  }
  return registryFailure(`GitHub pagination leads out of ${repository.label}`)
}

/** The commit that a tag stands for, through tags with a message of their own. */
async function dereferenceTag(repository: GitHubRepository, tagName: string): Promise<Result<string, RegistryFailure>> {
  const requested = new Set<string>()
  // Encoding keeps a tag such as "release/1.0" in one segment of the path, as "release%2F1.0".
  let path = `git/ref/tags/${encodeURIComponent(tagName)}`
  while (true) {
    const answer = await requestGitHub(repository, {
      label: 'GitHub tag dereference',
      url: repositoryUrl(repository, path),
      maxBytes: TAG_OBJECT_BYTES,
      read: readJson,
    })
    if (answer.kind === 'failure') return answer
    // An answer of another shape leaves both texts empty and fails the SHA test that follows.
    const { type = '', sha: named = '' } = gitObject.safeParse(answer.value).data?.object ?? {}
    const sha = named.toLowerCase()
    if (!isCommitSha(sha)) return registryFailure('GitHub tag dereference returned an invalid object SHA')
    // A lightweight tag ends here after the first request, because its ref names the commit
    // directly.
    if (type === 'commit') return Result.success(sha)
    if (type !== 'tag') return registryFailure(`GitHub tag dereference returned unsupported type ${type}`)
    // One request for the ref and five for tag objects are allowed. If the fifth object still
    // points to a tag, the set holds five SHAs and the chain is given up.
    if (requested.size === MAX_TAG_OBJECTS) return registryFailure('GitHub annotated-tag dereference limit exceeded')
    if (requested.has(sha)) return registryFailure('GitHub annotated-tag dereference cycle detected')
    requested.add(sha)
    path = `git/tags/${sha}`
  }
}
