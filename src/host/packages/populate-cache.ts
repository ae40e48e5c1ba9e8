import { createHash } from 'node:crypto'
import { lstatSync, mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { open, readdir, rm } from 'node:fs/promises'
import { basename, dirname, join, relative } from 'node:path'
import type { RegistryFailure } from '#core/contract/registry-failure.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { assertNever } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'
import { fileFailureKindOf, withFileRemedy } from '#host/files/file-failure-kind.ts'
import { ReadBoundary } from '#host/files/read-boundary.ts'
import { hashProjectTree, namesInTree, projectEntryBudget } from '#host/files/tree-fingerprint.ts'
import { commitRemoteCacheEntry } from './cache/cache-commit.ts'
import { type CachedArtifact, type CacheInspection, inspectCacheEntry } from './cache/cache-lookup.ts'
import { MARKER_FILE_NAME, markedReleaseOf, type RemoteCacheMarker, writeCacheMarker } from './cache/cache-marker.ts'
import { cacheEntryPath, ensureCacheDirectory } from './cache/cache-paths.ts'
import type { GitHubPackageClient } from './remote/github-client.ts'
import type { FetchedCommit } from './remote/github-packages.ts'
import type { PackageRegistryClient } from './remote/registry-client.ts'
import type { RemoteArtifact } from './remote/remote-artifact.ts'
import { registryFailure } from './remote/upstream-request.ts'

export type PackageClients = {
  readonly registry: PackageRegistryClient
  readonly github: GitHubPackageClient
}

type CachePopulation<T> = {
  readonly cacheRoot: string
  readonly artifact: RemoteArtifact
  readonly clients: PackageClients
  readonly signal: AbortSignal
  /** Takes what it needs before it ends: the folder may be there for this operation alone. */
  read(cache: CachedArtifact): T | Promise<T>
  /** Throws when the operation must stop; asked around each step that changes the disk. */
  readonly assertAuthorized?: (() => void) | undefined
  /** Pins whose packages must stay in the cache as they are. */
  readonly keepPinned?: readonly ProjectLockEntry[] | undefined
}

/** Brings a release into the cache, unless it is there already, and reads it. */
export async function populateRemotePackageCache<T>(
  population: CachePopulation<T>,
): Promise<Result<T, RegistryFailure>> {
  const { cacheRoot, artifact, signal, read, assertAuthorized = () => {} } = population
  const path = cacheEntryPath(cacheRoot, artifact)
  if (path.kind === 'failure') return registryFailure(path.error)
  const entryPath = path.value
  assertAuthorized()
  const root = await onDisk(cacheRoot, () => mkdirSync(cacheRoot, { recursive: true, mode: 0o700 }))
  if (root.kind === 'failure') return root

  return ReadBoundary.enter(cacheRoot, [], async () => {
    const inspected = inspectCacheEntry(cacheRoot, entryPath, markedReleaseOf(artifact))
    if (inspected.kind === 'failure') return registryFailure(inspected.error)
    const inspection = inspected.value
    const present = inspection.kind === 'reusable' ? inspection : undefined
    if (present !== undefined && (await isWhole(present))) return Result.success(await read(present.cache))

    assertAuthorized()
    const staging = await onDisk(cacheRoot, () => makeStagingFolder(cacheRoot))
    if (staging.kind === 'failure') return staging
    const stagingDir = staging.value
    try {
      const staleMarker = inspection.kind === 'replaceable' ? inspection.staleMarker : undefined
      const damagedDir = present?.cache.packageCacheDir
      const cache = await download(population, { entryPath, stagingDir, staleMarker, damagedDir, assertAuthorized })
      if (cache.kind === 'success') return Result.success(await read(cache.value))
      // What is needed of a damaged package may be there.
      return present === undefined || signal.aborted ? cache : Result.success(await read(present.cache))
    } finally {
      await rm(stagingDir, { recursive: true, force: true, maxRetries: 3 }).catch(() => {})
    }
  })
}

type Download = {
  readonly entryPath: string
  readonly stagingDir: string
  readonly staleMarker: RemoteCacheMarker | undefined
  /** An entry of the same release whose files have changed. */
  readonly damagedDir: string | undefined
  assertAuthorized(): void
}

async function download(
  { cacheRoot, artifact, clients, signal, keepPinned = [] }: CachePopulation<unknown>,
  { entryPath, stagingDir, staleMarker, damagedDir, assertAuthorized }: Download,
): Promise<Result<CachedArtifact, RegistryFailure>> {
  const fetched = await fetchInto(clients, artifact, stagingDir, signal)
  if (fetched.kind === 'failure') return fetched
  assertAuthorized()
  const place = await onDisk(cacheRoot, async () => {
    await flushTexts(stagingDir)
    if (damagedDir !== undefined) rmSync(join(damagedDir, MARKER_FILE_NAME), { force: true })
    const folder = ensureCacheDirectory(cacheRoot, relative(cacheRoot, dirname(entryPath)))
    const packageCacheDir = join(folder, basename(entryPath))
    const content = await digestOf(stagingDir)
    const holdsStaleFiles =
      staleMarker !== undefined && content !== undefined && content === (await digestOf(packageCacheDir))
    return { packageCacheDir, holdsStaleFiles, content }
  })
  if (place.kind === 'failure') return place

  const { content, ...target } = place.value
  const expected = markedReleaseOf(artifact)
  const { integrity, links } = fetched.value
  const provenance = { ...expected.provenance, integrity }
  const stagedMarker = {
    version: expected.version,
    provenance,
    fetchedAt: new Date().toISOString(),
    ...(content !== undefined && { content }),
    ...(links.length > 0 && { links }),
  }
  // Written last, so that no package brings its own.
  const marked = await writeCacheMarker(stagingDir, stagedMarker)
  if (marked.kind === 'failure') return registryFailure(marked.error)
  const committed = await commitRemoteCacheEntry(cacheRoot, {
    ...target,
    expected,
    staleMarker,
    stagingDir,
    stagedMarker,
    keptMarkers: keepPinned
      .filter((pin) => Result.valueOrUndefined(cacheEntryPath(cacheRoot, pin)) === entryPath)
      .map(markedReleaseOf),
    assertAuthorized,
  })
  return committed.kind === 'failure' ? registryFailure(committed.error) : committed
}

async function fetchInto(
  { registry, github }: PackageClients,
  artifact: RemoteArtifact,
  destination: string,
  signal: AbortSignal,
): Promise<Result<FetchedCommit, RegistryFailure>> {
  switch (artifact.sourceKind) {
    case 'npm':
      return Result.map(await registry.fetchPackageInto(artifact, destination, signal), (integrity) => ({
        integrity,
        links: [],
      }))
    case 'github':
      return github.fetchPackageInto(artifact, artifact, destination, signal)
    default:
      return assertNever(artifact)
  }
}

async function onDisk<T>(cacheRoot: string, work: () => T | Promise<T>): Promise<Result<T, RegistryFailure>> {
  try {
    return Result.success(await work())
  } catch (error) {
    return registryFailure(
      withFileRemedy(
        `The package cache in ${cacheRoot} could not be changed: ${errorText(error)}`,
        fileFailureKindOf(error),
      ),
    )
  }
}

const ABANDONED_MS = 24 * 60 * 60 * 1000

/** Removes what downloads that were cut off have left. */
async function makeStagingFolder(cacheRoot: string): Promise<string> {
  const folder = ensureCacheDirectory(cacheRoot, 'staging')
  const abandoned = readdirSync(folder)
    .map((name) => join(folder, name))
    .filter((path) => Date.now() - (lstatSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0) > ABANDONED_MS)
  for (const path of abandoned) await rm(path, { recursive: true, force: true }).catch(() => {})
  return mkdtempSync(join(folder, 'package-'))
}

/** A power cut empties files that were new, and virus scanners take some away. */
const isWhole = async ({ cache, marker }: Extract<CacheInspection, { readonly kind: 'reusable' }>): Promise<boolean> =>
  marker.content === undefined || marker.content === (await digestOf(cache.packageCacheDir))

/** Keeps scripts and templates from a power cut: of an emptied one nobody would know, as of JSON that cannot be read. */
async function flushTexts(folder: string): Promise<void> {
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile() || entry.name.endsWith('.json')) continue
    const file = await open(join(entry.parentPath, entry.name), 'r+')
    await file.sync().finally(() => file.close())
  }
}

/** Nothing for a package with a file that is too large to compare. */
async function digestOf(folder: string): Promise<string | undefined> {
  const digest = createHash('sha256')
  const budget = projectEntryBudget()
  try {
    for (const name of namesInTree(folder)) {
      if (name !== MARKER_FILE_NAME) {
        await hashProjectTree(digest, { path: join(folder, name), relativePath: name, budget })
      }
    }
    return digest.digest('hex')
  } catch {
    return undefined
  }
}
