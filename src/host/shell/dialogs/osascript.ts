/*
 * Shows dialogs and runs privileged commands on macOS through osascript. The scripts are
 * constants, and texts follow as arguments that they read from argv. A cancelled dialog comes back
 * as an empty line with a successful exit, so a failing exit means a real error; for the
 * administrator prompt, cancelling is a failure too.
 */
import type { MessageBox } from '#host/shell/desktop-shell.ts'
import type { ProgramRun, RunProgram } from '#host/shell/system/run-program.ts'
import type { DialogPrograms } from './dialog-programs.ts'

/**
 * Item 1 of argv is the word that ends the options, so the texts begin at item 2. Error -128 is
 * the user cancelling; it is caught and becomes an empty result.
 */
const PICK_FOLDER = `on run argv
  activate
  try
    return POSIX path of (choose folder with prompt (item 2 of argv))
  on error number -128
    return ""
  end try
end run`

/**
 * The items must keep the order in which message passes them: type, message, detail, default and
 * cancel index, then all buttons from item 7 to the last.
 */
const SHOW_MESSAGE = `on run argv
  set level to informational
  if item 2 of argv is "warning" then set level to warning
  if item 2 of argv is "error" then set level to critical
  set defaultIndex to (item 5 of argv) as integer
  set cancelIndex to (item 6 of argv) as integer
  activate
  try
    display alert (item 3 of argv) message (item 4 of argv) as level buttons (items 7 thru -1 of argv) default button defaultIndex cancel button cancelIndex
    return button returned of result
  on error number -128
    return ""
  end try
end run`

/**
 * Has no handler for -128, so that cancelling reaches the caller as an error with that number.
 */
const RUN_AS_ADMINISTRATOR = `on run argv
  do shell script (item 2 of argv) with administrator privileges
end run`

/** The first argument ends the options, so that a text may begin with a hyphen. */
const script = (text: string, args: readonly string[]): ProgramRun => ({
  program: 'osascript',
  args: ['-e', text, 'run', ...args],
})

/**
 * Takes off just the one newline that osascript adds, so that a path which itself ends in a
 * newline stays whole.
 */
function printed({ code, output, errors }: { code: number | null; output: string; errors: string }): string {
  if (code !== 0) throw new Error(errors.trim())
  return output.replace(/\n$/, '')
}

export const osascriptPrograms: DialogPrograms = {
  folder: ({ title, message }) => script(PICK_FOLDER, [message ?? title]),

  readFolder(outcome) {
    const path = printed(outcome)
    if (path === '') return null
    // Folders arrive with a closing slash, as in "/Users/a b/". The root is nothing but that slash
    // and would become empty without it.
    return path === '/' ? path : path.replace(/\/$/, '')
  },

  // AppleScript counts from 1: a default button 0 and a cancel button 2 are sent as 1 and 3.
  message: (box: MessageBox) =>
    script(SHOW_MESSAGE, [
      box.type,
      box.message,
      box.detail ?? '',
      String(box.defaultButton + 1),
      String(box.cancelButton + 1),
      ...box.buttons,
    ]),

  // The alert reports a label, not an index, so the labels of one box need to differ.
  readButton(box, outcome) {
    const label = printed(outcome)
    return label === '' ? null : box.buttons.indexOf(label)
  },
}

/** Rejects with the system's message; "(-128)" in it means that the user cancelled. */
export async function runAsAdministrator(shellCommand: string, run: RunProgram): Promise<void> {
  printed(await run(script(RUN_AS_ADMINISTRATOR, [shellCommand])))
}
