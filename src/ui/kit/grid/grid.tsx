// biome-ignore-all lint/a11y/useSemanticElements: a real table would measure all its rows
// biome-ignore-all lint/a11y/useFocusableInteractive: the field in the selected cell has the focus

import {
  type ClipboardEvent,
  type CSSProperties,
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  type Ref,
  type RefCallback,
  useCallback,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
} from 'react'
import { flushSync } from 'react-dom'
import { moveFocus } from '#ui/kit/dialogs/use-focus-return.ts'
import { droppedText, showWarning } from '#ui/kit/notices/toasts.tsx'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import './grid.css'
import {
  type CellCoord,
  type CellRange,
  type GridHit,
  type GridRow,
  rowOfHit,
  type TableColumn,
} from './grid-column.ts'
import { GridHeader } from './grid-header.tsx'
import { type GridView, HEADER_HEIGHT, ROW_HEIGHT } from './grid-layout.ts'
import { type DrawnColumns, type GridRowLook, GridRowView } from './grid-row.tsx'
import { GridTip, type GridTipHandle } from './grid-tip.tsx'
import { RangeFrame } from './range-frame.tsx'
import { TypingField, type TypingFieldEvents, type TypingFieldHandle } from './typing-field.tsx'
import { type Point, useGridView } from './use-grid-view.ts'

export type GridHandle = {
  /** The element that scrolls. */
  readonly box: () => HTMLElement | null
  /** The field in the selected cell, at which menus open. */
  readonly field: () => HTMLElement | null
  /** Puts the keyboard into the selected cell, or does so when the open dialog closes. */
  readonly focus: () => void
  /** Says what is wrong in the selected cell. */
  readonly showTip: () => void
  /** Ends an open editor before another cell is selected: its text is written, or given back to the person. */
  readonly leaveEditor: () => void
  readonly scrollToCell: (cell: CellCoord) => void
  /** The nearest cell, also from outside the grid. */
  readonly cellAt: (point: Point) => CellCoord
  /** Rows that stand in sight at once. */
  readonly pageSize: () => number
}

/** A text that could not be written and stands in its cell. */
export type RefusedEntry<Row extends GridRow> = {
  readonly row: Row
  readonly column: TableColumn<Row>
  readonly discard: () => void
}

type GridProps<Row extends GridRow> = GridRowLook<Row> & {
  readonly ref?: Ref<GridHandle>
  readonly label: string
  readonly rows: readonly Row[]
  /** Stands below the last row and counts as none. It keeps its key when a text that is written there makes a row. */
  readonly emptyLine?: Row | undefined
  readonly columns: readonly TableColumn<Row>[]
  /** The selected cell: it has the keyboard. */
  readonly active: CellCoord | null
  /** Framed cells; none while rows are selected. */
  readonly range: CellRange | null
  /** Whether a row is selected as a whole. */
  readonly isRowSelected?: (row: Row) => boolean
  readonly rowNotes?: (row: Row) => string | undefined
  /** Gets the element that scrolls, for who remembers its place. */
  readonly scrollRef?: RefCallback<HTMLElement>
  /** The place to which `scrollRef` scrolls at first: rows that are drawn elsewhere would be drawn for nothing. */
  readonly startsAt?: Pick<GridView, 'left' | 'top'>
  /** Writes a typed text, or gives back why it cannot be written. */
  readonly onCommit: (row: Row, column: TableColumn<Row>, text: string) => LateText | undefined
  /** A refused text came to stand in its cell, or went. */
  readonly onRefusedText?: (entry: RefusedEntry<Row> | undefined) => void
  /** Keys that no editor needs. */
  readonly onKey: (event: KeyboardEvent<HTMLTextAreaElement>) => void
  /** `isTyped` tells that letters are to follow. */
  readonly onOpenPane?: (row: Row, column: TableColumn<Row>, isTyped?: boolean) => void
  readonly onPress: (hit: GridHit, event: PointerEvent<HTMLElement>) => void
  /** By the pointer, which has selected what lies below it, or by the menu key. */
  readonly onContextMenu?: (event: MouseEvent<HTMLElement>) => void
  /** Copy, cut and paste outside an open editor. */
  readonly onClipboard?: (event: ClipboardEvent<HTMLElement>) => void
  readonly onResize: (column: TableColumn<Row>, width: number) => void
}

const TOP = { left: 0, top: 0 }

