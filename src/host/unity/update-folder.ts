/** The way of generated files into a folder, from a window as well as from a command. */
import { existsSync, mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type {
  ForeignCode,
  GeneratedFileEntry,
  GeneratedFilesReply,
  UnityRefusal,
} from '#core/contract/unity-channels.ts'
import { Result } from '#core/values/result.ts'
import { fileFailureKindOf } from '#host/files/file-failure-kind.ts'
import { FolderLock } from '#host/files/folder-lock.ts'
import { statusOf } from '#host/files/guarded-file.ts'
import { inSlices } from '#host/files/in-slices.ts'
import { futureRealPath } from '#host/files/inside-packages.ts'
import { projectAround } from '#host/project-store/project-around.ts'
import { lostSceneValues, type OutdatedScript, outdatedScripts } from './lost-scene-values.ts'
import { missingTexts, type OfferedTexts, writeManagedFiles } from './managed-files.ts'
import { type GeneratedFilesPlan, planManagedFiles } from './plan-files.ts'
import { type RemovedFile, type RenewedMeta, type SceneUses, sceneUses } from './script-references.ts'
import { unityProjectAround, unityVersionRefusal } from './unity-project.ts'

type FolderUpdate = {
  /** Of the Unity project, or any other one. It is made when it is not there. */
  readonly folder: string
  readonly files: readonly GeneratedFileEntry[]
  readonly textOf: OfferedTexts
  readonly questions?: UpdateQuestions
  /** Throws when nothing must be written any more. */
  assertCurrent?(): void
}

export type UpdateQuestions = {
  /** Something else changes, too. */
  readonly isNeeded: boolean
  /** False when the user turns back. */
  agreesTo(consequences: UpdateConsequences): Promise<boolean>
}

export type UpdateConsequences = SceneUses & {
  readonly isFirst: boolean
  readonly removedFiles: readonly string[]
  readonly foreignCode: readonly ForeignCode[]
}

/**
 * Writes what differs, and deletes what was generated earlier and is not any more. Nobody is asked while the folder is
 * locked: what has changed there meanwhile is looked at again.
 */
export async function updateGeneratedFolder(update: FolderUpdate): Promise<GeneratedFilesReply> {
  const folder = await futureRealPath(update.folder)
  const refusal = (await misplacedFolder(folder)) ?? (await unityVersionRefusal(folder))
  if (refusal) return { kind: 'refused', refusal }
  const { questions } = update
  let agreed: ReadonlySet<string> | undefined
  let uses: SceneUses = { replacedGuids: [] }
  const isAgreed = (plan: GeneratedFilesPlan): boolean =>
    questions === undefined ||
    (agreed === undefined
      ? pathsToAgree(plan).length === 0 && !plan.isFirst && !questions.isNeeded
      : pathsToAgree(plan).every((path) => agreed?.has(path)))
  for (;;) {
    const step = await updateLocked(folder, update, isAgreed)
    if (step.kind === 'written') {
      // Whoever was not asked learns it now: scenes still name the scripts that are gone.
      if (questions === undefined) uses = await inSlices(sceneUses(folder, step))
      const values = await inSlices(lostSceneValues(folder, step.scripts, update.files))
      const { references, replacedGuids } = uses
      const { length: count } = step.renewed
      return {
        ...step.reply,
        ...(references && { removedScriptReferences: references }),
        ...(values.length > 0 && { lostSceneValues: values }),
        ...(count > 0 && { renewedMetas: { count, replacedGuids } }),
        ...(questions === undefined && step.foreignCode.length > 0 && { foreignCode: step.foreignCode }),
      }
    }
    if (step.kind !== 'toAgree') return step
    const { plan } = step
    const removed = goneFiles(plan)
    uses = await inSlices(sceneUses(folder, { removed, renewed: plan.renewed }))
    const removedFiles = removed.map(({ path }) => path)
    const foreignCode = foreignCodeOf(plan.changed)
    // Nobody loses a GUID that no scene uses.
    const isAsked =
      [removed, uses.replacedGuids, foreignCode].some(({ length }) => length > 0) || plan.isFirst || questions?.isNeeded
    const consequences = { ...uses, isFirst: plan.isFirst, removedFiles, foreignCode }
    if (isAsked && !(await questions?.agreesTo(consequences))) return { kind: 'cancelled' }
    agreed = new Set(pathsToAgree(plan))
  }
}

const goneFiles = ({ removed, replaced }: GeneratedFilesPlan): readonly RemovedFile[] => [...removed, ...replaced]

/** What scenes may name and do not find any more, and what strangers bring. */
const pathsToAgree = (plan: GeneratedFilesPlan): readonly string[] =>
  [
    ...goneFiles(plan),
    ...plan.renewed.filter(({ from }) => from.length > 0),
    ...plan.changed.filter(({ foreignPackage }) => foreignPackage !== undefined),
  ].map(({ path }) => path)

function foreignCodeOf(changed: GeneratedFilesPlan['changed']): readonly ForeignCode[] {
  const files = changed.flatMap(({ path, foreignPackage }) =>
    foreignPackage === undefined ? [] : [{ path, packageName: foreignPackage }],
  )
  return Array.from(
    Map.groupBy(files, ({ packageName }) => packageName),
    ([packageName, ofPackage]) => ({ packageName, files: ofPackage.map(({ path }) => path) }),
  )
}

/** Why no generated file may be written into a folder, whatever lies in it. */
export async function misplacedFolder(path: string): Promise<UnityRefusal | undefined> {
  const project = await projectAround(path)
  if (project !== undefined) return { kind: 'insidePackages', path, projectFolder: project }
  const unityProject = unityProjectAround(path)
  return unityProject === undefined ? undefined : { kind: 'insideUnityProject', path, projectFolder: unityProject }
}

type WrittenReply = Extract<GeneratedFilesReply, { readonly kind: 'success' | 'partialSuccess' }>

type Step =
  | Exclude<GeneratedFilesReply, WrittenReply>
  | { readonly kind: 'toAgree'; readonly plan: GeneratedFilesPlan }
  | {
      readonly kind: 'written'
      readonly reply: WrittenReply
      readonly removed: readonly RemovedFile[]
      readonly renewed: readonly RenewedMeta[]
      readonly foreignCode: readonly ForeignCode[]
      readonly scripts: readonly OutdatedScript[]
    }

async function updateLocked(
  folder: string,
  { files, textOf, assertCurrent }: FolderUpdate,
  isAgreed: (plan: GeneratedFilesPlan) => boolean,
): Promise<Step> {
  assertCurrent?.()
  const file = fileInPlaceOf(folder)
  if (file !== undefined) return { kind: 'refused', refusal: { kind: 'folderIsFile', path: file } }
  try {
    mkdirSync(folder, { recursive: true })
  } catch (error) {
    return { kind: 'refused', refusal: { kind: 'fileNotWritten', file: folder, reason: fileFailureKindOf(error) } }
  }
  const lock = await lockFolder(folder)
  if (lock.kind === 'failure') {
    // What a lock says of a folder that cannot be written to is meant for projects.
    if (lock.error.kind === 'failed') {
      const { path: file, cause } = lock.error
      return { kind: 'refused', refusal: { kind: 'fileNotWritten', file, reason: fileFailureKindOf(cause) } }
    }
    const { message, messageKey, params } = lock.error
    return { kind: 'refused', refusal: { kind: 'folderBusy', message, localization: { messageKey, params } } }
  }
  const { value } = await lock.value.hold(async (): Promise<Step> => {
    const planned = await planUnlessHeld(folder, files)
    if (planned.kind === 'failure') return { kind: 'refused', refusal: planned.error }
    const plan = planned.value
    const hashes = missingTexts(plan, textOf)
    if (hashes.length > 0) return { kind: 'textsNeeded', hashes }
    if (!isAgreed(plan)) return { kind: 'toAgree', plan }
    const scripts = await inSlices(outdatedScripts(plan, textOf))
    const written = await writeManagedFiles(plan, textOf, assertCurrent)
    if (written.kind === 'failure') return { kind: 'refused', refusal: written.error }
    const done = {
      targetDir: folder,
      isFirst: plan.isFirst,
      fileCount: plan.files.length,
      changedFiles: plan.changed.map(({ path }) => path),
      removedFiles: plan.removed.map(({ path }) => path),
      packagesToAdd: [],
    }
    if (written.value.length === 0) {
      const reply: WrittenReply = { kind: 'success', ...done }
      const foreignCode = foreignCodeOf(plan.changed)
      return { kind: 'written', reply, removed: goneFiles(plan), renewed: plan.renewed, foreignCode, scripts }
    }
    const failed = new Set(written.value.map(({ fileName }) => fileName))
    // They go only when all others are in place.
    const removed = plan.removed.filter(({ path }) => !existsSync(join(folder, path)))
    const reply: WrittenReply = {
      kind: 'partialSuccess',
      ...done,
      changedFiles: done.changedFiles.filter((path) => !failed.has(path)),
      removedFiles: removed.map(({ path }) => path),
      failedFiles: written.value.map(({ fileName, cause }) => ({ fileName, reason: fileFailureKindOf(cause) })),
    }
    const renewed = plan.renewed.filter(({ path }) => !failed.has(path))
    const foreignCode = foreignCodeOf(plan.changed.filter(({ path }) => !failed.has(path)))
    return { kind: 'written', reply, removed: [...removed, ...plan.replaced], renewed, foreignCode, scripts }
  })
  return value
}

/** Virus scanners and programs that keep folders in step hold files for a while, also against readers. */
async function planUnlessHeld(
  folder: string,
  files: readonly GeneratedFileEntry[],
): Promise<Result<GeneratedFilesPlan, UnityRefusal>> {
  try {
    return await inSlices(planManagedFiles(folder, files))
  } catch (error) {
    const reason = fileFailureKindOf(error)
    const file = error instanceof Error && 'path' in error ? error.path : undefined
    if (reason === 'other' || typeof file !== 'string') throw error
    return Result.failure({ kind: 'fileUnreadable', file, reason })
  }
}

/** The folder may have to be made, and the one in which it lies. */
function fileInPlaceOf(folder: string): string | undefined {
  let path = folder
  while (!existsSync(path) && dirname(path) !== path) path = dirname(path)
  return statusOf(path)?.isFile() ? path : undefined
}

/** Git passes over the folder in which Unity keeps what it can make again. */
function lockFolder(folder: string): ReturnType<typeof FolderLock.acquire> {
  const library = join(folder, 'Library')
  return FolderLock.acquire(existsSync(library) ? library : folder, 'codeGeneration')
}
