import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { PageHeader } from '#ui/kit/layout/page-header.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { SimpleHeader } from '#ui/pages/master-data-grid/rows/rows-header.tsx'

export type ShownTable = {
  readonly rowType: PackageTypeKey
  readonly header: SimpleHeader
  /** Nothing before the tables were counted. */
  readonly rowCount: number | undefined
}

/** Of a table whose rows are not shown. It stands where that of the rows does. */
export function TableHeader({ header: { title, back, tabs, menu }, rowCount }: Omit<ShownTable, 'rowType'>) {
  const t = useTranslate()
  return (
    <PageHeader
      back={back}
      title={title}
      note={rowCount === undefined ? undefined : t('pages:masterDataEditor.rowCount', { count: rowCount })}
      actions={tabs}
      menu={menu}
    />
  )
}
