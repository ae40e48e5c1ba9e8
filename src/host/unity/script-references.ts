import { closeSync, openSync, readdirSync, readSync } from 'node:fs'
import { join } from 'node:path'
import type { RemovedScriptReferences } from '#core/contract/unity-channels.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { unlessGone } from '#host/files/file-failure-kind.ts'
import { typeOfEntry } from '#host/files/guarded-file.ts'
import { OPEN_IN_PLACE } from '#host/files/regular-file.ts'
import type { RemovedFile } from './plan-files.ts'

const GUID_MARK = 'guid: '
const GUID_LENGTH = 32
const CHUNK_BYTES = 1024 * 1024

/**
 * Which scenes, prefabs and assets use scripts that go. Looks through all assets of the project, which takes a while:
 * only for scripts that really go.
 */
export function* scriptReferences(
  root: string,
  removed: readonly RemovedFile[],
): Generator<undefined, RemovedScriptReferences | undefined, void> {
  const scripts = new Map(
    removed
      .filter(({ path }) => path.endsWith('.cs'))
      .map(({ path, guid }) => [guid, { path, users: new Set<string>() }]),
  )
  if (scripts.size === 0) return undefined
  const ownAssets = new Set(removed.map(({ path }) => path))
  const unread: string[] = []
  for (const { path, isSearchable } of assetFiles(root, 'Assets')) {
    yield
    if (ownAssets.has(path)) continue
    if (!isSearchable || !(yield* search(join(root, path), (guid) => scripts.get(guid)?.users.add(path)))) {
      unread.push(path)
    }
  }
  const used = Array.from(scripts.values()).filter(({ users }) => users.size > 0)
  if (used.length === 0 && unread.length === 0) return undefined
  return {
    scripts: used.map(({ path, users }) => ({
      className: path.slice(path.lastIndexOf('/') + 1, -'.cs'.length),
      referencedBy: [...users],
    })),
    unread,
  }
}

type AssetFile = {
  readonly path: string
  /** Nobody follows links: they can lead anywhere, also back. */
  readonly isSearchable: boolean
}

function* assetFiles(root: string, folder: string): Generator<AssetFile, void, void> {
  const entries = unlessGone(() => readdirSync(join(root, folder), { withFileTypes: true })) ?? []
  for (const entry of entries.sort((a, b) => compareIdentifierOrdinal(a.name, b.name))) {
    // Unity takes no notice of them.
    if (entry.name.startsWith('.') || entry.name.endsWith('~')) continue
    const path = `${folder}/${entry.name}`
    const type = typeOfEntry(entry)
    if (type.isDirectory()) yield* assetFiles(root, path)
    else if (type.isSymbolicLink()) yield { path, isSearchable: false }
    else if (/\.(?:unity|prefab|asset)$/i.test(entry.name)) yield { path, isSearchable: true }
  }
}

/** False where the file cannot be searched. */
function* search(path: string, onGuid: (guid: string) => void): Generator<undefined, boolean, void> {
  let file: number
  try {
    file = openSync(path, OPEN_IN_PLACE)
  } catch {
    return false
  }
  try {
    let rest = ''
    for (let isFirst = true; ; isFirst = false) {
      const bytes = Buffer.allocUnsafe(CHUNK_BYTES)
      const length = readSync(file, bytes)
      if (length === 0) return true
      const text = rest + bytes.toString('latin1', 0, length)
      // Terrains and the like hold bytes. Scenes do where the team has chosen that, and name no GUID then.
      if (isFirst && !text.startsWith('%YAML')) return path.toLowerCase().endsWith('.asset')
      for (let at = text.indexOf(GUID_MARK); at !== -1; at = text.indexOf(GUID_MARK, at + 1)) {
        onGuid(text.slice(at + GUID_MARK.length, at + GUID_MARK.length + GUID_LENGTH))
      }
      rest = text.slice(-(GUID_MARK.length + GUID_LENGTH - 1))
      yield
    }
  } catch {
    return false
  } finally {
    closeSync(file)
  }
}
