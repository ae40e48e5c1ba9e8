import { join } from 'node:path'
import { GeneratedFileLayout, UNITY_GENERATED_DIRECTORY } from '#codegen/emit/layout/file-layout.ts'
import { isGeneratedText } from '#codegen/emit/layout/generated-text.ts'
import { folderMetaText, guidsInMeta, META_ENDING, metaText, withGuid } from '#codegen/emit/layout/meta-text.ts'
import { folderGuid, generatedFolderOf, isGeneratedGuid } from '#codegen/emit/layout/unity-guids.ts'
import type { GeneratedFileEntry, UnityRefusal } from '#core/contract/unity-channels.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { fileNameKey } from '#core/values/names/file-name.ts'
import { Result } from '#core/values/result.ts'
import { statusOf } from '#host/files/guarded-file.ts'
import { isIgnoredName } from '#host/files/ignored-names.ts'
import {
  type GeneratedFolder,
  hashOfFile,
  isBlankFile,
  readGenerated,
  readGeneratedFolder,
  readMeta,
} from './generated-folder.ts'
import { findMovedFiles } from './moved-files.ts'
import { withPresentGuids } from './present-guids.ts'
import { type RemovedFile, type RenewedMeta, sceneUses } from './script-references.ts'

/** A file or what stands beside it, as it will be. */
export type PlannedFile = {
  readonly path: string
  readonly guid: string
  /** Who wrote a text that is new here. */
  readonly foreignPackage?: string
  /** Other places where it lies now. */
  readonly earlier: readonly string[]
  /** Absent where the present one stays, with all that people have set in it. */
  readonly meta?: string
  /** Absent where the file holds it already. */
  readonly text?: PlannedText
}

/** `keptIn` is a file that goes and holds the same text. */
type PlannedText = { readonly hash: string; readonly keptIn?: string }

export type GeneratedFilesPlan = {
  readonly root: string
  /** Nothing was ever generated there. */
  readonly isFirst: boolean
  /** With the GUIDs that scenes know. */
  readonly files: readonly GeneratedFileEntry[]
  /** Earlier places of files that are written elsewhere. Two files with one GUID, and Unity gives one of them another. */
  readonly left: readonly string[]
  /** Each before those inside it. */
  readonly newFolders: readonly { readonly path: string; readonly meta?: string }[]
  readonly changed: readonly PlannedFile[]
  /** Generated earlier and not any more. */
  readonly removed: readonly RemovedFile[]
  /** Scripts that go as well, while another one gets their name. */
  readonly replaced: readonly RemovedFile[]
  /** Files that are there, and get their own ".meta" file again. */
  readonly renewed: readonly RenewedMeta[]
  /** What stands beside generated files that are gone already. */
  readonly looseMetas: readonly string[]
  /** Those that the removed files leave empty, each behind those inside it. */
  readonly emptied: readonly string[]
}

/**
 * What writing generated files into a folder would do. Changes nothing; refuses as soon as a file of other people would
 * have to go. `root` has no link in it.
 */
