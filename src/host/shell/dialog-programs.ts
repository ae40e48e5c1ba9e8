import type { FolderDialog, MessageBox } from './desktop-shell.ts'
import type { ProgramOutcome, ProgramRun } from './run-program.ts'

/** How one helper program shows our dialogs. Texts reach it as arguments or variables, never inside a script. */
export interface DialogPrograms {
  folder(dialog: FolderDialog): ProgramRun
  /** null when the user cancelled. */
  readFolder(outcome: ProgramOutcome): string | null
  message(box: MessageBox): ProgramRun
  /** Index of the button; null when the box was closed without one. */
  readButton(box: MessageBox, outcome: ProgramOutcome): number | null
}
