import type { CellRange } from '#ui/kit/grid/grid-column.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'

type SelectionAnnouncerProps = {
  readonly range: CellRange | null
  readonly columns: readonly { readonly title: string }[]
}

/** Says to a screen reader what is selected. */
export function SelectionAnnouncer({ range, columns }: SelectionAnnouncerProps) {
  const t = useTranslate()
  const text = () => {
    if (range === null) return ''
    const rowCount = range.endRow - range.startRow + 1
    const colCount = range.endColumn - range.startColumn + 1
    if (rowCount > 1 || colCount > 1) return t('pages:masterDataEditor.selectionRange', { rowCount, colCount })
    return t('pages:masterDataEditor.selectionCell', {
      row: range.startRow + 1,
      column: columns[range.startColumn]?.title ?? '',
    })
  }
  return (
    <div role="status" aria-atomic="true" className="sr-only">
      {text()}
    </div>
  )
}
