/*
 * Moves cells between the grid and the clipboard, as plain text and as HTML. Keyboard events reach
 * `onClipboard`, which uses the data of the event itself, while menus call `copy`, `cut` and
 * `paste`, which wait for the browser's clipboard; both ways end in the same inner `take`, `clear`
 * and `paste`. `take` also remembers whole rows in a variable of the module, so they outlive a
 * single grid. They can be inserted as copies as long as the pasted text is still the one that was
 * taken with them.
 */
import type { ClipboardEvent } from 'react'
import {
  type GridClipboardSelection,
  repeatedOver,
  selectedRows,
  serializeGridClipboardSelection,
} from '#core/editing/grid/clipboard/clipboard-selection.ts'
import { followPastedTitles } from '#core/editing/grid/clipboard/pasted-titles.ts'
import { parseTSV, withLineBreaks } from '#core/editing/grid/clipboard/tsv.ts'
import type { GridColumn } from '#core/editing/grid/grid-payload.ts'
import type { Language } from '#core/messages/language.ts'
import type { InstanceValues } from '#core/model/instances/instance-records.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cellsOfHtmlTable } from '#ui/kit/fields/html-table-cells.ts'
import type { MasterRow } from './display-order.ts'
import type { RowEdits } from './row-edits.ts'

type GridClipboard = {
  readonly type: PackageTypeKey
  readonly rows: readonly MasterRow[]
  /** Those that a filter hides. */
  readonly hiddenRows: () => readonly MasterRow[]
  readonly columns: readonly GridColumn[]
  readonly selected: () => GridClipboardSelection | null
  readonly language: Language
  readonly edits: RowEdits
}

/** Whole rows as they were copied last, with what no text can hold. */
let copiedRows:
  | { readonly type: PackageTypeKey; readonly rows: readonly InstanceValues[]; readonly text: string }
  | undefined

/**
 * Where a paste goes when nothing is selected.
 */
const FIRST_CELL: GridClipboardSelection = { range: { startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 } }

declare global {
  interface Clipboard {
    /** HTML that is made safe for a page loses some of its blanks. */
    read(formats: { readonly unsanitized: readonly string[] }): Promise<ClipboardItems>
  }
}

/** The same table as text and as HTML, if a spreadsheet gives both. */
type CopiedTable = { readonly text: string; readonly html: string }

/** Copies and pastes cells, by the keys of the clipboard and by menus. */
export function gridClipboard({ type, rows, hiddenRows, columns, selected, language, edits }: GridClipboard) {
  const shown = () => rows.map(({ row }) => row)
  /** Nothing while the keyboard is below the last row. */
  const filled = () => {
    const selection = selected()
    // With three rows, a `startRow` of 3 lies below them and gives null, so copying and clearing
    // do nothing there. `paste` asks `selected` directly, because a table can also go in below the
    // last row.
    return selection !== null && selection.range.startRow < rows.length ? selection : null
  }

  const take = () => {
    const selection = filled()
    if (selection === null) return undefined
    const isWholeRows = selection.selectedRowKeys !== undefined
    const taken = serializeGridClipboardSelection(shown(), columns, selection, language)
    const { text } = taken
    // Set anew by each take, so a copy of mere cells drops the rows remembered before.
    copiedRows = isWholeRows
      ? { type, rows: selectedRows(shown(), selection).map(({ values }) => values), text }
      : undefined
    return taken
  }
  /** Rows of this type that can be inserted once more. */
  const copiedHere = () =>
    copiedRows !== undefined && PackageTypeKey.equals(copiedRows.type, type) ? copiedRows.rows : []
  const clear = () => {
    const selection = filled()
    if (selection !== null) edits.clear(rows, columns, selection)
  }
  const paste = ({ text, html }: CopiedTable) => {
    const lines = withLineBreaks(parseTSV(text), cellsOfHtmlTable(html))
    if (lines.length === 0) return
    const selection = selected() ?? FIRST_CELL
    const { range, targetRowIndices } = selection
    // Comes before `repeatedOver`, which then repeats only the cells that are handed back here.
    const { cells, ...place } = followPastedTitles({ cells: lines, columns, startCol: range.startColumn })
    // Shown rows come first and hidden ones after them, so an index below `displayedCount` is a
    // row on screen: with 5 shown and 2 hidden, 5 and 6 are the hidden ones. `startRow` counts in
    // the same list and would point elsewhere in another order.
    const table = {
      ...place,
      cells: repeatedOver(cells, selection),
      startRow: range.startRow,
      rows: [...rows, ...hiddenRows()].map(({ row }) => row),
      displayedCount: rows.length,
      targetRowIndices,
    }
    // Something else may have been copied since, so the remembered rows count only while the texts
    // are equal, and even then only for a table of their type.
    edits.paste(table, copiedRows !== undefined && isSameText(copiedRows.text, text) ? copiedHere() : [])
  }

  const copy = async () => {
    const taken = take()
    if (taken === undefined) return
    const [plain, table] = [
      new Blob([taken.text], { type: 'text/plain' }),
      new Blob([taken.html], { type: 'text/html' }),
    ]
    await navigator.clipboard.write([new ClipboardItem({ [plain.type]: plain, [table.type]: table })])
  }

  return {
    copy,
    clear,
    async cut() {
      // If the clipboard refuses the write, the rejection ends the method here, and no cell is
      // emptied without a copy.
      await copy()
      clear()
    },
    async paste() {
      const [item] = await navigator.clipboard.read({ unsanitized: ['text/html'] })
      // `getType` rejects for a format that the item lacks, so `types` is asked first. A missing
      // format gives an empty text.
      const textOf = async (type: string) => (item?.types.includes(type) ? (await item.getType(type)).text() : '')
      paste({ text: await textOf('text/plain'), html: await textOf('text/html') })
    },

    onClipboard(event: ClipboardEvent<HTMLElement>) {
      // The browser takes the data set below for a copy or a cut only if its own handling is
      // prevented.
      event.preventDefault()
      const { clipboardData } = event
      if (event.type === 'paste') {
        return paste({ text: clipboardData.getData('text/plain'), html: clipboardData.getData('text/html') })
      }
      const taken = take()
      if (taken === undefined) return
      clipboardData.setData('text/plain', taken.text)
      clipboardData.setData('text/html', taken.html)
      // Comes last, since `take` has to read the values before they are emptied.
      if (event.type === 'cut') clear()
    },

    copiedRows: copiedHere,
  }
}

/** Some systems end the lines of a text in their own way while it is in the clipboard. */
const isSameText = (copied: string, pasted: string): boolean =>
  copied.replaceAll('\r\n', '\n') === pasted.replaceAll('\r\n', '\n')
