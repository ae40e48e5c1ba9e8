/*
 * Packs small tar archives in memory, sends them through the unpacking and reading code, and looks
 * at what reaches the disk. Each test gets a fresh temporary destination, which is removed after
 * it. The refusal cases put a good file ahead of the bad entry, so that an empty destination
 * proves that the whole archive was checked before the first write.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { type ArchivePart, archiveOf, archiveOfZeros } from '#fixtures/archive.ts'
import { ARCHIVE_LIMITS, extractArchiveBytes, readArchiveFiles, validateArchiveEntry } from './archive.ts'

let destination = ''

beforeEach(() => {
  destination = mkdtempSync(join(tmpdir(), 'varn-archive-'))
})
afterEach(() => rmSync(destination, { recursive: true }))

const { maxDepth, maxEntries, maxExpandedBytes } = ARCHIVE_LIMITS
const running = new AbortController().signal
const good: ArchivePart = { path: 'p/package.json', content: '{}' }

/**
 * The callback for the first segment does nothing, so a second top folder passes the validator
 * here and is caught by the stripped paths.
 */
const extract = (bytes: Uint8Array, signal = running) =>
  extractArchiveBytes(bytes, destination, signal, (entry) => validateArchiveEntry(entry, () => {}, maxDepth))

/**
 * Depth leaves out the first segment: a count of 2 gives p/d/d/, three segments and depth 2.
 */
const folderBelow = (count: number): ArchivePart => ({ path: `p/${'d/'.repeat(count)}`, type: 'Directory' })

function* emptyFiles(count: number): Iterable<ArchivePart> {
  for (let index = 0; index < count; index += 1) yield { path: `p/${index}` }
}

test('a package is unpacked without the folder around it, readable whatever the archive says', async () => {
  // 31 folders below p and the file itself make depth 32, exactly the limit.
  const deep = { path: `${folderBelow(maxDepth - 1).path}row.json`, content: 'row' }
  await extract(archiveOf([{ path: 'p/', type: 'Directory' }, { ...good, mode: 0 }, folderBelow(maxDepth), deep]))
  expect(readFileSync(join(destination, 'package.json'), 'utf8')).toBe('{}')
  // Mode 0 would leave the file unreadable if onEntry did not set 0o644. Only the owner's read bit
  // is compared, as a umask may clear others.
  expect(statSync(join(destination, 'package.json')).mode & 0o400).toBe(0o400)
  expect(readFileSync(join(destination, deep.path.slice(2)), 'utf8')).toBe('row')
})

// Two limits are passed only because of the good file: its 2 bytes come on top of
// maxExpandedBytes, and it is one entry on top of maxEntries.
test.each<[string, Iterable<ArchivePart>, string]>([
  ['a path that leads out', [{ path: 'p/../x' }], 'Unsafe archive path: p/../x'],
  ['an absolute path', [{ path: '/etc/x' }], 'Unsafe archive path: /etc/x'],
  ['a path with backslashes', [{ path: 'p\\..\\x' }], 'Unsafe archive path: p\\..\\x'],
  ['a name that Windows cannot store', [{ path: 'p/con.json' }], 'Unsafe archive path: p/con.json'],
  ['a folder too far down', [folderBelow(maxDepth + 1)], `Unsafe archive path: ${folderBelow(maxDepth + 1).path}`],
  [
    'a link, and a file through it',
    [{ path: 'p/l', type: 'SymbolicLink', linkpath: '/tmp' }, { path: 'p/l/x' }],
    'Unsupported archive entry type: SymbolicLink',
  ],
  ['a hard link', [{ path: 'p/l', type: 'Link', linkpath: good.path }], 'Unsupported archive entry type: Link'],
  ['a device', [{ path: 'p/d', type: 'BlockDevice' }], 'Unsupported archive entry type: BlockDevice'],
  ['a size that lies upwards', [{ path: 'p/x', size: 5000 }], 'Truncated input'],
  ['a size that lies downwards', [{ path: 'p/x', size: 3, content: 'x'.repeat(1000) }], 'checksum failure'],
  ['more than it may unfold to', [{ path: 'p/x', size: maxExpandedBytes }], 'Archive expanded-size limit exceeded'],
  ['a second file that differs in its letter case', [{ path: 'p/Package.json' }], 'Two files of the archive have one'],
  ['a second folder around files', [{ path: 'q/package.json' }], 'Two files of the archive have one place'],
  ['too many entries', emptyFiles(maxEntries), 'Archive entry limit exceeded'],
])('%s is refused before the good file in front of it is written', async (_, parts, refusal) => {
  await expect(extract(archiveOf([good, ...parts]))).rejects.toThrow(refusal)
  expect(readdirSync(destination)).toEqual([])
})

test.each([-1, 0.5, Number.MAX_SAFE_INTEGER + 1])('an entry of %s bytes is refused', (size) => {
  const validate = () => validateArchiveEntry({ path: 'p/x', type: 'File', size }, () => {}, maxDepth)
  expect(validate).toThrow('Invalid archive entry size: p/x')
})

test('a bomb of zeros ends early, with little memory and no file', async () => {
  const bytes = archiveOfZeros(500)
  // Taken after the archive is built, so that its own bytes do not count as growth.
  const before = process.memoryUsage().rss
  await expect(extract(bytes)).rejects.toThrow('max decompression ratio exceeded')
  expect(process.memoryUsage().rss - before).toBeLessThan(100 * 1024 * 1024)
  expect(readdirSync(destination)).toEqual([])
})

test('an abort ends the unpacking with its reason and leaves no temporary folder', async () => {
  // tmpdir() reads TMPDIR on POSIX systems and TEMP on Windows, so the working folder of
  // withArchiveFile lands in destination, where the test can look for it.
  for (const name of ['TMPDIR', 'TEMP']) vi.stubEnv(name, destination)
  onTestFinished(() => void vi.unstubAllEnvs())
  const controller = new AbortController()
  // Many files keep the work going until the timer fires, yet stay under maxEntries, so that no
  // limit ends it first.
  const extraction = extract(archiveOf(emptyFiles(20_000)), controller.signal)
  setTimeout(() => controller.abort(new Error('called off')), 20)
  await expect(extraction).rejects.toThrow('called off')
  await expect(extract(archiveOf([good]), AbortSignal.abort())).rejects.toThrow('aborted')
  // Package files may have been written here before the abort, so only names with the working
  // folder's prefix count.
  expect(readdirSync(destination).filter((name) => name.startsWith('kvxvarn-registry-'))).toEqual([])
})

test('single files are read without unpacking the rest', async () => {
  const bytes = archiveOf([good, { path: 'p/a/package.json', content: 'a' }, { path: 'p/b.json' }])
  // c/package.json is not in the archive and is simply missing from the result.
  const wanted = new Set(['package.json', 'a/package.json', 'c/package.json'])
  const contents = await readArchiveFiles(bytes, wanted, running, () => {})
  expect([...contents].map(([path, content]) => [path, Buffer.from(content).toString()])).toEqual([
    ['package.json', '{}'],
    ['a/package.json', 'a'],
  ])
})
