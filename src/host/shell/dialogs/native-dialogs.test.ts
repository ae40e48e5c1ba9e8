/*
 * Drives the dialogs with a fake runner in place of real helper programs. Canned outcomes go in
 * per program name; the tests then compare either the answer that createNativeDialogs makes of
 * them or the arguments it passed to the runner. The administrator prompt is tried directly
 * through runAsAdministrator, with a runner of its own. One window, opened once, serves all tests,
 * and the signals handed in decide whether it counts as gone.
 */
import { expect, test, vi } from 'vitest'
import { createScriptedShell } from '#fixtures/scripted-shell.ts'
import type { NativeDialogs } from '#host/shell/desktop-shell.ts'
import type { ProgramOutcome, ProgramRun } from '#host/shell/system/run-program.ts'
import { createNativeDialogs, type DialogSurroundings } from './native-dialogs.ts'
import { runAsAdministrator } from './osascript.ts'

const window = await createScriptedShell().openWindow()

/** Programs that end as given; all others are not installed. */
function dialogsWith(
  platform: DialogSurroundings['platform'],
  installed: Readonly<Record<string, Partial<ProgramOutcome>>>,
) {
  // Holds the runs of installed programs alone, so that its first entry is the helper that
  // answered and not one that was skipped.
  const runs: ProgramRun[] = []
  const dialogs = createNativeDialogs({
    platform,
    async run(run) {
      const outcome = installed[run.program]
      // Carries the code that Node gives when a program is missing. It sends the dialog on to the
      // next helper: with kdialog alone installed, zenity fails here first.
      if (outcome === undefined) throw Object.assign(new Error(`spawn ${run.program} ENOENT`), { code: 'ENOENT' })
      runs.push(run)
      // The given outcome is spread last and overrides the defaults, so that an empty object
      // stands for a plain success.
      return { code: 0, output: '', errors: '', ...outcome }
    },
    // Nobody holds this controller, so its signal is never aborted and the window counts as open.
    closed: () => new AbortController().signal,
  })
  return { dialogs, runs }
}

/**
 * Every button has a different role: 0 is the default and affirmative one, 1 the further one, 2
 * the cancel one. A mix-up between them changes the index that comes back.
 */
const question = {
  window,
  type: 'question',
  message: 'Replace $(it)?',
  buttons: ['Replace', 'Keep both', 'Cancel'],
  defaultButton: 0,
  cancelButton: 2,
} as const

// The same exit code means different things: 1 without output cancels in zenity, but is "no" in
// kdialog. For kdialog the buttons apart from the cancel one are [0, 1], so code 2 finds nothing
// there and falls back to the cancel button, index 2.
test.each([
  ['zenity: affirmative', 'linux', 'zenity', { code: 0 }, 0],
  [
    'zenity: a further button ends like cancelling, but prints its label',
    'linux',
    'zenity',
    { code: 1, output: 'Keep both\n' },
    1,
  ],
  ['zenity: cancelled or closed', 'linux', 'zenity', { code: 1 }, 2],
  ['kdialog: yes', 'linux', 'kdialog', { code: 0 }, 0],
  ['kdialog: no', 'linux', 'kdialog', { code: 1 }, 1],
  ['kdialog: cancelled or closed', 'linux', 'kdialog', { code: 2 }, 2],
  ['osascript: a label', 'darwin', 'osascript', { output: 'Keep both\n' }, 1],
  ['osascript: cancelled', 'darwin', 'osascript', { output: '\n' }, 2],
  ['PowerShell: an index', 'win32', 'powershell.exe', { output: '1' }, 1],
  ['PowerShell: closed', 'win32', 'powershell.exe', { output: '' }, 2],
] as const)('%s', async (_, platform, program, outcome, button) => {
  const { dialogs } = dialogsWith(platform, { [program]: outcome })
  expect(await dialogs.messageBox(question)).toBe(button)
})

