/**
 * Types Japanese and Korean into the grid with real input methods. Events that a test plays never show what goes wrong
 * there, so run this after every change to the field of a cell. Names given choose some trials.
 */
import { chromium, type Page } from 'playwright-core'
import { installedBrowser } from '../../tests/browser/find-browser.ts'
import { gridCell } from '../look/photographs.ts'
import { serveLook } from '../look/serve-look.ts'
import { type InputMethod, openTypingDesktop } from './typing-desktop.ts'

/**
 * The cell at row and column is clicked, then keys are typed with method, meanwhile runs, and
 * lastKeys follow. At the end the text of that same cell must equal shows, even when the keyboard
 * has moved on to another row.
 */
type Trial = {
  /** That of the grid alone when it is not named. */
  readonly sheet?: 'rows'
  readonly name: string
  readonly method: InputMethod
  /** From 1; the header has no number. */
  readonly row: number
  readonly column: string
  /**
   * Names of X11 keys, pressed one after the other: a letter is its own name, Enter is Return.
   */
  readonly keys: readonly string[]
  /** Done after the keys. */
  readonly meanwhile?: (page: Page) => Promise<void>
  readonly lastKeys?: readonly string[]
  readonly shows: string
  /** The row that has the keyboard afterwards. */
  readonly endsInRow: number
}

const HONOO = ['h', 'o', 'n', 'o', 'o']
/**
 * On the Korean two-set layout these are ㅎㅏㄴ and ㄱㅡㄹ, which compose to the two syllables 한글.
 */
const HANGUL = ['g', 'k', 's', 'r', 'm', 'f']

/**
 * Trials of one sheet share one page, so what a trial writes is still there for the next. The
 * order matters on the sheet of rows: the trial in row 4 fills the empty line, which is the last
 * one, and only then is there a row 5 for the last trial.
 */
