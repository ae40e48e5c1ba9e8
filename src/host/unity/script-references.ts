import { closeSync, openSync, readSync } from 'node:fs'
import { join } from 'node:path'
import type { RemovedScriptReferences, ReplacedGuid } from '#core/contract/unity-channels.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { OPEN_IN_PLACE } from '#host/files/regular-file.ts'
import { filesBelow } from './asset-folders.ts'

const GUID_MARK = 'guid: '
const GUID_LENGTH = 32
const CHUNK_BYTES = 1024 * 1024

export type RemovedFile = { readonly path: string; readonly guid: string }

/** A generated file beside which nothing stands, or what Unity has made anew. */
export type RenewedMeta = {
  readonly path: string
  /** By which scenes may know it meanwhile; several in a merge conflict. */
  readonly from: readonly string[]
  readonly to: string
}

export type SceneUses = {
  /** Absent where no scene uses a script that goes, and all could be searched. */
  readonly references?: RemovedScriptReferences
  readonly replacedGuids: readonly ReplacedGuid[]
}

/**
 * Which scenes, prefabs and assets use what goes: scripts, and GUIDs that Unity has made for files of the generator.
 * Looks through all assets of the project, which takes a while: only where something goes.
 */
export function* sceneUses(
  root: string,
  { removed, renewed }: { readonly removed: readonly RemovedFile[]; readonly renewed: readonly RenewedMeta[] },
): Generator<undefined, SceneUses, void> {
  const scripts = removed.filter(({ path }) => path.endsWith('.cs'))
  const replaced = renewed.flatMap(({ path, from, to }) => from.map((guid) => ({ path, guid, to })))
  const ownAssets = new Set(removed.map(({ path }) => path))
  const { users, unread } = yield* usersOfScripts(root, [...scripts, ...replaced], ownAssets)
  const used = scripts.flatMap(({ path, guid }) => {
    const referencedBy = users.get(guid)
    return referencedBy === undefined ? [] : [{ className: classNameOf(path), referencedBy: [...referencedBy] }]
  })
  const replacedGuids = replaced.flatMap(({ path, guid, to }) => {
    const referencedBy = users.get(guid)
    return referencedBy === undefined ? [] : [{ file: path, from: guid, to, referencedBy: [...referencedBy] }]
  })
  if (used.length === 0 && unread.length === 0) return { replacedGuids }
  return { references: { scripts: used, unread }, replacedGuids }
}

export const classNameOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1, -'.cs'.length)

type ScriptUsers = {
  /** By the GUID of the script. */
  readonly users: ReadonlyMap<string, ReadonlySet<string>>
  /** Files that cannot be searched. */
  readonly unread: readonly string[]
}

/** Which scenes, prefabs and assets name a script. Looks through all that the project has, for whatever scripts. */
export function* usersOfScripts(
  root: string,
  scripts: readonly { readonly guid: string }[],
  ignored: ReadonlySet<string> = new Set(),
): Generator<undefined, ScriptUsers, void> {
  const users = new Map<string, Set<string>>()
  const unread: string[] = []
  if (scripts.length === 0) return { users, unread }
  const guids = new Set(scripts.map(({ guid }) => guid))
  for (const { path, name, isLink } of filesBelow(root, 'Assets')) {
    yield
    if (ignored.has(path) || !(isLink || /\.(?:unity|prefab|asset)$/i.test(name))) continue
    const note = (guid: string) => guids.has(guid) && entryOf(users, guid, () => new Set()).add(path)
    if (isLink || !(yield* search(join(root, path), note))) unread.push(path)
  }
  return { users, unread }
}

/** False where the file cannot be searched. */
function* search(path: string, onGuid: (guid: string) => unknown): Generator<undefined, boolean, void> {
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
