import { UNITY_GENERATED_DIRECTORY } from '#codegen/emit/layout/file-layout.ts'
import { guidInMeta, META_ENDING } from '#codegen/emit/layout/meta-text.ts'
import type { GeneratedFileEntry } from '#core/contract/unity-channels.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { fileNameKey } from '#core/values/names/file-name.ts'
import { filesBelow } from './asset-folders.ts'
import { readMeta } from './generated-folder.ts'

/** Where Unity looks for scripts and assets. */
const FOLDERS = ['Assets', 'Packages']

/**
 * Files that people have moved out of the folder of generated ones, which the run would write there again: Unity keeps
 * the GUID of one of the two, and scenes lose the other. Looks at names first, since a game has many files.
 */
export function* findMovedFiles(
  root: string,
  added: readonly GeneratedFileEntry[],
): Generator<undefined, readonly string[], void> {
  const guidsOfName = new Map<string, Set<string>>()
  for (const { fileName, guid } of added) {
    const name = fileName.slice(fileName.lastIndexOf('/') + 1)
    entryOf(guidsOfName, fileNameKey(name + META_ENDING), () => new Set()).add(guid)
  }
  const moved: string[] = []
  if (added.length === 0) return moved
  for (const folder of FOLDERS) {
    for (const { path, name, isLink } of filesBelow(root, folder)) {
      yield
      const guids = guidsOfName.get(fileNameKey(name))
      if (guids === undefined || isLink || path.startsWith(`${UNITY_GENERATED_DIRECTORY}/`)) continue
      const described = path.slice(0, -META_ENDING.length)
      if (guids.has(guidInMeta(readMeta(root, described) ?? '') ?? '')) moved.push(described)
    }
  }
  return moved
}
