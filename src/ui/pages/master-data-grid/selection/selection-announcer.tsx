/*
 * Puts the selected range into words in a visually hidden live region: its size for several cells,
 * its position for one.
 */
import type { CellRange } from '#ui/kit/grid/grid-column.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'

type SelectionAnnouncerProps = {
  readonly range: CellRange | null
  readonly columns: readonly { readonly title: string }[]
  readonly rowCount: number
}

/** Says to a screen reader what is selected. */
export function SelectionAnnouncer({ range, columns, rowCount }: SelectionAnnouncerProps) {
  const t = useTranslate()
  const text = () => {
    // The region stays mounted with no text, so that a later text is a change within it.
    if (range === null) return ''
    const height = range.endRow - range.startRow + 1
    const width = range.endColumn - range.startColumn + 1
    if (height > 1 || width > 1) {
      return t('pages:masterDataEditor.selectionRange', { rowCount: height, colCount: width })
    }
    const column = columns[range.startColumn]?.title ?? ''
    // Rows count from 0, so `startRow` 4 is read as 5. A `startRow` equal to `rowCount` is the
    // line below the last row.
    return range.startRow < rowCount
      ? t('pages:masterDataEditor.selectionCell', { row: range.startRow + 1, column })
      : `${t('pages:masterDataEditor.addRow')}: ${column}`
  }
  return (
    <div role="status" aria-atomic="true" className="sr-only">
      {text()}
    </div>
  )
}
