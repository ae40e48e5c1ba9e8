import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { UNITY_GENERATED_DIRECTORY } from '#codegen/emit/layout/file-layout.ts'
import { guidInMeta, META_ENDING } from '#codegen/emit/layout/meta-text.ts'
import { isGeneratedGuid } from '#codegen/emit/layout/unity-guids.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { fileNameKey } from '#core/values/names/file-name.ts'
import { errorCode } from '#host/files/error-code.ts'
import { unlessGone } from '#host/files/file-failure-kind.ts'
import { statusOf, typeOfEntry } from '#host/files/guarded-file.ts'
import { isBlank } from '#host/files/regular-file.ts'
import { STAGING_FOLDER, stagedMetas } from './staging-folder.ts'

type EntryKind = 'file' | 'folder' | 'other'

/**
 * What lies in the folder of generated files. All paths are relative to the chosen folder, with "/" between folders.
 * Links are entries like others, and never followed.
 */
export type GeneratedFolder = {
  readonly root: string
  /** In the order of their paths, each folder before what it holds. */
  readonly entries: ReadonlyMap<string, EntryKind>
  /** GUIDs of the files and folders, also of those that are gone while their ".meta" file has stayed. */
  readonly guids: ReadonlyMap<string, string>
  /** Files beside which others have left a merge conflict, that Unity cannot read. */
  readonly conflicted: ReadonlySet<string>
  /** Where a generated GUID stands; several files can have one after a person has copied folders. */
  readonly pathsOfGuid: ReadonlyMap<string, readonly string[]>
  /** What a run that was ended half way has left to be written beside files, by GUID. */
  readonly stagedMetas: ReadonlyMap<string, string>
  /** The entry that a path leads to on systems that ignore letter case. */
  readonly spelledAs: (path: string) => string | undefined
}

export function* readGeneratedFolder(root: string): Generator<undefined, GeneratedFolder, void> {
  const entries = new Map<string, EntryKind>()
  const guids = new Map<string, string>()
  const conflicted = new Set<string>()
  const pathsOfGuid = new Map<string, string[]>()
  const spellings = new Map<string, string>()

  function* readFolder(path: string): Generator<undefined, void, void> {
    const listed = unlessGone(() => readdirSync(join(root, path), { withFileTypes: true })) ?? []
    for (const entry of listed.sort((a, b) => compareIdentifierOrdinal(a.name, b.name))) {
      // A run that was killed may have left it.
      if (entry.name !== STAGING_FOLDER) yield* note(`${path}/${entry.name}`, kindOf(typeOfEntry(entry)))
      yield
    }
  }

  function* note(path: string, kind: EntryKind): Generator<undefined, void, void> {
    entries.set(path, kind)
    spellings.set(fileNameKey(path), path)
    if (kind === 'folder') yield* readFolder(path)
    if (kind !== 'file' || !path.endsWith(META_ENDING)) return
    const described = path.slice(0, -META_ENDING.length)
    const text = readMeta(root, described) ?? ''
    const guid = guidInMeta(text)
    if (guid === undefined) return
    if (/^(?:<{7}|>{7})/m.test(text)) conflicted.add(described)
    guids.set(described, guid)
    if (isGeneratedGuid(guid)) entryOf(pathsOfGuid, guid, () => []).push(described)
  }

  // The way to the folder belongs to it: a link in there leads out of the project.
  const steps = UNITY_GENERATED_DIRECTORY.split('/')
  for (const path of steps.map((_, index) => steps.slice(0, index + 1).join('/'))) {
    const status = statusOf(join(root, path))
    if (status === undefined) break
    const kind = kindOf(status)
    if (path === UNITY_GENERATED_DIRECTORY) {
      if (statusOf(join(root, path + META_ENDING))?.isFile()) yield* note(path + META_ENDING, 'file')
      yield* note(path, kind)
    } else {
      entries.set(path, kind)
      spellings.set(fileNameKey(path), path)
    }
    if (kind !== 'folder') break
  }
  const spelledAs = (path: string) => spellings.get(fileNameKey(path))
  return { root, entries, guids, conflicted, pathsOfGuid, stagedMetas: stagedMetas(root), spelledAs }
}

const kindOf = (entry: ReturnType<typeof typeOfEntry>): EntryKind =>
  entry.isFile() ? 'file' : entry.isDirectory() ? 'folder' : 'other'

/** As `generatedTextHash`, by the native SHA-256, which takes a fraction of the time. */
export const nativeTextHash = (text: string): string =>
  createHash('sha256').update(text.replaceAll('\r\n', '\n')).digest('hex')

const CARRIAGE_RETURN = 13

/** As `generatedTextHash` of the text, for a file that others may delete meanwhile. */
export function hashOfFile(path: string): string | undefined {
  const bytes = unlessHuge(() => readFileSync(path))
  if (bytes === undefined) return undefined
  const text = bytes.includes(CARRIAGE_RETURN)
    ? Buffer.from(bytes.toString('latin1').replaceAll('\r\n', '\n'), 'latin1')
    : bytes
  return createHash('sha256').update(text).digest('hex')
}

/** The text beside a file or folder. */
export const readMeta = (root: string, path: string): string | undefined =>
  unlessHuge(() => readFileSync(join(root, path + META_ENDING), 'utf8'))

export const readGenerated = (root: string, path: string): string | undefined =>
  unlessHuge(() => readFileSync(join(root, path), 'utf8'))

/** Nothing for a file that is gone, or larger than any that is generated or stands beside one. */
function unlessHuge<T>(read: () => T): T | undefined {
  try {
    return unlessGone(read)
  } catch (error) {
    if (['ERR_FS_FILE_TOO_LARGE', 'ERR_STRING_TOO_LONG'].includes(errorCode(error) ?? '')) return undefined
    throw error
  }
}

/** Whether a file of people stands at a path now, or what stands beside one. */
export function isMadeByPeople(root: string, path: string): boolean {
  const guid = guidInMeta(readMeta(root, path) ?? '')
  if (guid !== undefined) return !isGeneratedGuid(guid)
  return statusOf(join(root, path)) !== undefined && !isBlankFile(root, path)
}

/** A power cut blanks a generated file and what stands beside it. Nobody loses anything with such a file. */
export function isBlankFile(root: string, path: string): boolean {
  if (!statusOf(join(root, path))?.isFile()) return false
  const bytes = unlessHuge(() => readFileSync(join(root, path)))
  return bytes !== undefined && isBlank(bytes)
}