export function* planManagedFiles(
  root: string,
  generated: readonly GeneratedFileEntry[],
): Generator<undefined, Result<GeneratedFilesPlan, UnityRefusal>, void> {
  const unusable = generated.find(({ fileName }) => !GeneratedFileLayout.holds(fileName))
  if (unusable) return Result.failure({ kind: 'nameUnusable', file: unusable.fileName })
  requireDistinct(generated)
  const folder = yield* readGeneratedFolder(root)
  const files = withPresentGuids(folder, generated)
  const placed = placeFiles(folder, files)
  const left = new Set(placed.flatMap((one) => earlierPlaces(folder, one)))
  const inTheWay = new Set([...left].filter((path) => (folder.entries.get(path) ?? 'file') !== 'file'))
  const changed: PlannedFile[] = []
  const renewed: RenewedMeta[] = []
  const unclear: RenewedMeta[] = []
  for (const one of placed) {
    yield
    const obstacle = obstacleAt(folder, one, left)
    if (obstacle === undefined) {
      const changes = changesOf(folder, one, left)
      changed.push(...changes)
      if (changes.length > 0 && !left.has(one.path)) renewed.push(...renewedMetaOf(folder, one.path, one.file.guid))
    } else if (wasGenerated(folder, obstacle)) unclear.push(...renewedMetaOf(folder, obstacle, one.file.guid))
    else inTheWay.add(obstacle)
  }
  if (inTheWay.size > 0 || unclear.length > 0) {
    const { replacedGuids } = yield* sceneUses(root, { removed: [], renewed: unclear })
    return Result.failure({
      kind: 'filesInTheWay',
      files: [...inTheWay].sort(compareIdentifierOrdinal),
      generated: unclear.map(({ path }) => path),
      replacedGuids,
    })
  }
  const moved = yield* findMovedFiles(
    root,
    files.filter(({ guid }) => !folder.pathsOfGuid.has(guid)),
  )
  if (moved.length > 0) return Result.failure({ kind: 'movedOut', folder: UNITY_GENERATED_DIRECTORY, files: moved })
  const targets = new Set(placed.map(({ path }) => path))
  const needed = foldersAbove(targets)
  const outdated = Array.from(folder.guids, ([path, guid]) => ({ path, guid })).filter(
    ({ path, guid }) => isGeneratedGuid(guid) && !targets.has(path) && !left.has(path) && !needed.has(path),
  )
  const removed = outdated.filter(({ path }) => folder.entries.get(path) === 'file')
  const looseMetas = outdated.filter(({ path }) => !folder.entries.has(path)).map(({ path }) => path)
  const plan: GeneratedFilesPlan = {
    root,
    isFirst: folder.pathsOfGuid.size === 0,
    files,
    left: [...left],
    newFolders: newFolders(folder, needed),
    changed,
    removed,
    replaced: replacedScripts(folder, placed),
    renewed,
    looseMetas,
    emptied: emptiedFolders(folder, needed, new Set([...left, ...looseMetas, ...removed.map(({ path }) => path)])),
  }
  const writeProtected = protectedFiles(folder, plan)
  return writeProtected.length > 0
    ? Result.failure({ kind: 'writeProtected', files: writeProtected })
    : Result.success(plan)
}

function replacedScripts({ guids, entries }: GeneratedFolder, placed: readonly Placed[]): readonly RemovedFile[] {
  const present = new Set(placed.map(({ file }) => file.guid))
  return placed.flatMap(({ path }) => {
    const guid = guids.get(path)
    const isGone = guid !== undefined && isGeneratedGuid(guid) && !present.has(guid)
    return isGone && path.endsWith('.cs') && entries.has(path) ? [{ path, guid }] : []
  })
}

/** Nothing where the file has a generated GUID, also another one: then nobody has lost or made anything. */
function renewedMetaOf(folder: GeneratedFolder, path: string, to: string): readonly RenewedMeta[] {
  const { root, entries, guids } = folder
  if (!entries.has(path)) return []
  const from = guidsInMeta(readMeta(root, path) ?? '').filter((guid) => !isGeneratedGuid(guid))
  return guids.has(path) && from.length === 0 ? [] : [{ path, from, to }]
}

const wasGenerated = ({ root, entries }: GeneratedFolder, path: string): boolean =>
  entries.get(path) === 'file' && !path.endsWith(META_ENDING) && isGeneratedText(path, readGenerated(root, path) ?? '')

/** The files come from a window. */
function requireDistinct(files: readonly GeneratedFileEntry[]): void {
  const names = new Set(files.map(({ fileName }) => fileNameKey(fileName)))
  const guids = new Set(files.map(({ guid }) => guid))
  if (names.size !== files.length || guids.size !== files.length || !files.every(({ guid }) => isGeneratedGuid(guid))) {
    throw new Error('Each generated file has a name and a GUID of its own')
  }
}

type Placed = { readonly path: string; readonly file: GeneratedFileEntry }

/** Teams move scripts to other folders. The game looks for assets where the layout has them. */
function placeFiles(folder: GeneratedFolder, files: readonly GeneratedFileEntry[]): readonly Placed[] {
  const taken = new Set(files.map(({ fileName }) => fileNameKey(fileName)))
  const spell = folderSpelling(folder)
  const generated = foldersAbove(files.map(({ fileName }) => fileName))
  /** Made for a package that is called otherwise now. People who move scripts have another folder for them. */
  const isOutdated = (path: string) => folder.guids.get(path) === generatedFolderGuid(path) && !generated.has(path)
  const addressed = addressedFolders(folder, files)
  /** Where people have the file, or others of its kind. */
  function ownFolderOf({ fileName, guid }: GeneratedFileEntry): string | undefined {
    const [first] = folder.pathsOfGuid.get(guid) ?? []
    const present = first === undefined ? undefined : folderOf(first)
    if (fileName.endsWith('.cs')) return present === undefined || isOutdated(present) ? undefined : present
    if (!isInResources(fileName)) return undefined
    return present === undefined ? addressed.get(folderOf(fileName)) : isInResources(present) ? undefined : present
  }
  return files.map((file) => {
    const path = spell(folderOf(file.fileName)) + nameIn(file.fileName)
    const own = ownFolderOf(file)
    if (own === undefined || folder.pathsOfGuid.get(file.guid)?.includes(path)) return { path, file }
    const moved = own + nameIn(file.fileName)
    const spelled = folder.spelledAs(moved)
    const isFree = spelled === undefined || isGeneratedGuid(folder.guids.get(spelled) ?? '')
    if (taken.has(fileNameKey(moved)) || !isFree || folder.entries.get(own) !== 'folder') return { path, file }
    taken.add(fileNameKey(moved))
    return { path: moved, file }
  })
}

