import { createReadStream } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { entries, extract, type ReadEntry } from 'tar'
import type { RegistryFailure } from '#core/contract/registry-failure.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { fileNameKey, validateFileName } from '#core/values/names/file-name.ts'
import { Result } from '#core/values/result.ts'
import { fileFailureKindOf, withFileRemedy } from '#host/files/file-failure-kind.ts'
import { registryFailure } from './upstream-request.ts'

const MEBIBYTE = 1024 * 1024

export const ARCHIVE_LIMITS = {
  /** Path segments below the first. */
  maxDepth: 32,
  /** Characters of an entry's path. */
  maxPathLength: 1024,
  /** A package may hold 30,000 rows, each of them a file. */
  maxEntries: 100_000,
  maxExpandedBytes: 512 * MEBIBYTE,
  maxDecompressionRatio: 200,
  maxCompressedBytes: 64 * MEBIBYTE,
}

/** Of a file that is read into memory. */
const MAX_READ_BYTES = MEBIBYTE

type ArchiveLimits = Readonly<typeof ARCHIVE_LIMITS>

type ArchiveEntry = Pick<ReadEntry, 'path' | 'type' | 'size'>

/** Throws for an entry that must not be unpacked. A link that it lets pass is left out. */
export type EntryValidator = (entry: ArchiveEntry) => void

type SafeExtraction = {
  readonly file: string
  /** An existing folder. */
  readonly destination: string
  /** Leading path segments to leave out. */
  readonly strip: number
  readonly limits: ArchiveLimits
  readonly signal: AbortSignal
  readonly validate: EntryValidator
}

/** Links and devices are refused, harmless ones too, and so is every name that some system cannot store. */
export function validateArchiveEntry(
  { path, type, size }: ArchiveEntry,
  onFirstSegment: (segment: string) => void,
  maxDepth: number,
): void {
  if (path.length > ARCHIVE_LIMITS.maxPathLength) throw unsafePath(path)
  const segments = segmentsOf(path)
  const [first] = segments
  if (
    /[\0\\]|^\//.test(path) ||
    first === undefined ||
    segments.some((segment) => validateFileName(segment).kind === 'failure') ||
    segments.length - 1 > maxDepth
  ) {
    throw unsafePath(path)
  }
  onFirstSegment(first)
  if (type !== 'File' && type !== 'Directory') throw new Error(`Unsupported archive entry type: ${type}`)
  if (!Number.isSafeInteger(size) || size < 0) throw new Error(`Invalid archive entry size: ${path}`)
}

export const isLink = (entry: object): boolean => 'type' in entry && entry.type === 'SymbolicLink'

const segmentsOf = (path: string) => path.split('/').filter((segment) => segment !== '')

const unsafePath = (path: string) => new Error(`Unsafe archive path: ${path}`)

/** Unpacks a package without the one folder that archives of packages wrap around it. */
export function extractArchiveBytes(
  bytes: Uint8Array,
  destination: string,
  signal: AbortSignal,
  validate: EntryValidator,
): Promise<void> {
  return withArchiveFile(bytes, (file) =>
    extractArchiveSafely({ file, destination, strip: 1, limits: ARCHIVE_LIMITS, signal, validate }),
  )
}

/** Writes nothing before every entry has been looked at. */
async function extractArchiveSafely(extraction: SafeExtraction): Promise<void> {
  const { file, destination, strip, limits, signal } = extraction
  const { maxDepth, maxDecompressionRatio } = limits
  await endingWithAbort(signal, async () => {
    for await (const _ of checkedEntries(extraction)) {
      // Checked on its way here.
    }
    await extract({
      input: createReadStream(file, { signal }),
      cwd: destination,
      strip,
      strict: true,
      // The slash at the end of a folder's path counts here.
      maxDepth: maxDepth + 1,
      maxDecompressionRatio,
      preservePaths: false,
      preserveOwner: false,
      filter: (_, entry) => !isLink(entry),
      // Archives hold files that their owner may not read, and programs that nobody here runs.
      onEntry: (entry) => {
        entry.mode = entry.type === 'Directory' ? 0o755 : 0o644
      },
    })
  })
}