/** A table that is used like a spreadsheet. It knows rows, columns and keys, and nothing of what they stand for. */
export function Grid<Row extends GridRow>(props: GridProps<Row>) {
  const { ref, rows, emptyLine, columns, active, range, drawRowNumber, rowMarks, onResize } = props
  const lineCount = rows.length + (emptyLine === undefined ? 0 : 1)
  const t = useTranslate()
  const { boxRef, attach, onScroll, layout, shown, place } = useGridView(
    columns,
    { rowCount: rows.length, lineCount },
    props.scrollRef,
    props.startsAt ?? TOP,
  )
  const field = useRef<TypingFieldHandle>(null)
  const tip = useRef<GridTipHandle>(null)
  /** Whether the keyboard is here; the field that has it changes with the selected cell. */
  const hasKeyboard = useRef(false)
  const drawn = useMemo(
    (): DrawnColumns<Row> => ({
      columns,
      styles: layout.lefts.map(
        (left, index): CSSProperties => ({
          left,
          width: layout.widths[index],
          ...(columns[index]?.isRightAligned && { textAlign: 'right' }),
        }),
      ),
      pinnedCount: layout.pinnedCount,
      pinnedStyle: { width: layout.pinnedWidth },
    }),
    [columns, layout],
  )
  const latest = useRef(props)
  useLayoutEffect(() => {
    latest.current = props
  })

  const leaveEditor = useCallback(() => {
    const left = field.current?.leave()
    if (left === undefined) return
    showWarning(droppedText(left.text, left.refusal))
  }, [])

  useImperativeHandle(
    ref,
    (): GridHandle => ({
      ...place,
      field: () => field.current?.element() ?? null,
      focus() {
        hasKeyboard.current = true
        const element = field.current?.element()
        if (element) moveFocus(element, { preventScroll: true })
      },
      showTip: () =>
        tip.current?.showFor(() => field.current?.element()?.closest<HTMLElement>('[aria-colindex]') ?? null),
      leaveEditor,
    }),
    [place, leaveEditor],
  )

  const events = useMemo(
    (): TypingFieldEvents<Row> => ({
      onCommit: (row, column, text) => latest.current.onCommit(row, column, text),
      onRefusal: (row, column, discard) =>
        latest.current.onRefusedText?.(discard === undefined ? undefined : { row, column, discard }),
      onRemoved(row, column, text) {
        const { rows: rowsNow, emptyLine: lineNow, columns: columnsNow, onCommit } = latest.current
        const isThere =
          (row.key === lineNow?.key || rowsNow.some(({ key }) => key === row.key)) &&
          columnsNow.some(({ key }) => key === column.key)
        const reason: LateText | undefined = isThere ? onCommit(row, column, text) : (t) => t('common:grid.rowGone')
        if (reason !== undefined) showWarning(droppedText(text, reason))
      },
      onKey(event) {
        // A row that was just made counts, so that the key can lead below it.
        if (latest.current.active?.row === latest.current.rows.length) flushSync(() => {})
        latest.current.onKey(event)
      },
      onOpenPane: (row, column, isTyped) => latest.current.onOpenPane?.(row, column, isTyped),
    }),
    [],
  )

  const onPointerDown = (event: PointerEvent<HTMLDivElement>) => {
    if (!isInGrid(event) || isInEditor(event.target)) return
    const hit = place.hitAt(event)
    if (hit === undefined) return
    leaveEditor()
    hasKeyboard.current = true
    props.onPress(hit, event)
    field.current?.element()?.focus({ preventScroll: true })
  }

  const rowView = (index: number): ReactNode => {
    const row = index === rows.length ? emptyLine : rows[index]
    if (row === undefined) return null
    const activeColumn = active?.row === index ? active.col : undefined
    const column = activeColumn === undefined ? undefined : columns[activeColumn]
    return (
      <GridRowView
        key={row.key}
        row={row}
        index={index}
        isEmptyLine={row === emptyLine}
        drawn={drawn}
        firstColumn={shown.firstColumn}
        endColumn={shown.endColumn}
        isSelected={props.isRowSelected?.(row) ?? false}
        drawRowNumber={drawRowNumber}
        rowMarks={rowMarks}
        {...(column !== undefined && {
          activeColumn,
          field: (
            <TypingField
              key={column.key}
              ref={field}
              row={row}
              column={column}
              takesFocus={hasKeyboard}
              events={events}
              paneLabel={t('common:grid.openPane')}
            />
          ),
        })}
      />
    )
  }

  return (
    <div
      ref={attach}
      role="grid"
      data-region="grid"
      aria-label={props.label}
      aria-rowcount={rows.length + 1}
      aria-colcount={columns.length + 1}
      aria-multiselectable="true"
      className="grid-box h-full w-full"
      onScroll={onScroll}
      onPointerDown={onPointerDown}
      onMouseDown={(event) => {
        // Cells take no focus, so that a press on one would take it from the field.
        if (isInGrid(event) && !isInControl(event.target)) event.preventDefault()
      }}
      onDoubleClick={(event) => {
        if (isInGrid(event) && !isInEditor(event.target) && place.hitAt(event)?.kind === 'cell') field.current?.open()
      }}
      onContextMenu={(event) => {
        if (isInGrid(event) && !isInEditor(event.target) && isOnRow(event)) props.onContextMenu?.(event)
      }}
      onKeyDown={keepFromReloading}
      onFocus={(event) => {
        // In the filter of a column nobody wants the keyboard to go to the next selected cell.
        if (isInGrid(event)) hasKeyboard.current = true
      }}
      onBlur={({ currentTarget, relatedTarget, target }: FocusEvent<HTMLDivElement>) => {
        const isWindowLeft = document.activeElement === target
        if (!isWindowLeft && !currentTarget.contains(relatedTarget)) hasKeyboard.current = false
      }}
      onCopy={onClipboard}
      onCut={onClipboard}
      onPaste={onClipboard}
    >
      <div className="grid-content" style={{ width: layout.width, height: HEADER_HEIGHT + lineCount * ROW_HEIGHT }}>
        <GridHeader
          drawn={drawn}
          widths={layout.widths}
          firstColumn={shown.firstColumn}
          endColumn={shown.endColumn}
          onResize={onResize}
        />
        {drawnRows(shown.firstRow, shown.endRow, active?.row).map(rowView)}
        {range !== null && rows.length > 0 && <RangeFrame layout={layout} range={range} />}
      </div>
      <GridTip ref={tip} box={boxRef} textOf={tipOf} />
    </div>
  )

  function onClipboard(event: ClipboardEvent<HTMLDivElement>) {
    if (isInGrid(event) && !isInEditor(event.target) && !isInControl(event.target)) props.onClipboard?.(event)
  }

  /** The menu key comes from the field, which may be out of sight. */
  function isOnRow(event: MouseEvent<HTMLDivElement>): boolean {
    if (event.target === field.current?.element()) return (active?.row ?? 0) < rows.length
    const hit = place.hitAt(event)
    return hit !== undefined && hit.kind !== 'corner' && rowOfHit(hit) < rows.length
  }

  function tipOf(cell: HTMLElement): string | undefined {
    const row = rows[Number(cell.parentElement?.closest('[role=row]')?.getAttribute('aria-rowindex')) - 2]
    if (row === undefined) return undefined
    // The row number is the first of the cells.
    const column = columns[Number(cell.getAttribute('aria-colindex')) - 2]
    if (column === undefined) return props.rowNotes?.(row)
    const text = column.text(row)
    const isCutOff = cell.scrollWidth > cell.clientWidth || text.includes('\n')
    const said = column.notes?.(row) ?? (isCutOff ? text : undefined)
    return [said, column.meaning?.(row)].filter(Boolean).join('\n') || undefined
  }
}

/** The selected row stays in the document when it is out of sight: the keyboard is in it. */
function drawnRows(firstRow: number, endRow: number, activeRow: number | undefined): readonly number[] {
  const indexes = Array.from({ length: endRow - firstRow }, (_, index) => firstRow + index)
  if (activeRow === undefined || (activeRow >= firstRow && activeRow < endRow)) return indexes
  return activeRow < firstRow ? [activeRow, ...indexes] : [...indexes, activeRow]
}

/** Lists and tips stand elsewhere in the document, and still hand their events on to the grid. */
const isInGrid = ({ currentTarget, target }: { readonly currentTarget: Element; readonly target: EventTarget }) =>
  target instanceof Node && currentTarget.contains(target)

const isInEditor = (target: EventTarget): boolean =>
  target instanceof Element && target.closest('[data-editing]') !== null

const isInControl = (target: EventTarget): boolean =>
  target instanceof Element && (isInEditor(target) || target.closest('button, input, select, [role=combobox]') !== null)

/** Fills to the right in spreadsheets, and would reload the window. */
function keepFromReloading(event: KeyboardEvent): void {
  if ((event.ctrlKey || event.metaKey) && event.nativeEvent.keyCode === 82) event.preventDefault()
}