const isInResources = (path: string): boolean => /(?:^|\/)resources(?:\/|$)/i.test(path)

/**
 * Where the assets of a class lie that is loaded as Addressables, by the folder that the layout has for them. Unity takes
 * none of these from "Resources", and moves them out.
 */
function addressedFolders(
  { pathsOfGuid }: GeneratedFolder,
  files: readonly GeneratedFileEntry[],
): ReadonlyMap<string, string> {
  const allFolders = new Set(
    [...pathsOfGuid.values()].flat().flatMap((path) => (path.endsWith('.asset') ? [folderOf(path)] : [])),
  )
  const assets = files.filter(({ fileName }) => fileName.endsWith('.asset') && isInResources(fileName))
  const found = new Map<string, string>()
  for (const [folder, ofClass] of Map.groupBy(assets, ({ fileName }) => folderOf(fileName))) {
    const known = ofClass.flatMap(({ guid }) => pathsOfGuid.get(guid) ?? []).map(folderOf)
    // All rows can be new ones. Then the folder's name tells whose former assets lie there.
    const isOfClass = (one: string) =>
      nameIn(one) === nameIn(folder) && generatedFolderOf(one) === generatedFolderOf(folder)
    const present = known.length > 0 ? known : [...allFolders].filter(isOfClass)
    const [first] = present
    if (first !== undefined && !present.some(isInResources)) found.set(folder, first)
  }
  return found
}

/** A folder keeps its present spelling, which is the same one on most systems. */
function folderSpelling({ entries, spelledAs }: GeneratedFolder): (path: string) => string {
  const spellings = new Map<string, string>()
  return function spell(path: string): string {
    const known = spellings.get(path)
    if (known !== undefined) return known
    const parent = folderOf(path)
    const full = parent === '' ? path : spell(parent) + nameIn(path)
    const spelled = entries.has(full) ? full : (spelledAs(full) ?? full)
    spellings.set(path, spelled)
    return spelled
  }
}

export const folderOf = (path: string): string => path.slice(0, Math.max(0, path.lastIndexOf('/')))

/** With the "/" before it. */
const nameIn = (path: string): string => path.slice(path.lastIndexOf('/'))

/** Where the file lies now, unless it is there already. */
function earlierPlaces({ pathsOfGuid, guids, spelledAs }: GeneratedFolder, { path, file }: Placed): readonly string[] {
  const earlier = (pathsOfGuid.get(file.guid) ?? []).filter((one) => one !== path)
  const spelled = spelledAs(path) ?? path
  // The same file where letter case counts for nothing.
  const isRespelled = spelled !== path && isGeneratedGuid(guids.get(spelled) ?? '') && !earlier.includes(spelled)
  return isRespelled ? [...earlier, spelled] : earlier
}

/** What is not generated and stands where the file belongs. */
function obstacleAt(
  { root, entries, guids, spelledAs }: GeneratedFolder,
  { path, file }: Placed,
  left: ReadonlySet<string>,
): string | undefined {
  for (let folder = folderOf(path); folder !== ''; folder = folderOf(folder)) {
    if ((entries.get(folder) ?? 'folder') !== 'folder') return folder
  }
  for (const one of [path, path + META_ENDING]) {
    const spelled = spelledAs(one) ?? one
    if ((entries.get(spelled) ?? 'file') !== 'file') return spelled
    if (spelled !== one && !left.has(withoutMeta(spelled))) return spelled
  }
  if (isGeneratedGuid(guids.get(path) ?? '') || (!guids.has(path) && isBlankFile(root, path))) return undefined
  if (entries.has(path)) return hashOfFile(join(root, path)) === file.hash ? undefined : path
  const meta = path + META_ENDING
  return entries.has(meta) && !isBlankFile(root, meta) ? meta : undefined
}

