import { join } from 'node:path'
import type { CliHost, ParsedOptions } from '#cli/frame/cli-command.ts'
import { type CliDiagnostic, CliFailure, type CliOutcome } from '#cli/frame/cli-result.ts'
import { unexpectedArgument } from '#cli/frame/unexpected-argument.ts'
import { UNITY_GENERATED_DIRECTORY } from '#codegen/emit/layout/file-layout.ts'
import { generatedFolderOf } from '#codegen/emit/layout/unity-guids.ts'
import type { ManagedFile } from '#codegen/emit/run/generation-outcome.ts'
import type { GeneratedFilesReply } from '#core/contract/unity-channels.ts'
import { translateFindings } from '#core/messages/findings/english-findings.ts'
import { lostSceneValuesText } from '#core/messages/generation/lost-scene-values.ts'
import { removedScriptsText } from '#core/messages/generation/removed-scripts.ts'
import { renewedMetasText } from '#core/messages/generation/renewed-metas.ts'
import { foreignCodeLine } from '#core/messages/packages/foreign-code.ts'
import type { Project } from '#core/model/project/project.ts'
import { assertNever, invariantViolation } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'
import { nativeTextHash } from '#host/unity/generated-folder.ts'
import { updateGeneratedFolder } from '#host/unity/update-folder.ts'
import { generateCode } from './generated-code.ts'
import { loadProjectToDeploy } from './package-template.ts'
import { unityFolderRefusal } from './unity-folder-refusal.ts'

/** Writes the C# of all packages into a Unity project, or none of it. */
export async function codeGenerateCommand(parsed: ParsedOptions, host: CliHost): Promise<CliOutcome> {
  const unexpected = unexpectedArgument(parsed, 'dir', 'out')
  if (unexpected !== undefined) return Result.failure(unexpected)
  const folder = parsed.options.get('out')
  if (!folder) {
    const message = 'No directory is given: pass --out with that of the Unity project'
    return Result.failure(CliFailure.usage('CLI_OPTION_REQUIRED', message, 'out'))
  }
  const loaded = await loadProjectToDeploy(parsed, host)
  if (loaded.kind === 'failure') return loaded
  const generated = await generateCode(loaded.value, host)
  if (generated.kind === 'failure') return generated
  const { artifacts } = generated.value

  // Ctrl+C waits for the last file: new code among old does not compile.
  const reply = await host.interruptible(() => writeFiles(folder, artifacts.managedFiles))
  const diagnostics = [
    ...loaded.value.diagnostics,
    ...generated.value.diagnostics,
    ...firstNotes(reply, loaded.value.project),
    ...writeWarnings(reply),
    ...removedPackages(reply, artifacts.managedFiles),
  ]
  switch (reply.kind) {
    case 'success':
      return Result.success({ ...resultOf(reply), diagnostics })
    case 'partialSuccess':
      return Result.failure({ ...partialWrite(reply), diagnostics })
    case 'refused':
      return Result.failure({ ...unityFolderRefusal(reply.refusal), diagnostics })
    case 'cancelled':
    case 'textsNeeded':
      return invariantViolation(`Nobody was asked, and all texts were given: ${reply.kind}`)
    default:
      return assertNever(reply)
  }
}

type Reply<Kind extends GeneratedFilesReply['kind']> = Extract<GeneratedFilesReply, { readonly kind: Kind }>

function writeFiles(folder: string, managed: readonly ManagedFile[]): Promise<GeneratedFilesReply> {
  const texts = new Map<string, string>()
  const files = managed.map(({ fileName, guid, file: { content, foreignPackage } }) => {
    const hash = nativeTextHash(content)
    texts.set(hash, content)
    return { fileName, guid, hash, ...(foreignPackage !== undefined && { foreignPackage }) }
  })
  return updateGeneratedFolder({ folder, files, textOf: (hash) => texts.get(hash) })
}

function resultOf({ targetDir, fileCount, changedFiles, removedFiles }: Reply<'success'>) {
  const files = fileCount === 1 ? '1 file' : `${fileCount} files`
  return {
    data: { targetDir, files: fileCount, changed: changedFiles, removed: removedFiles },
    lines: [
      `${join(targetDir, UNITY_GENERATED_DIRECTORY)}: ${files}, ${changedFiles.length} changed, ` +
        `${removedFiles.length} removed`,
    ],
  }
}

/** What whoever brings the code into a game must know, told once. */
function firstNotes(reply: GeneratedFilesReply, { namespacePrefix }: Project): readonly CliDiagnostic[] {
  if ((reply.kind !== 'success' && reply.kind !== 'partialSuccess') || !reply.isFirst) return []
  const texts = [
    translateFindings('dialogs:native.unityUpdate.needsSdk'),
    ...(namespacePrefix ? [] : [translateFindings('pages:codegen.withoutNamespace')]),
  ]
  return texts.map((message) => ({ severity: 'info', message }))
}

/** What people have to know or to mend in Unity; nobody was asked before. */
function writeWarnings(reply: GeneratedFilesReply): readonly CliDiagnostic[] {
  if (reply.kind !== 'success' && reply.kind !== 'partialSuccess') return []
  const { removedScriptReferences, lostSceneValues, renewedMetas, foreignCode = [] } = reply
  const texts = [
    ...(removedScriptReferences ? [removedScriptsText(removedScriptReferences, translateFindings)] : []),
    ...(lostSceneValues ? [lostSceneValuesText(lostSceneValues, translateFindings)] : []),
    ...(renewedMetas ? [renewedMetasText(renewedMetas, translateFindings)] : []),
  ]
  const messages = [
    ...foreignCode.map((one) => foreignCodeLine(one, translateFindings)),
    ...texts.map(({ title, items }) => [title, ...items].join('\n  ')),
  ]
  return messages.map((message) => ({ severity: 'warning', message }))
}

/** Two projects that write into one Unity project delete each other's code. */
function removedPackages(reply: GeneratedFilesReply, managed: readonly ManagedFile[]): readonly CliDiagnostic[] {
  if (reply.kind !== 'success' && reply.kind !== 'partialSuccess') return []
  const present = new Set(managed.map(({ fileName }) => generatedFolderOf(fileName)))
  const gone = [...new Set(reply.removedFiles.map(generatedFolderOf))].filter((folder) => !present.has(folder))
  if (gone.length === 0) return []
  const message =
    `The code of ${gone.join(', ')} was deleted, as the project generates none for it. If it is that of another ` +
    'project, give each project a Unity project of its own, and generate the code of the other one again.'
  return [{ severity: 'warning', message }]
}

function partialWrite({ targetDir, failedFiles }: Reply<'partialSuccess'>): CliFailure {
  const lines = failedFiles.map(
    ({ fileName, reason }) => `\n  ${fileName}: ${translateFindings(`validation:fileFailure.${reason}`)}`,
  )
  const message =
    `${failedFiles.length} generated file(s) could not be written to ${targetDir}, and are as they were. They may not ` +
    `compile with the others. Remove the cause, then run the same command again:${lines.join('')}`
  return CliFailure.operation('CLI_CODEGEN_PARTIAL_WRITE', message, { failedFiles })
}
