import type { SaveBackupState } from '#core/contract/project-channels.ts'

/** Text on what an interrupted save left and how to set it right; the host gives its parameters. */
export const interruptedSaveKey = (backups: SaveBackupState) =>
  backups.state === 'swapIncomplete' && backups.strayEntries.length > 0
    ? ('validation:projectSave.interruptedSaveStray' as const)
    : (`validation:projectSave.interruptedSave.${backups.state}` as const)

/** The same for a save that has just failed and could not put back what it had replaced. */
export function restoreFailureKey({ state }: SaveBackupState) {
  const hasSteps = state === 'swapResumable' || state === 'undetermined'
  return `validation:projectSave.restoreFailed.${hasSteps ? state : 'other'}` as const
}
