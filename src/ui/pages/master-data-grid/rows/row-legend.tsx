import { useMemo } from 'react'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { RowTable } from '#ui/pages/master-data-grid/use-row-table.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'

type RowLegendProps = {
  readonly table: RowTable
  /** For people who know no packages. */
  readonly isSimple: boolean
}

/** Above rows of several packages: which type they belong to, and what their looks mean. */
export function RowLegend({ table: { allRows, context }, isSimple }: RowLegendProps) {
  const t = useTranslate()
  const nameOf = usePackageDisplayNameLookup()
  const { project } = useProjectPage()
  const isShared = useMemo(() => allRows.some(({ row }) => row.origin !== 'local'), [allRows])
  if (!isShared) return null
  const source = isSimple ? undefined : context.view.overlay?.source
  const extended = source && project.getPackage(source.packageId)?.domainTypes.get(source.domainTypeId)
  return (
    <aside
      data-testid="row-legend"
      className="flex shrink-0 flex-wrap items-center gap-x-4 gap-y-0.5 border-border border-b px-4 py-1.5 text-muted text-sm"
    >
      {source !== undefined && extended !== undefined && (
        <span>
          {t('pages:domainTypeEditor.sourceInfo', {
            name: extended.name,
            alias: nameOf(source.packageId) ?? source.packageId,
          })}
        </span>
      )}
      <span>{t('pages:masterDataEditor.legend.others', isSimple ? { context: 'simple' } : undefined)}</span>
      <span className="flex items-center gap-1.5">
        <span aria-hidden="true" className="size-1 rounded-full bg-accent" />
        {t('pages:masterDataEditor.legend.changed')}
      </span>
      <span>{t('pages:masterDataEditor.legend.hidden')}</span>
    </aside>
  )
}
