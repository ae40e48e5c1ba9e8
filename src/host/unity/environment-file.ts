/*
 * Creates or updates the asset with the backend's settings in a Unity project. The asset has to
 * name its script by GUID, so the project's packages and then its assets are searched for the
 * script's meta file first. Only when that is found is the target checked: it must be absent or a
 * regular, writable text asset. Expected obstacles come back as refusals, and unknown errors are
 * thrown on.
 */
import { isUtf8 } from 'node:buffer'
import { readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { guidInMeta } from '#codegen/emit/layout/meta-text.ts'
import {
  ENVIRONMENT_CLASS,
  renderEnvironmentAsset,
  type UnityEnvironment,
  withEnvironment,
} from '#codegen/emit/unity-assets/environment-asset.ts'
import type { UnityRefusal } from '#core/contract/unity-channels.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { Result } from '#core/values/result.ts'
import { fileFailureKindOf, unlessGone } from '#host/files/file-failure-kind.ts'
import { statusOf } from '#host/files/guarded-file.ts'
import { inSlices } from '#host/files/in-slices.ts'
import { replaceFile } from '#host/files/replace-file.ts'
import { isWriteProtected } from './plan-files.ts'
import type { UnityManifest } from './unity-manifest.ts'
import { inspectUnityProject } from './unity-project.ts'

export const ENVIRONMENT_FILE = `Assets/${ENVIRONMENT_CLASS}.asset`

/**
 * The GUID of a script stands in the meta file beside it, so this is the name to look for.
 */
const SCRIPT_META = `${ENVIRONMENT_CLASS}.cs.meta`

export const hasEnvironment = (folder: string): boolean => statusOf(join(folder, ENVIRONMENT_FILE)) !== undefined

/**
 * Where the packages of a project are: in it, where Unity has fetched them, and in folders that its list names. Older
 * ones are imported among its assets, which are many.
 */
const packageFolders = (folder: string, { dependencies }: UnityManifest): readonly string[] => {
  const packages = join(folder, 'Packages')
  // Sources without `file:` are dropped. Relative paths count from the `Packages` folder:
  // `file:../sdk` in `/game` leads to `/game/sdk`, while an absolute path stays as it is.
  const named = Object.values(dependencies).flatMap((source) => /^file:(.+)/.exec(source)?.[1] ?? [])
  return [
    packages,
    join(folder, 'Library/PackageCache'),
    ...named.map((path) => resolve(packages, path)),
    join(folder, 'Assets'),
  ]
}

/** Lets the game in a Unity project sign in to the backend. In a file that is there only the values change. */
export async function writeUnityEnvironmentAsset(
  folder: string,
  environment: UnityEnvironment,
  assertCurrent: () => void = () => {},
): Promise<Result<string, UnityRefusal>> {
  const inspected = await inspectUnityProject(folder)
  if (inspected.kind === 'failure') return inspected
  // The search gives up control once for each folder, so a large project does not block the host
  // in one go.
  const script = await inSlices(findScript(packageFolders(folder, inspected.value.manifest)))
  // A folder or file that could not be read is the better explanation, since the script may be in
  // there. Without one, the project is taken as never opened.
  if (script.guid === undefined) return Result.failure(script.unread ?? { kind: 'neverOpened', path: folder })
  const path = join(folder, ENVIRONMENT_FILE)
  const status = statusOf(path)
  // A folder or a link under this name is not overwritten.
  if (status !== undefined && !status.isFile()) {
    return Result.failure({ kind: 'filesInTheWay', files: [ENVIRONMENT_FILE], generated: [], replacedGuids: [] })
  }
  if (isWriteProtected(path)) return Result.failure({ kind: 'writeProtected', files: [ENVIRONMENT_FILE] })
  try {
    const bytes = status && readFileSync(path)
    // Has to come before decoding, because bytes that are not UTF-8 would be changed by it.
    if (bytes !== undefined && !isYaml(bytes)) return Result.failure({ kind: 'notText', file: ENVIRONMENT_FILE })
    const present = bytes?.toString('utf8')
    const text =
      present === undefined ? renderEnvironmentAsset(environment, script.guid) : withEnvironment(present, environment)
    // With the same values nothing is written, and the file keeps its time of change.
    if (text === present) return Result.success(path)
    // `status.mode` also holds the type of the file, which the mask removes: 0o100755 becomes
    // 0o755. A new file gets 0o644.
    await replaceFile({ path, text, mode: status === undefined ? 0o644 : status.mode & 0o777, assertCurrent })
    return Result.success(path)
  } catch (error) {
    const reason = fileFailureKindOf(error)
    if (reason === 'other') throw error
    return Result.failure({ kind: 'fileNotWritten', file: path, reason })
  }
}

/** Unity writes assets as bytes where the team has chosen that. Written back as text, they would be broken. */
const isYaml = (bytes: Buffer): boolean => isUtf8(bytes) && /^\uFEFF?%YAML/.test(bytes.toString('utf8', 0, 8))

/**
 * At most one of the two is set; neither means that all was readable and the script was not there.
 */
type FoundScript = { readonly guid?: string; readonly unread?: UnityRefusal }

/** The class in the backend's SDK, once the project has it. Else what may not be read, since it can be in there. */
function* findScript(folders: readonly string[]): Generator<undefined, FoundScript, void> {
  // Shared by the whole search. It matters only if no folder yields a GUID.
  let unread: UnityRefusal | undefined

  function* guidIn(folder: string): Generator<undefined, string | undefined, void> {
    // Pauses before each folder is read, so whoever drives the generator can let other work run.
    yield
    const refusal = { kind: 'folderUnreadable', path: folder } as const
    const entries = unlessBarred(() => readdirSync(folder, { withFileTypes: true }), refusal) ?? []
    if (entries.some((entry) => entry.isFile() && entry.name === SCRIPT_META)) {
      const file = join(folder, SCRIPT_META)
      const barred = { kind: 'fileUnreadable', file, reason: 'accessDenied' } as const
      // A meta file that is gone, barred or without a GUID does not end the search; it goes on in
      // the folders below.
      const guid = guidInMeta(unlessBarred(() => readFileSync(file, 'utf8'), barred) ?? '')
      if (guid !== undefined) return guid
    }
    // Links do not count as directories here, so the search cannot run in circles. Sorting makes
    // the same copy win each time if there are several.
    const inner = entries.filter((entry) => entry.isDirectory()).map((entry) => entry.name)
    for (const name of inner.sort(compareIdentifierOrdinal)) {
      const guid = yield* guidIn(join(folder, name))
      if (guid !== undefined) return guid
    }
    return undefined
  }

  function unlessBarred<T>(read: () => T, refusal: UnityRefusal): T | undefined {
    try {
      return unlessGone(read)
    } catch (error) {
      // Files that vanish meanwhile are already handled by `unlessGone`. Only denied access is
      // noted; other errors end the search.
      if (fileFailureKindOf(error) !== 'accessDenied') throw error
      // The first refusal is kept, and later ones do not replace it.
      unread ??= refusal
      return undefined
    }
  }

  // The order of the folders decides: a script among the packages wins over one in `Assets`, which
  // is then not searched.
  for (const folder of folders) {
    const guid = yield* guidIn(folder)
    if (guid !== undefined) return { guid }
  }
  return unread === undefined ? {} : { unread }
}
