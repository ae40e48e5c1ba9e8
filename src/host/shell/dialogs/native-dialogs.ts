/*
 * Shows a folder picker or message box by running a helper program and turning its outcome into an
 * answer. Each request first joins the signals that may end it, then goes to the first installed
 * helper of the platform. The helper that built the run also reads its outcome, since exit codes
 * differ between programs. An aborted signal counts as cancelling, both before the run and after
 * it.
 */
import { errorCode } from '#host/files/error-code.ts'
import { ObstacleError } from '#host/files/obstacle-error.ts'
import type { FolderDialog, NativeDialogs, ShellWindow } from '#host/shell/desktop-shell.ts'
import type { ProgramRun, RunProgram } from '#host/shell/system/run-program.ts'
import type { DialogPrograms } from './dialog-programs.ts'
import { kdialogPrograms } from './kdialog.ts'
import { osascriptPrograms } from './osascript.ts'
import { powershellPrograms } from './powershell-dialogs.ts'
import { zenityPrograms } from './zenity.ts'

export type DialogSurroundings = {
  readonly platform: 'darwin' | 'linux' | 'win32'
  readonly run: RunProgram
  /** Aborted when the window goes away. */
  closed(window: ShellWindow): AbortSignal
}

/**
 * The order is the order of trial: kdialog gets a dialog when zenity is missing.
 */
const HELPERS: Readonly<Record<DialogSurroundings['platform'], readonly DialogPrograms[]>> = {
  linux: [zenityPrograms, kdialogPrograms],
  darwin: [osascriptPrograms],
  win32: [powershellPrograms],
}

export function createNativeDialogs({ platform, run, closed }: DialogSurroundings): NativeDialogs {
  /** Tries the helpers in order; one that is not installed leaves the dialog to the next. */
  async function show(runOf: (programs: DialogPrograms) => ProgramRun, signal: AbortSignal) {
    for (const programs of HELPERS[platform]) {
      try {
        // The await has to stay inside the try; a promise returned bare would reject past the
        // catch, and no further helper would be tried.
        return { programs, outcome: await run({ ...runOf(programs), signal }) }
      } catch (error) {
        // Any other failure ends the search, so that a dialog which may already have been seen is
        // not shown again by the next helper.
        if (!isNotInstalled(error)) throw error
      }
    }
    const message = 'No program that shows dialogs is installed'
    if (platform === 'linux') throw new ObstacleError({ kind: 'noDialogProgram' }, message)
    throw new Error(message)
  }

  // The joined signal is aborted from the start if one of its sources already is, which the checks
  // before each run rely on.
  const endOf = ({ window, signal }: Pick<FolderDialog, 'window' | 'signal'>): AbortSignal =>
    AbortSignal.any([closed(window), ...(signal ? [signal] : [])])

  return {
    async pickFolder(dialog) {
      const signal = endOf(dialog)
      if (signal.aborted) return null
      const { programs, outcome } = await show((programs) => programs.folder(dialog), signal)
      // The signal comes first: a program ended by it may leave a code that the reader would throw
      // on.
      return signal.aborted ? null : programs.readFolder(outcome)
    },
    async messageBox(box) {
      const signal = endOf(box)
      if (signal.aborted) return box.cancelButton
      const { programs, outcome } = await show((programs) => programs.message(box), signal)
      // A reader's null becomes the cancel button, while index 0 is a real answer that ?? lets
      // through.
      return signal.aborted ? box.cancelButton : (programs.readButton(box, outcome) ?? box.cancelButton)
    },
  }
}

const isNotInstalled = (error: unknown): boolean => errorCode(error) === 'ENOENT'