const TRIALS: readonly Trial[] = [
  {
    name: 'Japanese in a text: one Enter ends the word, the next one the cell',
    method: 'anthy',
    row: 2,
    column: 'name',
    keys: [...HONOO, 'Return', 'Return'],
    shows: 'ほのお',
    endsInRow: 3,
  },
  {
    name: 'Korean in a text: one Enter ends the syllable and the cell',
    method: 'hangul',
    row: 3,
    column: 'name',
    keys: [...HANGUL, 'Return'],
    shows: '한글',
    endsInRow: 4,
  },
  {
    name: 'a cell that was reached by arrows takes the first letter too',
    method: 'anthy',
    row: 13,
    column: 'name',
    keys: ['Up', 'Down', ...HONOO, 'Return', 'Right'],
    shows: 'ほのお',
    endsInRow: 13,
  },
  {
    name: 'keys of the window belong to the input method while it composes',
    method: 'anthy',
    row: 14,
    column: 'name',
    keys: [...HONOO, 'F6', 'F7', 'Return', 'Return'],
    shows: 'ホノオ',
    endsInRow: 15,
  },
  {
    name: 'a word that is called off leaves the cell as it was',
    method: 'anthy',
    row: 4,
    column: 'name',
    keys: ['h', 'Escape', 'Down'],
    shows: '森の薬草4',
    endsInRow: 5,
  },
  {
    name: 'wide digits in a number',
    method: 'anthy',
    row: 5,
    column: 'price',
    keys: ['1', '2', 'Return', 'Return'],
    shows: '12',
    endsInRow: 6,
  },
  {
    name: 'Japanese in a reference finds the row by its name',
    method: 'anthy',
    row: 6,
    column: 'previous',
    keys: [...HONOO, 'Return', 'Return'],
    shows: '1-1',
    endsInRow: 7,
  },
  {
    name: 'Korean in a reference stands as it was typed when no row is called so',
    method: 'hangul',
    row: 7,
    column: 'previous',
    keys: [...HANGUL, 'Return'],
    shows: '한글',
    endsInRow: 8,
  },
  {
    name: 'Space switches a value although an input method is on',
    method: 'anthy',
    row: 8,
    column: 'isSold',
    keys: ['space'],
    shows: '✓',
    endsInRow: 8,
  },
  {
    name: 'a click into another cell writes a word that is not finished',
    method: 'hangul',
    row: 9,
    column: 'name',
    keys: HANGUL,
    // The click takes the place of Return: the keyboard goes to row 12 while the last syllable is
    // still being composed in row 9.
    meanwhile: (page) => gridCell(page, 12, 'name').click(),
    shows: '한글',
    endsInRow: 12,
  },
  {
    name: 'saving in the middle of a text keeps the editor open',
    method: 'hangul',
    row: 10,
    column: 'name',
    keys: HANGUL,
    meanwhile: leaveForAMoment,
    lastKeys: [...HANGUL, 'Return'],
    shows: '한글한글',
    endsInRow: 11,
  },
  {
    name: 'Japanese in a text that comes in several languages',
    sheet: 'rows',
    method: 'anthy',
    row: 1,
    column: 'title',
    keys: [...HONOO, 'Return', 'Return'],
    shows: 'ほのお',
    endsInRow: 2,
  },
  {
    name: 'Korean in a text that comes in several languages',
    sheet: 'rows',
    method: 'hangul',
    row: 2,
    column: 'title',
    keys: [...HANGUL, 'Return'],
    shows: '한글',
    endsInRow: 3,
  },
  {
    name: 'a Japanese word makes a row of the empty line, and the next word another one',
    sheet: 'rows',
    method: 'anthy',
    row: 4,
    column: 'title',
    keys: [...HONOO, 'Return', 'Return'],
    shows: 'ほのお',
    endsInRow: 5,
  },
  {
    name: 'a list opens for a Japanese word and takes all of it',
    sheet: 'rows',
    method: 'anthy',
    row: 3,
    column: 'tags',
    keys: [...HONOO, 'Return', 'Return'],
    // The keys reach the page late, so Escape has to wait until the pane holds the whole word.
    // Afterwards the cell shows a count of entries, not the word itself.
    meanwhile: (page) => paneHas(page, 'ほのお'),
    lastKeys: ['Escape'],
    shows: '1件',
    endsInRow: 3,
  },
  {
    name: 'a list opens for a Korean word and takes all of it',
    sheet: 'rows',
    method: 'hangul',
    row: 2,
    column: 'tags',
    keys: [...HANGUL, 'Return', 'Return'],
    meanwhile: (page) => paneHas(page, '한글'),
    lastKeys: ['Escape'],
    shows: '1件',
    endsInRow: 2,
  },
  {
    name: 'saving in the middle of the first word of a row makes the row and keeps the editor open',
    sheet: 'rows',
    method: 'hangul',
    row: 5,
    column: 'title',
    keys: HANGUL,
    meanwhile: leaveForAMoment,
    lastKeys: [...HANGUL, 'Return'],
    shows: '한글한글',
    endsInRow: 6,
  },
]

/** Columns of the sheet of rows, which draws all lines. The column of row numbers is the first one. */
const ROWS_COLUMNS: Readonly<Record<string, number>> = { title: 3, tags: 5 }

const chosen = process.argv.slice(2)
/**
 * An argument is any part of a name, with its case: "reference" picks the Japanese and the Korean
 * trial of that column.
 */
const trials = TRIALS.filter(({ name }) => chosen.length === 0 || chosen.some((part) => name.includes(part)))
// Checked before the desktop and the server start, so nothing is left running when this throws.
if (installedBrowser === null) throw new Error('No browser is installed to type into')
const [desktop, look] = await Promise.all([openTypingDesktop(), serveLook()])
/**
 * Input methods need a real window. The environment of the desktop brings the browser to its
 * display and tells it to use fcitx.
 */
