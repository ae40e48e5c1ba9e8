import { readFile, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { UnityProjectDescription, UnityRefusal } from '#core/contract/unity-channels.ts'
import { Result } from '#core/values/result.ts'
import { DirectoryCapabilityError } from '#host/files/directory-capability-error.ts'
import { fileFailureKindOf } from '#host/files/file-failure-kind.ts'
import { statusOf } from '#host/files/guarded-file.ts'
import { parseUnityManifest, UNITY_MANIFEST_FILE, type UnityManifest } from './unity-manifest.ts'

const VERSION_FILE = 'ProjectSettings/ProjectVersion.txt'

/** The first version with the C# in which the generated code is written. */
const LOWEST_VERSION = '2021.2'

type InspectedUnityProject = {
  readonly project: UnityProjectDescription
  readonly manifest: UnityManifest
}

/** What the folder says about itself, or why it is no Unity project that could take generated code. */
export async function inspectUnityProject(folder: string): Promise<Result<InspectedUnityProject, UnityRefusal>> {
  const names = [VERSION_FILE, UNITY_MANIFEST_FILE]
  const [version, manifest] = await Promise.allSettled(names.map((name) => readText(join(folder, name))))
  if (version?.status !== 'fulfilled' || manifest?.status !== 'fulfilled') {
    return Result.failure(unreadProject(folder, names, [version, manifest]))
  }
  const usable = usableVersionIn(folder, version.value)
  if (usable.kind === 'failure') return usable
  const parsed = parseUnityManifest(manifest.value)
  if (parsed.kind === 'failure') {
    return Result.failure({ kind: 'manifestInvalid', file: join(folder, UNITY_MANIFEST_FILE), problem: parsed.error })
  }
  return Result.success({ project: { ...describeFolder(folder), unityVersion: usable.value }, manifest: parsed.value })
}

/** Whoever reads a pipe waits for its other end, and some devices never end. */
async function readText(path: string): Promise<string> {
  if (!(await stat(path)).isFile()) throw new Error(`No regular file: ${path}`)
  return readFile(path, 'utf8')
}

function usableVersionIn(folder: string, text: string): Result<string, UnityRefusal> {
  const [, version] = /^m_EditorVersion: *(\d\S*)/m.exec(text) ?? []
  if (version === undefined) return Result.failure({ kind: 'versionMissing', file: join(folder, VERSION_FILE) })
  return isOlder(version, LOWEST_VERSION)
    ? Result.failure({ kind: 'versionTooOld', version, lowest: LOWEST_VERSION })
    : Result.success(version)
}

/** Generated code goes into any folder, but not into a Unity project that may be unable to compile it. */
export async function unityVersionRefusal(folder: string): Promise<UnityRefusal | undefined> {
  const text = await readText(join(folder, VERSION_FILE)).catch(() => undefined)
  const usable = text === undefined ? undefined : usableVersionIn(folder, text)
  return usable?.kind === 'failure' ? usable.error : undefined
}

export const describeFolder = (folder: string): Omit<UnityProjectDescription, 'unityVersion'> => ({
  displayName: basename(folder) || folder,
  displayPath: folder,
})

function unreadProject(
  folder: string,
  names: readonly string[],
  reads: readonly (PromiseSettledResult<string> | undefined)[],
): UnityRefusal {
  const failures = names.flatMap((name, index) => {
    const read = reads[index]
    return read?.status === 'rejected' ? [{ name, reason: fileFailureKindOf(read.reason) }] : []
  })
  const unreadable = failures.find(({ reason }) => reason !== 'missing')
  if (unreadable) return { kind: 'fileUnreadable', file: join(folder, unreadable.name), reason: unreadable.reason }
  if (statusOf(folder) === undefined) return { kind: 'folderMissing', path: folder }
  return { kind: 'filesMissing', path: folder, files: failures.map(({ name }) => name) }
}

/** "6000.0" is newer than "2022.3". */
function isOlder(version: string, lowest: string): boolean {
  const [major = 0, minor = 0] = numbersOf(version)
  const [lowestMajor = 0, lowestMinor = 0] = numbersOf(lowest)
  return major < lowestMajor || (major === lowestMajor && minor < lowestMinor)
}

const numbersOf = (version: string): readonly number[] => version.split('.').map((part) => Number.parseInt(part, 10))

/** Why a folder that was chosen earlier cannot be used any more; anything else is thrown on. */
export function unityFolderInspectionFailure(thrown: unknown, path: string): UnityRefusal {
  if (thrown instanceof DirectoryCapabilityError) {
    return { kind: thrown.pathChange === 'unreadable' ? 'folderUnreadable' : 'folderMissing', path }
  }
  const reason = fileFailureKindOf(thrown)
  if (reason === 'missing') return { kind: 'folderMissing', path }
  if (reason === 'accessDenied') return { kind: 'folderUnreadable', path }
  throw thrown
}

/** The project in whose assets a folder lies, which people pick in its place. */
export function unityProjectAround(folder: string): string | undefined {
  for (let [inner, outer] = [folder, dirname(folder)]; outer !== inner; [inner, outer] = [outer, dirname(outer)]) {
    const isAssets = basename(inner).toLowerCase() === 'assets'
    if (isAssets && statusOf(join(outer, dirname(VERSION_FILE)))?.isDirectory()) return outer
  }
  return undefined
}
