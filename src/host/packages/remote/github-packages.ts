/*
 * Downloads a commit's archive from GitHub and either unpacks it into a folder or reads single
 * manifests out of it. To find a package by its id, the list of files comes from one tree request,
 * is cut down to the paths of manifests, and those are read from the archive and compared by id.
 * Both uses of the archive share one download step and one kind of entry check, which remembers
 * the root folder and so is made anew for each archive. Failures travel as Result values, and each
 * step returns the first one it meets.
 */
import { valid } from 'semver'
import { z } from 'zod'
import type { RegistryFailure } from '#core/contract/registry-failure.ts'
import { parseJson } from '#core/values/json/parse-json.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import {
  ARCHIVE_LIMITS,
  archiveResult,
  type EntryValidator,
  extractArchiveBytes,
  isLink,
  readArchiveFiles,
  validateArchiveEntry,
} from './archive.ts'
import {
  type GitHubRepository,
  invalidCommitSha,
  isCommitSha,
  repositoryUrl,
  requestGitHub,
} from './github-repository.ts'
import type { GitHubVersionInfo } from './github-tags.ts'
import { integrityOf } from './integrity.ts'
import { ARCHIVE_TIMEOUT_MS, readJson, registryFailure } from './upstream-request.ts'

/**
 * Counted before the archive is downloaded: 20 candidates are still read, 21 are refused.
 */
const MAX_CANDIDATES = 20
const TREE_BYTES = 16 * 1024 * 1024

/**
 * Loose objects let the other fields of the answer pass; only the fields named here have to be
 * present and of the right type.
 */
const commitTree = z.looseObject({
  truncated: z.boolean(),
  tree: z.array(z.looseObject({ path: z.string(), type: z.string() })),
})

/** What a manifest must say before its package is fetched. */
const manifestHead = z.looseObject({
  id: z.string(),
  version: z
    .string()
    .transform((text) => valid(text))
    .pipe(z.string()),
  engines: z.looseObject({ kvxvarn: z.unknown().optional() }).optional().catch(undefined),
})

/**
 * The manifest after parsing, not as written: a version "v1.2.3" is "1.2.3" here. For a text that
 * is no version, semver gives null, which the pipe into a string refuses, and the whole manifest
 * with it. An engines field of the wrong shape is milder: it becomes undefined and the rest stays
 * usable.
 */
export type ManifestHead = z.output<typeof manifestHead>

export type FetchedCommit = {
  /** The digest that pins its files. */
  readonly integrity: string
  /** Paths of its links, which are left out: most lead from one part of a repository to another. */
  readonly links: readonly string[]
}

/** Brings the commit's files into the folder. */
export async function fetchGitHubPackageInto(
  repository: GitHubRepository,
  { commitSha, integrity: expected }: Pick<GitHubVersionInfo, 'commitSha' | 'integrity'>,
  destination: string,
): Promise<Result<FetchedCommit, RegistryFailure>> {
  const archive = await downloadArchive(repository, commitSha)
  if (archive.kind === 'failure') return archive
  // Comes before the extraction, so that a failure here returns while nothing has been written to
  // the destination.
  const integrity = integrityOf(archive.value, expected)
  if (integrity.kind === 'failure') return integrity
  // The callback below changes this flag and fills the list of links while the archive is
  // unpacked, so both may be read only after the extraction has been awaited.
  let isEmpty = true
  const links: string[] = []
  const validate = commitValidator((path) => links.push(path))
  const extraction = extractArchiveBytes(archive.value, destination, repository.signal, (entry) => {
    // Set before the entry is checked, so an archive that holds nothing but links does not count
    // as empty.
    isEmpty = false
    validate(entry)
  })
  const extracted = await archiveResult('GitHub archive extraction failed', repository.signal, extraction)
  if (extracted.kind === 'failure') return extracted
  return isEmpty ? registryFailure('GitHub archive is empty') : Result.success({ integrity: integrity.value, links })
}

async function downloadArchive(
  repository: GitHubRepository,
  commitSha: string,
): Promise<Result<Uint8Array, RegistryFailure>> {
  const { hosts, label } = repository
  // The SHA becomes part of the address below, so anything but 40 lower-case hexadecimal digits is
  // turned away before a request is made.
  if (!isCommitSha(commitSha)) return invalidCommitSha(label, commitSha)
  return requestGitHub(repository, {
    label: 'GitHub codeload',
    url: new URL(`/${label}/tar.gz/${commitSha}`, hosts.archives),
    accept: '*/*',
    maxBytes: ARCHIVE_LIMITS.maxCompressedBytes,
    timeoutMs: ARCHIVE_TIMEOUT_MS,
    // The bytes are handed on as they came, because both the digest and the unpacking need the
    // archive itself.
    read: ({ body }) => body,
  })
}

/**
 * Makes a check for the entries of one archive. The root found first is kept between calls, so a
 * validator used for a second archive would compare that one with the root of the first.
 */
function commitValidator(onLink: (path: string) => void = () => {}): EntryValidator {
  let root: string | undefined
  const checkRoot = (segment: string) => {
    // The first segment seen sets the root and later ones must equal it: after "a", another "a"
    // passes and "b" throws.
    root ??= segment
    if (segment !== root) throw new Error('GitHub archive has multiple root directories')
  }
  return (entry) => {
    // Links skip the entry check and are only reported, without the root folder: "root/docs/guide"
    // becomes "docs/guide". A path with no slash gives -1 + 1 = 0 and is reported whole.
    if (isLink(entry)) onLink(entry.path.slice(entry.path.indexOf('/') + 1))
    else validateArchiveEntry(entry, checkRoot, ARCHIVE_LIMITS.maxDepth)
  }
}

