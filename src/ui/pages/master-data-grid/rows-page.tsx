import { type ClipboardEvent, type ReactNode, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { AppRoutes, linkTo } from '#core/contract/app-routes.ts'
import {
  repeatedOver,
  resolveGridClipboardSelection,
  serializeGridClipboardSelection,
} from '#core/editing/grid/clipboard/clipboard-selection.ts'
import { parseTSV } from '#core/editing/grid/clipboard/tsv.ts'
import type { ResolvedGridContext } from '#core/editing/grid/planning/editing-context.ts'
import { languageOf } from '#core/messages/language.ts'
import type { Package } from '#core/model/packages/package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { Button } from '#ui/kit/button.tsx'
import { Grid, type GridHandle } from '#ui/kit/grid/grid.tsx'
import { PageHeader } from '#ui/kit/layout/page-header.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { usePageScroll, usePageState } from '#ui/shell/workspace/page-state.ts'
import { cellReaderIn } from './cells/cell-contents.tsx'
import { useMasterColumns } from './cells/use-master-columns.ts'
import { useGridColumnWidths } from './column-widths.ts'
import type { EditedTable } from './rows/edited-table.ts'
import { useRowFindings } from './rows/row-findings.ts'
import { useDisplayRows } from './rows/use-display-rows.ts'
import { useNoticeWording } from './rows/use-notice-wording.ts'
import { type EditedPlace, useRowEdits } from './rows/use-row-edits.ts'
import { followRenamedRows } from './selection/row-selection.ts'
import { SelectionAnnouncer } from './selection/selection-announcer.tsx'
import { EMPTY_GRID_SELECTION } from './selection/selection-controller.ts'
import { useGridSelection } from './selection/use-grid-selection.ts'

type RowsPageProps = {
  readonly editPkg: Package
  readonly context: ResolvedGridContext
  readonly banner: ReactNode
}

export function RowsPage({ editPkg, context, banner }: RowsPageProps) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const { tabId, project } = useProjectPage()
  const { type, view, definition } = context
  const scope = `rows/${editPkg.id}/${PackageTypeKey.toKeyString(type)}`
  const grid = useRef<GridHandle>(null)

  const findings = useRowFindings(tabId, { project, pkg: editPkg, type })
  const { rows, onInsertions } = useDisplayRows(context, editPkg, findings.index)
  const reader = useMemo(() => cellReaderIn(language, t), [language, t])
  const { resolvedColumns: columns, onColumnResize } = useGridColumnWidths(
    scope,
    useMasterColumns(context, editPkg.id, reader),
  )
  const properties = useMemo(() => columns.map(({ property }) => property), [columns])

  const [kept, setKept] = usePageState(`${scope}/selection`, EMPTY_GRID_SELECTION)
  const [place, setPlace] = useState<EditedPlace>()
  const table = useMemo(
    (): EditedTable => ({
      tabId,
      edited: { packageId: editPkg.id, type },
      definition: {
        definitionDomainTypeId: definition.domainTypeId,
        definitionPackageId: definition.definitionPackageId,
      },
    }),
    [tabId, editPkg.id, type, definition.domainTypeId, definition.definitionPackageId],
  )
  const edits = useRowEdits({
    table,
    context,
    language,
    wordNotice: useNoticeWording(view.name),
    onRowKeyRename: (renamed) => setKept((present) => ({ ...present, rows: followRenamedRows(present.rows, renamed) })),
    onInsertions,
    onPlace: setPlace,
  })

  const { active, range, selection, onKey, onPress, showCell } = useGridSelection({
    grid,
    rows,
    columns,
    selection: kept,
    onSelect: setKept,
    onCommand(command) {
      const selected = selectedCells()
      if (command === 'undo' || command === 'redo') edits.restore(command)
      else if (command === 'addRow') edits.addRow(active ? rows[active.row] : undefined, properties)
      else if (command === 'delete' && selection.rows.keys.size > 0) {
        edits.remove(
          rows,
          rows.filter(({ rowKey }) => selection.rows.keys.has(rowKey)),
        )
      } else if (command === 'delete' && selected !== null) edits.clear(rows, properties, selected)
    },
  })
  const selectedCells = () => resolveGridClipboardSelection(rows, columns.length, range, selection.rows.keys)

  // An edit leads to a cell that is drawn only after it.
  useEffect(() => {
    if (place === undefined) return
    const row = rows.findIndex(place.isRow)
    if (row === -1) return
    const col = columns.findIndex(({ key }) => key === place.propertyId)
    setPlace(undefined)
    showCell({ row, col: col === -1 ? kept.cells.anchor.col : col })
  }, [place, rows, columns, kept, showCell])

  const onClipboard = (event: ClipboardEvent<HTMLElement>) => {
    const selected = selectedCells()
    event.preventDefault()
    if (event.type === 'paste') {
      const cells = parseTSV(event.clipboardData.getData('text/plain'))
      if (cells.length === 0) return
      const at = selected ?? { range: { startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 } }
      edits.paste({
        cells: repeatedOver(cells, at),
        startRow: at.range.startRow,
        startCol: at.range.startColumn,
        rows: rows.map(({ row }) => row),
        displayedCount: rows.length,
        columns: properties,
        targetRowIndices: at.targetRowIndices,
      })
      return
    }
    if (selected === null) return
    const { text, html } = serializeGridClipboardSelection(
      rows.map(({ row }) => row),
      properties,
      selected,
      language,
    )
    event.clipboardData.setData('text/plain', text)
    event.clipboardData.setData('text/html', html)
    if (event.type === 'cut') edits.clear(rows, properties, selected)
  }

  const packageName = usePackageDisplayNameLookup()(editPkg.id) ?? editPkg.name
  const isRowSelected = useCallback(
    ({ rowKey }: { rowKey: (typeof rows)[number]['rowKey'] }) => selection.rows.keys.has(rowKey),
    [selection],
  )
  return (
    <div data-testid="rows-page" className="@container/page flex h-full min-w-0 flex-col">
      <SelectionAnnouncer range={range} columns={columns} />
      <PageHeader
        back={{ label: packageName, to: linkTo(AppRoutes.packageUrl(editPkg.id)) }}
        title={view.name}
        note={t('pages:masterDataEditor.rowCount', { count: rows.length })}
        actions={
          context.isEditable && (
            <Button
              size="small"
              testId="add-row"
              onClick={() => edits.addRow(active ? rows[active.row] : undefined, properties)}
            >
              {t('pages:masterDataEditor.addRow')}
            </Button>
          )
        }
      />
      {banner}
      <div className="min-h-0 flex-1">
        <Grid
          ref={grid}
          label={view.name}
          rows={rows}
          columns={columns}
          active={active}
          range={range}
          isRowSelected={isRowSelected}
          scrollRef={usePageScroll(`${scope}/place`)}
          onKey={onKey}
          onPress={onPress}
          onCommit={(row, column, text) => {
            const own = columns.find(({ key }) => key === column.key)
            return own && edits.commit(row, own.property, text)
          }}
          onClipboard={onClipboard}
          onResize={onColumnResize}
        />
      </div>
    </div>
  )
}
