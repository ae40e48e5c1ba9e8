/*
 * Shows dialogs on Linux through zenity, with texts passed as options. A box with one button uses
 * the plain kinds; one with more becomes a question with an affirmative, a cancel and further
 * buttons. The outcome carries no index, so readButton works it out again from the same box, by
 * exit code and printed label.
 */
import type { MessageBox } from '#host/shell/desktop-shell.ts'
import { type DialogPrograms, fullText, readPrintedPath } from './dialog-programs.ts'

const PROGRAM = 'zenity'

/**
 * Read for boxes with one button, where a question has nothing to choose and looks like
 * information.
 */
const KINDS: Readonly<Record<MessageBox['type'], string>> = {
  info: '--info',
  question: '--info',
  warning: '--warning',
  error: '--error',
}

/** The affirmative button is the default one where that does not cancel. */
function affirmative({ defaultButton, cancelButton, buttons }: MessageBox): number {
  // With the buttons Delete and Cancel, and 1 as both default and cancel button, this gives 0.
  // Both message and readButton rely on it, so a change here moves the label and the answer
  // together.
  return defaultButton === cancelButton ? buttons.findIndex((_, index) => index !== cancelButton) : defaultButton
}

export const zenityPrograms: DialogPrograms = {
  folder: ({ title }) => ({ program: PROGRAM, args: ['--file-selection', '--directory', `--title=${title}`] }),

  readFolder: (outcome) => readPrintedPath(PROGRAM, outcome),

  message(box) {
    // Without markup zenity reads no backslash escapes either.
    const text = [`--title=${box.title ?? ''}`, '--no-markup', `--text=${fullText(box)}`]
    if (box.buttons.length === 1) {
      return { program: PROGRAM, args: [KINDS[box.type], ...text, `--ok-label=${box.buttons[0]}`] }
    }
    const ok = affirmative(box)
    // With three buttons, 0 affirmative and 2 cancelling, this leaves button 1 to be an extra one.
    const others = box.buttons.filter((_, index) => index !== ok && index !== box.cancelButton)
    return {
      program: PROGRAM,
      args: [
        '--question',
        ...text,
        `--ok-label=${box.buttons[ok]}`,
        `--cancel-label=${box.buttons[box.cancelButton]}`,
        ...others.map((label) => `--extra-button=${label}`),
        ...(box.defaultButton === box.cancelButton ? ['--default-cancel'] : []),
      ],
    }
  },

  readButton(box, { code, output, errors }) {
    // A single button is answered before affirmative is asked: where it is also the cancel button,
    // the search there finds none and gives -1.
    if (code === 0) return box.buttons.length === 1 ? 0 : affirmative(box)
    // An extra button ends with 1 like the cancel button, but prints its label.
    if (code === 1) return output === '' ? null : box.buttons.indexOf(output.replace(/\n$/, ''))
    // Also reached with a code of null, as when a signal ended the program.
    throw new Error(`${PROGRAM} failed: ${errors}`)
  },
}
