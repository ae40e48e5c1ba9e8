import type { FolderDialog, MessageBox } from '#host/shell/desktop-shell.ts'
import type { ProgramOutcome, ProgramRun } from '#host/shell/system/run-program.ts'

/** How one helper program shows our dialogs. Texts reach it as arguments or variables, never inside a script. */
export interface DialogPrograms {
  folder(dialog: FolderDialog): ProgramRun
  /** null when the user cancelled. */
  readFolder(outcome: ProgramOutcome): string | null
  message(box: MessageBox): ProgramRun
  /** Index of the button; null when the box was closed without one. */
  readButton(box: MessageBox, outcome: ProgramOutcome): number | null
}

export const fullText = ({ message, detail }: Pick<MessageBox, 'message' | 'detail'>): string =>
  detail === undefined ? message : `${message}\n\n${detail}`

/** For programs that print the picked path, and end with 1 when the user cancelled. */
export function readPrintedPath(program: string, { code, output, errors }: ProgramOutcome): string | null {
  if (code === 0) return output.replace(/\n$/, '')
  if (code === 1) return null
  throw new Error(`${program} failed: ${errors}`)
}
