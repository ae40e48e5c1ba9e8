/*
 * Turns a refusal to write into a Unity folder into a command failure, as a usage error where
 * another folder would help and as an operation error otherwise.
 */
import { CliFailure } from '#cli/frame/cli-result.ts'
import type { UnityRefusal } from '#core/contract/unity-channels.ts'
import { translateFindings } from '#core/messages/findings/english-findings.ts'
import { unityProjectRefusalLines } from '#core/messages/generation/unity-refusals.ts'

/** Another --out helps. */
const MISPLACED: ReadonlySet<UnityRefusal['kind']> = new Set([
  'folderIsFile',
  'folderMissing',
  'insidePackages',
  'insideUnityProject',
  'filesMissing',
])

/** Why a command has written nothing into the folder that it was given. */
export function unityFolderRefusal(refusal: UnityRefusal): CliFailure {
  const lines =
    refusal.kind === 'folderMissing'
      ? [`${refusal.path} is not there: pass --out with the directory of the Unity project.`]
      : unityProjectRefusalLines(refusal, translateFindings)
  const message = ['Nothing was written:', ...lines.map((line) => `  ${line}`)].join('\n')
  // The chosen function is called detached from CliFailure, so neither of the two may rely on
  // `this`.
  const failure = MISPLACED.has(refusal.kind) ? CliFailure.usage : CliFailure.operation
  return failure('CLI_CODEGEN_REFUSED', message, refusal)
}
