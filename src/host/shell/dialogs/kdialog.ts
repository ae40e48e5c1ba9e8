import type { MessageBox } from '#host/shell/desktop-shell.ts'
import { type DialogPrograms, fullText, readPrintedPath } from './dialog-programs.ts'

const PROGRAM = 'kdialog'

const ENTITIES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' }

/** kdialog guesses whether a text is HTML and reads backslash escapes; marked up as HTML it shows what is meant. */
const asHtml = (text: string): string =>
  `<qt>${text
    .replace(/[&<>]/g, (character) => ENTITIES[character] ?? character)
    .replaceAll('\\', '\\\\')
    .replaceAll('\n', '<br>')}</qt>`

/** Indexes behind "yes" and, with three buttons, "no"; the cancel button is the last one of kdialog. */
const choices = ({ buttons, cancelButton }: MessageBox): readonly number[] =>
  buttons.map((_, index) => index).filter((index) => index !== cancelButton)

export const kdialogPrograms: DialogPrograms = {
  folder: ({ title }) => ({ program: PROGRAM, args: [`--title=${title}`, '--getexistingdirectory'] }),

  readFolder: (outcome) => readPrintedPath(PROGRAM, outcome),

  message(box) {
    const title = `--title=${box.title ?? ''}`
    const text = asHtml(fullText(box))
    if (box.buttons.length === 1) {
      const kind = box.type === 'error' ? '--error' : box.type === 'warning' ? '--sorry' : '--msgbox'
      return { program: PROGRAM, args: [title, `--ok-label=${box.buttons[0]}`, `${kind}=${text}`] }
    }
    const [yes = 0, no] = choices(box)
    const cancel = box.buttons[box.cancelButton]
    return {
      program: PROGRAM,
      args: [
        title,
        `--yes-label=${box.buttons[yes]}`,
        ...(no === undefined
          ? [`--no-label=${cancel}`, `--yesno=${text}`]
          : [`--no-label=${box.buttons[no]}`, `--cancel-label=${cancel}`, `--yesnocancel=${text}`]),
      ],
    }
  },

  readButton(box, { code, errors }) {
    if (code === 0 && box.buttons.length === 1) return 0
    if (code === 0 || code === 1 || code === 2) return choices(box)[code] ?? null
    throw new Error(`${PROGRAM} failed: ${errors}`)
  },
}
