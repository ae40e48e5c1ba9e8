import type { MessageTexts, OpenFailure } from '#core/contract/project-channels.ts'

/** Why a folder does not open as a project. */
export type OpenFailureKind =
  | 'notPlainDirectory'
  | 'notPlainContent'
  | 'directoryMissing'
  | 'changedDuringCheck'
  | 'projectFileMissing'
  | 'projectFileInvalid'
  | 'savedByNewerVersion'
  | 'unsupportedVersion'

/** The message is English. */
export const openFailure = (kind: OpenFailureKind, message: string, params: MessageTexts): OpenFailure => ({
  kind: 'failure',
  message,
  localization: { messageKey: `validation:adapters.project.open.${kind}`, params },
})
