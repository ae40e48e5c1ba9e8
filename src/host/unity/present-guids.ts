import { UNITY_GENERATED_DIRECTORY } from '#codegen/emit/layout/file-layout.ts'
import { copyGuid, generatedFolderOf } from '#codegen/emit/layout/unity-guids.ts'
import type { GeneratedFileEntry } from '#core/contract/unity-channels.ts'
import type { GeneratedFolder } from './generated-folder.ts'

/** Assets name the GUID of their class, so that it follows from the project alone. */
const isNamedInAssets = (path: string): boolean => path.endsWith('Entry.cs')

const packageFolderOf = (path: string): string => `${UNITY_GENERATED_DIRECTORY}/${generatedFolderOf(path)}`

/**
 * A package and its copies share the ids from which GUIDs follow, and the first of them has the plain ones. Which one is
 * first changes with each copy that comes or goes, so that what lies in the folder keeps the GUIDs that scenes know.
 */
export function withPresentGuids(
  { pathsOfGuid, entries }: GeneratedFolder,
  files: readonly GeneratedFileEntry[],
): readonly GeneratedFileEntry[] {
  if (pathsOfGuid.size === 0) return files
  const byGuid = new Map(files.map((file) => [file.guid, file]))
  const packages = [...new Map(files.map(({ fileName }) => [generatedFolderOf(fileName), fileName])).values()]
  const kept = new Map<GeneratedFileEntry, string>()
  for (const file of files) {
    const places = pathsOfGuid.get(file.guid) ?? []
    if (places.includes(file.fileName) || isNamedInAssets(file.fileName)) continue
    const own = copyGuid(file.guid, file.fileName)
    if (byGuid.has(own)) continue
    const hasOwn = pathsOfGuid.has(own)
    // People move scripts out of the folders of packages. A package that was there before has a right to its own.
    const isNew = file.fileName.endsWith('.cs') && !entries.has(packageFolderOf(file.fileName))
    const isSought = places.length > 0 && (hasOwn || isNew)
    // Whose it was: the same file of another package, which would get a new one.
    const former = [...places, ...(isSought ? packages : [])]
      .map((path) => byGuid.get(copyGuid(file.guid, path)))
      .find((one) => one !== undefined && !pathsOfGuid.has(one.guid))
    if (former !== undefined) kept.set(former, file.guid).set(file, own)
    else if (hasOwn) kept.set(file, own)
  }
  return kept.size === 0 ? files : files.map((file) => ({ ...file, guid: kept.get(file) ?? file.guid }))
}