const browser = await chromium.launch({ executablePath: installedBrowser, headless: false, env: desktop.env })
const page = await browser.newPage({ viewport: null })
page.setDefaultTimeout(60_000)
/**
 * Undefined at first, so the first trial always loads its sheet. Later ones load only when the
 * sheet changes.
 */
let shownSheet: string | undefined
let failed = 0
for (const { name, sheet = 'grid', method, row, column, keys, meanwhile, lastKeys = [], shows, endsInRow } of trials) {
  if (sheet !== shownSheet) await page.goto(`${look.address}?sheet=${sheet}&language=ja`)
  shownSheet = sheet
  // Back to plain keys first, so that the input method of the trial before is not still on when
  // the cell is clicked.
  await desktop.use('keyboard-us')
  await cellAt(row, column).click()
  await desktop.use(method)
  await desktop.press(...keys)
  await meanwhile?.(page)
  await desktop.press(...lastKeys)
  // Worded exactly as settledOutcome words what it finds, because the two are compared as text.
  const outcome = await settledOutcome(row, column, `"${shows}", keyboard in row ${endsInRow}`)
  const isRight = outcome === undefined
  if (!isRight) failed += 1
  console.log(isRight ? `ok    ${name}` : `WRONG ${name}: ${outcome}`)
}
// The browser goes first, since closing the desktop takes its display away.
await browser.close()
await Promise.all([desktop.close(), look.close()])
process.exitCode = failed === 0 ? 0 : 1

/** Ends the run with an error when the pane never gets the text. */
async function paneHas(shown: Page, text: string): Promise<void> {
  // Without a pane the value is undefined, which equals no text, so this also waits for the pane
  // to open. The whole text must match: a lost first letter is a failure.
  await shown.waitForFunction(
    (wanted) => document.querySelector<HTMLTextAreaElement>('[data-pane-body] textarea')?.value === wanted,
    text,
    { timeout: 5000 },
  )
}

/** As the window does before it saves. */
function leaveForAMoment(shown: Page): Promise<void> {
  // Both calls happen in one go inside the page and on the same element, so the keys that follow
  // go to the field that had the keyboard before.
  return shown.evaluate(() => {
    const { activeElement } = document
    if (!(activeElement instanceof HTMLElement)) return
    activeElement.blur()
    activeElement.focus()
  })
}

/**
 * The name of the column alone decides which sheet is meant, so a trial of the grid must not use a
 * column called title or tags.
 */
function cellAt(row: number, column: string) {
  const index = ROWS_COLUMNS[column]
  if (index === undefined) return gridCell(page, row, column)
  return page.locator('[role=row]').nth(row).locator(`[aria-colindex="${index}"]`)
}

/** Keys reach the page later than the program that pressed them goes on. Gives back what is there in place of the right one. */
async function settledOutcome(row: number, column: string, right: string): Promise<string | undefined> {
  // Reads again every 50 ms for up to three seconds. A right outcome ends the wait at once;
  // otherwise the last wrong one is given back.
  const deadline = performance.now() + 3000
  while (true) {
    // An open editor counts as an empty cell, so a text is not taken as right before the editor
    // has closed.
    const text = await cellAt(row, column).evaluate(({ firstChild }) =>
      firstChild instanceof HTMLTextAreaElement ? '' : (firstChild?.textContent ?? ''),
    )
    const index = await page.evaluate(() => {
      const line = document.activeElement?.closest('[role=row]')
      // The empty line is the last one, and has no number.
      return line?.getAttribute('aria-rowindex') ?? (line && document.querySelectorAll('[role=row]').length)
    })
    // The index counts the header as 1, so aria-rowindex 3 is row 2. When the keyboard is on an
    // element outside all rows, null becomes row -1, which no trial expects.
    const outcome = `"${text}", keyboard in row ${Number(index) - 1}`
    if (outcome === right) return undefined
    if (performance.now() > deadline) return outcome
    await page.waitForTimeout(50)
  }
}