/** Contents of the files that the archive has of those asked for. Paths are without the folder around them. */
export function readArchiveFiles(
  bytes: Uint8Array,
  paths: ReadonlySet<string>,
  signal: AbortSignal,
  validate: EntryValidator,
): Promise<ReadonlyMap<string, Uint8Array>> {
  return withArchiveFile(bytes, (file) =>
    endingWithAbort(signal, async () => {
      const contents = new Map<string, Uint8Array>()
      for await (const entry of checkedEntries({ file, strip: 1, limits: ARCHIVE_LIMITS, signal, validate })) {
        const path = segmentsOf(entry.path).slice(1).join('/')
        if (entry.type !== 'File' || !paths.has(path)) continue
        if (entry.size > MAX_READ_BYTES) throw new Error(`Archive entry is too large to read: ${entry.path}`)
        contents.set(path, await entry.bytes())
      }
      return contents
    }),
  )
}

/** What the work on a download throws becomes a failure, whose message begins with the prefix. */
export async function archiveResult<T>(
  prefix: string,
  signal: AbortSignal,
  work: Promise<T>,
): Promise<Result<T, RegistryFailure>> {
  try {
    return Result.success(await work)
  } catch (thrown) {
    return registryFailure(
      withFileRemedy(`${prefix}: ${errorText(thrown)}`, fileFailureKindOf(thrown)),
      signal.aborted ? { kind: 'cancelled' } : undefined,
    )
  }
}

/** The first entry that breaks a limit ends the reading. */
async function* checkedEntries({
  file,
  strip,
  limits,
  signal,
  validate,
}: Pick<SafeExtraction, 'file' | 'strip' | 'limits' | 'signal' | 'validate'>): AsyncGenerator<ReadEntry> {
  const { maxDecompressionRatio, maxDepth, maxEntries, maxExpandedBytes } = limits
  let count = 0
  let expandedBytes = 0
  const places = new Set<string>()
  // Read as on Windows, a backslash would be a slash before anybody could refuse it.
  const options = { strict: true, platform: 'posix', maxDecompressionRatio } as const
  for await (const entry of entries(createReadStream(file, { signal }), options)) {
    count += 1
    if (count > maxEntries) throw new Error('Archive entry limit exceeded')
    if (segmentsOf(entry.path).length - 1 > maxDepth) throw unsafePath(entry.path)
    validate(entry)
    if (entry.type === 'File') {
      // Of two files with one key, systems that tell no letter case apart would keep only the last.
      const place = fileNameKey(segmentsOf(entry.path).slice(strip).join('/'))
      if (places.has(place)) throw new Error(`Two files of the archive have one place: ${entry.path}`)
      places.add(place)
    }
    expandedBytes += entry.size
    if (expandedBytes > maxExpandedBytes) throw new Error('Archive expanded-size limit exceeded')
    yield entry
  }
}

async function withArchiveFile<T>(bytes: Uint8Array, use: (file: string) => Promise<T>): Promise<T> {
  const folder = await mkdtemp(join(tmpdir(), 'kvxvarn-registry-'))
  try {
    const file = join(folder, 'archive.tgz')
    await writeFile(file, bytes)
    return await use(file)
  } finally {
    // What has been read stays read, also where a virus scanner still holds the file.
    await rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch(() => {})
  }
}

/** An aborted reading fails with the reason of the abort, whatever the stream made of it. */
async function endingWithAbort<T>(signal: AbortSignal, read: () => Promise<T>): Promise<T> {
  try {
    signal.throwIfAborted()
    return await read()
  } catch (thrown) {
    const failure = signal.aborted ? signal.reason : thrown
    if (failure instanceof Error) throw failure
    throw new Error(typeof failure === 'string' ? failure : 'Archive stream failed')
  }
}
