/*
 * Asks the user for a folder and writes the generated files into it. The chosen path is resolved
 * and checked for a surrounding project first; only then is a capability for the folder taken,
 * under which the files are written. The result of each file is finally folded into one reply that
 * tells full, partial and no success apart.
 */
import type { ExportReply, ExportWriteFailure } from '#core/contract/deploy-channels.ts'
import type { Translate } from '#core/messages/translator.ts'
import { canonicalPathOf } from '#host/files/directory-identity.ts'
import { errorCode } from '#host/files/error-code.ts'
import { withExportCapability } from '#host/files/export/export-folder.ts'
import { type GeneratedFile, type WrittenFiles, writeGeneratedFiles } from '#host/files/export/write-files.ts'
import { fileFailureKindOf } from '#host/files/file-failure-kind.ts'
import { projectAround } from '#host/project-store/project-around.ts'
import type { NativeDialogs, ShellWindow } from '#host/shell/desktop-shell.ts'
import type { ChannelRegistry } from './channel-registry.ts'
import type { HandlerContext } from './handler-context.ts'

type ExportServices = {
  readonly dialogs: NativeDialogs
  textFor(window: ShellWindow): Translate
}

/** The channels that write what was generated into a folder of the user's choice. */
export function registerExportChannels(channels: ChannelRegistry, services: ExportServices): void {
  channels.register('exportDeployTemplates', ({ files }, context) => chooseExportDirectory(services, context, files))
}

async function chooseExportDirectory(
  { dialogs, textFor }: ExportServices,
  context: HandlerContext,
  files: readonly GeneratedFile[],
): Promise<ExportReply> {
  const { window, assertCurrent } = context
  const t = textFor(window)
  const title = t('dialogs:native.exportTemplates.title')
  const message = t('dialogs:native.exportTemplates.message')
  const picked = await dialogs.pickFolder({ window, title, message, canCreate: true })
  // Comes before the look at the answer, so that a page that left gets an interruption even when
  // the dialog was cancelled.
  assertCurrent()
  if (picked === null) return { kind: 'cancelled' }
  // People pick links to folders, too. Only one that takes the place of a folder later is refused.
  const path = canonicalPathOf(picked)
  // Works on the resolved path, so that a link into a project's packages is recognised like the
  // folder itself.
  const projectFolder = await projectAround(path)
  if (projectFolder !== undefined) return { kind: 'insidePackages', targetDir: path, projectFolder }
  // The authorization check goes along to the writer, which can thus repeat it between files
  // instead of relying on a single check at the start.
  return withExportCapability(context, path, async (folder, assertAuthorized) =>
    outcomeOf(await writeGeneratedFiles(folder.path, files, assertAuthorized)),
  )
}

/**
 * The number of failures decides first, then the number of written files. One written and two
 * failed give partialSuccess, none written and two failed give failure. Without failures the kind
 * is success, even if the list of written files is empty.
 */
function outcomeOf({ targetDir, writtenFiles, failedFiles: failed }: WrittenFiles): ExportReply {
  if (failed.length === 0) return { kind: 'success', targetDir, writtenFiles }
  const failedFiles = failed.map(({ fileName, cause }) => ({ fileName, reason: writeFailureOf(cause) }))
  return writtenFiles.length === 0
    ? { kind: 'failure', targetDir, failedFiles }
    : { kind: 'partialSuccess', targetDir, writtenFiles, failedFiles }
}

function writeFailureOf(cause: unknown): ExportWriteFailure {
  // A failure without a cause never reached the file system: its name was refused beforehand.
  if (cause === undefined) return 'unsafeName'
  // EISDIR means that a directory holds the name, so it is singled out before the general sorting
  // of file errors.
  return errorCode(cause) === 'EISDIR' ? 'occupied' : fileFailureKindOf(cause)
}