/** Paths of all files of the commit. */
export async function listCommitFiles(
  repository: GitHubRepository,
  commitSha: string,
): Promise<Result<readonly string[], RegistryFailure>> {
  const { label, location } = repository
  if (!isCommitSha(commitSha)) return invalidCommitSha(label, commitSha)
  const answer = await requestGitHub(repository, {
    label: 'GitHub tree request',
    url: repositoryUrl(repository, `git/trees/${commitSha}?recursive=1`),
    maxBytes: TREE_BYTES,
    read: readJson,
  })
  if (answer.kind === 'failure') return answer
  // A failed parse leaves data undefined, so an answer of the wrong shape ends in the failure
  // below and not in an exception.
  const { data } = commitTree.safeParse(answer.value)
  if (data === undefined) return registryFailure('GitHub tree response is invalid')
  // A cut-off list could lack the very manifest that is searched for, and the package would
  // wrongly be reported as missing.
  if (data.truncated) return registryFailure(`${location} is too large to list its files at commit ${commitSha}`)
  // In git a blob is a file, while folders and submodules have types of their own and drop out
  // here.
  return Result.success(data.tree.filter(({ type }) => type === 'blob').map(({ path }) => path))
}

/** The one folder of the repository whose manifest declares the package; undefined is the repository itself. */
export async function locatePackageSubdirectory(
  repository: GitHubRepository,
  commitSha: string,
  packageId: string,
  files: readonly string[],
): Promise<Result<string | undefined, RegistryFailure>> {
  const { label, location } = repository
  // Shared by two failures, the malformed id and the id that no manifest declares, so callers can
  // treat both as "not in this repository".
  const missing = { kind: 'packageIdNotInRepository', repository: label, packageId, commitSha } as const
  // An id that no package can have is refused before anything is downloaded.
  if (PackageId.create(packageId).kind === 'failure') {
    return registryFailure(`Invalid package id for a GitHub lookup: ${packageId}`, missing)
  }
  // Takes "package.json" and "packages/a/package.json", but neither "a/my-package.json" nor
  // "node_modules/b/package.json".
  const candidates = files.filter(isManifestOfPackage)
  if (candidates.length > MAX_CANDIDATES) {
    return registryFailure(
      `${location} has ${candidates.length} folders that could hold the package "${packageId}" at commit ${commitSha}; ` +
        `at most ${MAX_CANDIDATES} are searched, so name the folder`,
    )
  }
  // One download serves all candidates. With none, no request is made, the map is empty, and the
  // search ends in the "not found" failure at the bottom.
  const manifests = await readManifests(repository, commitSha, candidates)
  if (manifests.kind === 'failure') return manifests
  // A candidate that is missing from the map and one that is no valid manifest both give undefined
  // here, and so match no id.
  const folders = candidates.filter((path) => manifests.value.get(path)?.id === packageId).map(folderOf)
  if (folders.length > 1) {
    const names = folders.map((folder) => folder ?? '(root)').join(', ')
    return registryFailure(`The package "${packageId}" is declared in several directories of ${location}: ${names}`)
  }
  // The number of folders is tested and not the folder itself, since a match in the root is stored
  // as undefined and is still a success.
  if (folders.length === 1) return Result.success(folders[0])
  return registryFailure(`The package "${packageId}" was not found in ${location} at commit ${commitSha}`, missing)
}

/** What a tool has installed into the repository is nobody's package. */
const isManifestOfPackage = (path: string) =>
  /(?:^|\/)package\.json$/.test(path) && !/(?:^|\/)node_modules\//.test(path)

/**
 * "packages/a/package.json" gives "packages/a"; "package.json" has no slash and gives undefined,
 * which stands for the root.
 */
const folderOf = (manifestPath: string) =>
  manifestPath.includes('/') ? manifestPath.slice(0, manifestPath.lastIndexOf('/')) : undefined

/**
 * Manifests by path, read from the archive: the package comes out of it anyway, while a request for each would soon
 * use up what GitHub grants. Undefined is a file that is no manifest of a package.
 */
export async function readManifests(
  repository: GitHubRepository,
  commitSha: string,
  paths: readonly string[],
): Promise<Result<ReadonlyMap<string, ManifestHead | undefined>, RegistryFailure>> {
  const { signal } = repository
  // Saves the download of a whole archive when there is nothing to look for.
  if (paths.length === 0) return Result.success(new Map())
  const archive = await downloadArchive(repository, commitSha)
  if (archive.kind === 'failure') return archive
  // The validator gets no callback here, so links are passed over without being noted.
  const reading = readArchiveFiles(archive.value, new Set(paths), signal, commitValidator())
  return Result.map(await archiveResult('GitHub archive reading failed', signal, reading), (contents) => {
    // A file that was read but does not parse keeps its key with the value undefined. findPackage
    // relies on this to tell a bad manifest from an absent one by asking the map whether it has
    // the path.
    const headOf = (bytes: Uint8Array) => manifestHead.safeParse(parseJson(bytes)).data
    return new Map(Array.from(contents, ([path, bytes]) => [path, headOf(bytes)]))
  })
}