// Each program wraps its path differently: a final newline from the Linux ones, a newline and a
// closing slash from osascript, Base64 of UTF-8 from PowerShell.
test.each([
  ['linux', 'zenity', { output: '/home/a b\n' }, '/home/a b'],
  ['linux', 'zenity', { code: 1 }, null],
  ['linux', 'kdialog', { output: '/home/a b\n' }, '/home/a b'],
  ['darwin', 'osascript', { output: '/Users/a b/\n' }, '/Users/a b'],
  ['darwin', 'osascript', { output: '\n' }, null],
  ['win32', 'powershell.exe', { output: Buffer.from('C:\\Ü').toString('base64') }, 'C:\\Ü'],
  ['win32', 'powershell.exe', { output: '' }, null],
] as const)('a folder picked on %s with %s', async (platform, program, outcome, path) => {
  const { dialogs } = dialogsWith(platform, { [program]: outcome })
  expect(await dialogs.pickFolder({ window, title: 'Open', canCreate: false })).toBe(path)
})

test.each([
  ['darwin', 'osascript'],
  ['win32', 'powershell.exe'],
] as const)('on %s a text never becomes part of the script', async (platform, program) => {
  const { dialogs, runs } = dialogsWith(platform, { [program]: {} })
  await dialogs.messageBox(question)
  await dialogs.messageBox({ ...question, message: '"; quit', detail: '-e' })
  // On macOS the first three arguments are the option, the script and the word that ends the
  // options; the texts follow and may differ. On Windows all arguments must be equal, since the
  // texts travel in a variable.
  const [first, second] = runs.map(({ args }) => args.slice(0, platform === 'darwin' ? 3 : undefined))
  expect(second).toEqual(first)
})

test('a failing program is an error, not a cancelled dialog', async () => {
  // Zenity's reader knows the codes 0 and 1; any other must surface with the error text.
  const { dialogs } = dialogsWith('linux', { zenity: { code: 255, errors: 'unknown option' } })
  await expect(dialogs.messageBox(question)).rejects.toThrow('unknown option')
})

test('without a dialog program every dialog fails with what the user can do about it', async () => {
  const { dialogs } = dialogsWith('linux', {})
  // Both Linux helpers are missing here, so the loop over them runs out and ends in the obstacle
  // the window can explain.
  const error = { obstacle: { kind: 'noDialogProgram' } }
  await expect(dialogs.pickFolder({ window, title: 'Open', canCreate: false })).rejects.toMatchObject(error)
  await expect(dialogs.messageBox(question)).rejects.toMatchObject(error)
})

test.each([
  ['message box', (dialogs: NativeDialogs) => dialogs.messageBox(question), 2],
  ['folder dialog', (dialogs: NativeDialogs) => dialogs.pickFolder({ window, title: 'Open', canCreate: false }), null],
])('a window that goes away cancels its %s and gets no other', async (_, ask, cancelled) => {
  const closing = new AbortController()
  // The window goes away while the program runs. A code of null would make the reader throw, so
  // this passes only if the signal is looked at before the outcome.
  const run = vi.fn(async () => {
    closing.abort()
    return { code: null, output: '', errors: '' }
  })
  const dialogs = createNativeDialogs({ platform: 'linux', run, closed: () => closing.signal })
  expect([await ask(dialogs), await ask(dialogs)]).toEqual([cancelled, cancelled])
  // The second dialog finds its signal already aborted and must answer without starting a program.
  expect(run).toHaveBeenCalledOnce()
})

// Zenity gets the text unchanged because markup is off. For kdialog the angle brackets and the
// ampersand become entities and the backslash is doubled, or the \n in C:\new could be read as a
// line break.
test.each([
  ['zenity', ['--no-markup', String.raw`--text=<b> & C:\new`]],
  ['kdialog', [String.raw`--sorry=<qt>&lt;b&gt; &amp; C:\\new</qt>`]],
])('%s shows a text as it is written', async (program, args) => {
  const { dialogs, runs } = dialogsWith('linux', { [program]: {} })
  const message = String.raw`<b> & C:\new`
  await dialogs.messageBox({ ...question, type: 'warning', message, buttons: ['OK'], cancelButton: 0 })
  expect(runs[0]?.args).toEqual(expect.arrayContaining(args))
})

test('a cancelled administrator prompt is told by the number in the message', async () => {
  // Ends with a failure code, which turns the error output into the message of the rejection; the
  // number must still be in it for the caller to tell a cancelled prompt from a failed command.
  const errors = 'execution error: User canceled. (-128)\n'
  const run = async () => ({ code: 1, output: '', errors })
  await expect(runAsAdministrator('install a b', run)).rejects.toThrow('(-128)')
})