function changesOf(folder: GeneratedFolder, placed: Placed, left: ReadonlySet<string>): readonly PlannedFile[] {
  const { root, entries, guids, conflicted } = folder
  const { path, file } = placed
  const stays = !left.has(path)
  const hasMeta = stays && guids.get(path) === file.guid && !conflicted.has(path)
  const meta = hasMeta ? undefined : metaOf(folder, placed)
  const hasText = (one: string) => entries.has(one) && hashOfFile(join(root, one)) === file.hash
  const earlier = earlierPlaces(folder, placed)
  const planned = { path, guid: file.guid, earlier, ...(meta !== undefined && { meta }) }
  if (stays && hasText(path)) return meta === undefined ? [] : [planned]
  const keptIn = earlier.find(hasText)
  if (keptIn !== undefined) return [{ ...planned, text: { hash: file.hash, keptIn } }]
  const { hash, foreignPackage } = file
  return [{ ...planned, text: { hash }, ...(foreignPackage !== undefined && { foreignPackage }) }]
}

/** Keeps what people have set beside the file, wherever it lay. */
function metaOf(folder: GeneratedFolder, placed: Placed): string {
  const { path, file } = placed
  const presentGuid = folder.guids.get(path)
  const isOwn = presentGuid !== undefined && !isGeneratedGuid(presentGuid)
  const earlier = folder.pathsOfGuid.get(file.guid)?.[0]
  const staged = earlier === undefined ? folder.stagedMetas.get(file.guid) : undefined
  if (staged !== undefined) return staged
  const source = earlier ?? (isOwn ? path : undefined)
  const present = source && !folder.conflicted.has(source) && readMeta(folder.root, source)
  return present ? withGuid(present, file.guid) : metaText(path, file.guid)
}

function foldersAbove(paths: Iterable<string>): ReadonlySet<string> {
  const folders = new Set<string>()
  for (const path of paths) {
    for (let folder = folderOf(path); folder !== '' && !folders.has(folder); folder = folderOf(folder))
      folders.add(folder)
  }
  return folders
}

const generatedFolderGuid = (path: string): string => folderGuid(path.slice(UNITY_GENERATED_DIRECTORY.length + 1))

function newFolders(
  { entries, guids, pathsOfGuid }: GeneratedFolder,
  needed: ReadonlySet<string>,
): GeneratedFilesPlan['newFolders'] {
  return [...needed].sort(compareIdentifierOrdinal).flatMap((path) => {
    const isThere = entries.has(path)
    if (!path.startsWith(UNITY_GENERATED_DIRECTORY) || guids.has(path)) return isThere ? [] : [{ path }]
    const guid = generatedFolderGuid(path)
    // A folder that people have moved has taken its GUID along. Unity makes a new one.
    return pathsOfGuid.has(guid) ? (isThere ? [] : [{ path }]) : [{ path, meta: folderMetaText(guid) }]
  })
}

function emptiedFolders(
  { entries, guids }: GeneratedFolder,
  needed: ReadonlySet<string>,
  gone: ReadonlySet<string>,
): readonly string[] {
  const emptied = new Set<string>()
  const inUse = new Set(needed)
  const losing = new Set(Array.from(gone, folderOf))
  // What stands in a folder comes before the folder itself.
  for (const [path, kind] of [...entries].reverse()) {
    const described = withoutMeta(path)
    if (gone.has(described) || (described !== path && entries.has(described))) continue
    const guid = guids.get(path)
    const isOurs = guid === undefined ? losing.has(path) : isGeneratedGuid(guid)
    if (kind === 'folder' && isOurs && !inUse.has(path) && path.startsWith(UNITY_GENERATED_DIRECTORY)) {
      emptied.add(path)
      losing.add(folderOf(path))
    } else if (!isIgnoredName(nameIn(path).slice(1))) {
      inUse.add(folderOf(path))
    }
  }
  return [...emptied]
}

const withoutMeta = (path: string): string => (path.endsWith(META_ENDING) ? path.slice(0, -META_ENDING.length) : path)

/** A rename replaces them without a word, and version control that locks files throws the new text away. */
function protectedFiles({ root, entries }: GeneratedFolder, plan: GeneratedFilesPlan): readonly string[] {
  const touched = [
    ...[...plan.left, ...plan.looseMetas, ...plan.removed.map(({ path }) => path)].flatMap((path) => [
      path,
      path + META_ENDING,
    ]),
    ...plan.changed.flatMap(({ path, meta, text }) => [
      ...(text === undefined ? [] : [path]),
      ...(meta === undefined ? [] : [path + META_ENDING]),
    ]),
  ]
  return touched.filter((path) => entries.has(path) && isWriteProtected(join(root, path)))
}

/** As version control leaves files that nobody has checked out. */
export function isWriteProtected(path: string): boolean {
  const status = statusOf(path)
  return status !== undefined && (status.mode & 0o222) === 0
}
