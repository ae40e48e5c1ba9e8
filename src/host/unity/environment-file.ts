import { randomUUID } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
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

export const hasEnvironment = (folder: string): boolean => statusOf(join(folder, ENVIRONMENT_FILE)) !== undefined

/** Where the packages of a project are: in it, where Unity has fetched them, and in folders that its list names. */
const packageFolders = (folder: string, { dependencies }: UnityManifest): readonly string[] => {
  const packages = join(folder, 'Packages')
  const named = Object.values(dependencies).flatMap((source) => /^file:(.+)/.exec(source)?.[1] ?? [])
  return [packages, join(folder, 'Library/PackageCache'), ...named.map((path) => resolve(packages, path))]
}

/** Lets the game in a Unity project sign in to the backend. In a file that is there only the values change. */
export async function writeUnityEnvironmentAsset(
  folder: string,
  environment: UnityEnvironment,
  assertCurrent: () => void = () => {},
): Promise<Result<string, UnityRefusal>> {
  const inspected = await inspectUnityProject(folder)
  if (inspected.kind === 'failure') return inspected
  const scriptGuid = await inSlices(guidOfScript(packageFolders(folder, inspected.value.manifest)))
  if (scriptGuid === undefined) return Result.failure({ kind: 'neverOpened', path: folder })
  const path = join(folder, ENVIRONMENT_FILE)
  const status = statusOf(path)
  if (status !== undefined && !status.isFile()) {
    return Result.failure({ kind: 'filesInTheWay', folder: 'Assets', files: [ENVIRONMENT_FILE] })
  }
  if (isWriteProtected(path)) return Result.failure({ kind: 'writeProtected', files: [ENVIRONMENT_FILE] })
  try {
    const present = status && readFileSync(path, 'utf8')
    const text =
      present === undefined ? renderEnvironmentAsset(environment, scriptGuid) : withEnvironment(present, environment)
    if (text === present) return Result.success(path)
    const tempPath = join(dirname(path), `.varn-${randomUUID()}.tmp`)
    await replaceFile({ path, tempPath, text, mode: status === undefined ? 0o644 : status.mode & 0o777, assertCurrent })
    return Result.success(path)
  } catch (error) {
    const reason = fileFailureKindOf(error)
    if (reason === 'other') throw error
    return Result.failure({ kind: 'fileNotWritten', file: path, reason })
  }
}

/** That of the class in the backend's SDK, once Unity has the package. */
function* guidOfScript(folders: readonly string[]): Generator<undefined, string | undefined, void> {
  for (const folder of folders) {
    const meta = yield* findFile(folder, `${ENVIRONMENT_CLASS}.cs.meta`)
    const guid = meta && guidInMeta(unlessGone(() => readFileSync(meta, 'utf8')) ?? '')
    if (guid !== undefined) return guid
  }
  return undefined
}

function* findFile(folder: string, name: string): Generator<undefined, string | undefined, void> {
  yield
  const entries = unlessGone(() => readdirSync(folder, { withFileTypes: true })) ?? []
  if (entries.some((entry) => entry.isFile() && entry.name === name)) return join(folder, name)
  const folders = entries.filter((entry) => entry.isDirectory()).map((entry) => entry.name)
  for (const inner of folders.sort(compareIdentifierOrdinal)) {
    const found = yield* findFile(join(folder, inner), name)
    if (found !== undefined) return found
  }
  return undefined
}
