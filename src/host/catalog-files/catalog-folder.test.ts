/*
 * Builds small catalogs from real files, links and sockets in a fresh temporary folder and checks
 * what the manifest lists and which entries are refused. The write helper creates a file with its
 * parent folders and returns the full path, which the expected messages repeat. Two kinds of
 * trouble need more than a prepared folder: a swap during reading, staged by a mocked openSync,
 * and a file whose reported size is wrong, taken from Linux itself.
 */
import { createHash } from 'node:crypto'
import fs, { mkdirSync, mkdtempSync, realpathSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { validateManifestFiles } from '#core/catalog/files/catalog-manifest.ts'
import { inCloudFolder } from '#fixtures/cloud-folder.ts'
import { buildCatalogManifest, readCatalogEntryFile } from './catalog-folder.ts'

let folder = ''

beforeEach(() => {
  // The temporary directory may itself lie behind a link, as on macOS. Resolving it first leaves
  // only the links that a test makes on purpose.
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'varn-catalog-')))
})

afterEach(() => {
  vi.restoreAllMocks()
  // Has to follow the restoring of the mocks: it copies the original openSync back to the named
  // imports of node:fs, which would otherwise keep the mocked one.
  syncBuiltinESMExports()
  rmSync(folder, { recursive: true })
})

function write(path: string, text = '{}\n'): string {
  const file = join(folder, path)
  mkdirSync(join(file, '..'), { recursive: true })
  writeFileSync(file, text)
  return file
}

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex')

test('a manifest pins every JSON file but itself, ordered by whole path', () => {
  // The names are chosen to tell orders apart. Capitals sort before small letters, so Zone comes
  // first, and "-" sorts before "/", so guild-old.json precedes the content of guild, which a walk
  // from folder to folder could get wrong.
  for (const path of ['services.json', 'adReward/actions.json', 'account/actions.json', 'Zone/actions.json'])
    write(path)
  write('guild-old.json')
  // Only the manifest at the root is left out; the file of the same name in guild is an ordinary
  // entry.
  for (const path of ['catalog-manifest.json', 'guild/catalog-manifest.json', 'notes.txt']) write(path)
  write('a.json', '{"name":"剣"}')

  const { manifest, contents } = buildCatalogManifest(folder)

  expect(manifest.files.map(({ path }) => path)).toEqual([
    'Zone/actions.json',
    'a.json',
    'account/actions.json',
    'adReward/actions.json',
    'guild-old.json',
    'guild/catalog-manifest.json',
    'services.json',
  ])
  expect(validateManifestFiles(manifest.files)).toEqual({ kind: 'success', value: manifest.files })
  expect(manifest.files[1]?.sha256).toBe(sha256('{"name":"剣"}'))
  expect(Buffer.from(contents.get('a.json') ?? []).toString()).toBe('{"name":"剣"}')
  // The catalog's hash is taken over one line per file, with hash, two spaces and path, in
  // manifest order. A renamed or reordered file therefore changes it as much as new content does.
  expect(manifest.catalogSha256).toBe(sha256(manifest.files.map(({ path, sha256 }) => `${sha256}  ${path}\n`).join('')))
})

test('a catalog in a folder of OneDrive is read like any other', async () => {
  write('guild/actions.json')
  expect(await inCloudFolder(() => buildCatalogManifest(folder))).toEqual(buildCatalogManifest(folder))
})

test('a folder without catalog files is refused', () => {
  write('catalog-manifest.json')
  expect(() => buildCatalogManifest(folder)).toThrow(`Catalog root contains no runtime JSON files: ${folder}`)
})

test.skipIf(process.platform === 'win32')('links and special files are refused wherever they stand', async () => {
  write('guild/models.json')
  const rootLink = join(folder, 'link')
  // One link serves both cases: first it is the root itself, then an entry met inside the folder.
  symlinkSync(join(folder, 'guild'), rootLink)
  expect(() => buildCatalogManifest(rootLink)).toThrow(`Catalog root must be a non-symlink directory: ${rootLink}`)
  expect(() => buildCatalogManifest(folder)).toThrow(`Catalog entry may not be a symlink: ${rootLink}`)

  // The name ends in .json, so only the type of the entry can give it away. The socket exists on
  // disk once the server listens, hence the wait.
  const socket = join(folder, 'guild/socket.json')
  const server = createServer().listen(socket)
  await new Promise((resolve) => server.once('listening', resolve))
  expect(() => buildCatalogManifest(join(folder, 'guild'))).toThrow(`Unsupported catalog entry: ${socket}`)
  await new Promise((resolve) => server.close(resolve))
})

test.skipIf(process.platform === 'win32')('a file is read only inside the root and as a file of its own', () => {
  const root = join(folder, 'root')
  const outside = write('outside/models.json')
  write('root/services.json')
  symlinkSync(join(folder, 'outside'), join(root, 'guild'))
  symlinkSync(outside, join(root, 'models.json'))

  // The last part of this path is a regular file; it is the folder above it that leads out of the
  // root.
  const throughFolder = join(root, 'guild/models.json')
  expect(() => readCatalogEntryFile(root, throughFolder)).toThrow(`Catalog entry escapes its root: ${throughFolder}`)
  const linked = join(root, 'models.json')
  expect(() => readCatalogEntryFile(root, linked)).toThrow(
    `Catalog entry must be a regular non-symlink file: ${linked}`,
  )
})

/** Lets `change` happen right after the system has opened the next file. */
function afterOpening(change: () => void): void {
  // Keeps the real function before it is replaced, since the mock must still open the file. Only
  // the first opening triggers the change.
  const { openSync } = fs
  vi.spyOn(fs, 'openSync').mockImplementationOnce((...args) => {
    const descriptor = openSync(...args)
    change()
    return descriptor
  })
  // Without this, code that imported openSync by name would go on calling the real one.
  syncBuiltinESMExports()
}

test.skipIf(process.platform === 'win32')('a folder swapped for a link while a file is read is noticed', () => {
  const file = write('guild/models.json')
  write('other/models.json')
  // The open descriptor still belongs to the moved file, while the path now leads to the other
  // one. Both hold the same text, so neither size nor content reveals the swap.
  afterOpening(() => {
    renameSync(join(folder, 'guild'), join(folder, 'moved'))
    symlinkSync(join(folder, 'other'), join(folder, 'guild'))
  })
  expect(() => readCatalogEntryFile(folder, file)).toThrow(`Catalog entry identity changed while reading: ${file}`)
})

test.skipIf(process.platform !== 'linux')('a file that holds more than its reported size is refused', () => {
  // The system reports these files as empty.
  const file = '/proc/version'
  expect(() => readCatalogEntryFile('/proc', file)).toThrow(`Catalog entry size changed while reading: ${file}`)
})
