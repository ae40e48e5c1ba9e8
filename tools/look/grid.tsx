/*
 * Shows an editable table of 10,000 generated rows with no project behind it, and a second sheet
 * that draws the same rows and columns either through React or through drawPlainGrid. Rows,
 * choices and columns are built once when the module loads. In the editable table a commit or a
 * delete command goes through write and the row menu goes through remove; both replace the row
 * array in the component's state, so the shared rows stay as they were generated.
 */
import { type ComponentType, useLayoutEffect, useRef, useState } from 'react'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import { RowKey } from '#core/rows/identity/row-key.ts'
import { DomainTypeId, DomainTypeInstanceId, PackageId } from '#core/values/names/identifiers.ts'
import { Grid, type GridHandle } from '#ui/kit/grid/grid.tsx'
import type { TableColumn } from '#ui/kit/grid/grid-column.ts'
import { PageHeader } from '#ui/kit/layout/page-header.tsx'
import { showWarning } from '#ui/kit/notices/toasts.tsx'
import { openRowMenuAt, RowMenu, useRowMenu } from '#ui/kit/popups/row-menu.tsx'
import { useGridColumnWidths } from '#ui/pages/master-data-grid/column-widths.ts'
import { SelectionAnnouncer } from '#ui/pages/master-data-grid/selection/selection-announcer.tsx'
import { EMPTY_GRID_SELECTION } from '#ui/pages/master-data-grid/selection/selection-controller.ts'
import { useGridSelection } from '#ui/pages/master-data-grid/selection/use-grid-selection.ts'
import { useRegionKeys } from '#ui/shell/navigation/regions.ts'
import { drawPlainGrid } from './plain-grid.ts'

type Values = Readonly<Record<string, string>>
/**
 * The key finds a row again in write, while rowKey is what the selection is asked about when a row
 * is drawn as selected.
 */
type ItemRow = { readonly key: string; readonly rowKey: RowKey; readonly values: Values }

const KINDS = ['ほのおの剣', '氷の盾', '雷鳴の弓', '森の薬草', '古びた地図', '月光の指輪', '竜のうろこ', '旅人の靴']
const RARITIES = ['common', 'rare', 'epic', 'legendary']
const NOTE = '町のはずれの鍛冶屋が、三日三晩かけて鍛えたと伝えられている。'

/**
 * All values follow from the index, so each load gives the same table. Index 101 gets the ID 2-2,
 * the previous ID 2-1, the price 3737 (101 * 37) and the rarity epic, because 101 % 7 is 3. Other
 * rows alternate between common and rare, so legendary appears only among the choices.
 */
const itemRow = (index: number): ItemRow => {
  const kind = KINDS[index % KINDS.length] ?? ''
  // IDs run in blocks of a hundred: index 99 is 1-100 and index 100 is 2-1. The value of previous
  // repeats this formula for index - 1 and has to change with it.
  const id = `${Math.floor(index / 100) + 1}-${(index % 100) + 1}`
  return {
    key: `row_${index}`,
    rowKey: RowKey.encode({
      kind: 'authored',
      type: { packageId: PackageId.trusted('game'), domainTypeId: DomainTypeId.trusted('dt_Item') },
      id: DomainTypeInstanceId.trusted(id),
      rowKey: `row_${index}` as AuthoredValueRowKey,
    }),
    values: {
      id,
      name: `${kind}${index + 1}`,
      rarity: RARITIES[index % 7 === 3 ? 2 : index % 2] ?? '',
      price: `${(index * 37) % 5000}`,
      isSold: index % 3 === 0 ? 'true' : 'false',
      rewards: index % 4 === 0 ? '2' : '',
      previous: index === 0 ? '' : `${Math.floor((index - 1) / 100) + 1}-${((index - 1) % 100) + 1}`,
      note: index % 5 === 0 ? NOTE : '',
      effect: index % 6 === 0 ? '攻撃力 +12' : '',
      place: `第${(index % 12) + 1}章`,
    },
  }
}

/** As many rows as the largest types of a game have. */
const ROWS = Array.from({ length: 10_000 }, (_, index) => itemRow(index))

/**
 * Taken from the generated rows, so editing an ID or removing a row in the table does not change
 * what can be chosen here.
 */
const ITEM_CHOICES = ROWS.map(({ values: { id = '', name = '' } }) => ({ value: id, label: id, description: name }))
const choicesOf = (values: readonly string[]) => values.map((value) => ({ value, label: value }))
const RARITY_CHOICES = choicesOf(RARITIES)
const BOOL_CHOICES = choicesOf(['true', 'false'])

/**
 * The key is both the column's identity and the name of the value it reads, so it has to match a
 * field that itemRow sets. The extra settings are spread last and can replace the defaults, as
 * isSold does with draw.
 */
const column = (key: string, title: string, more: Partial<TableColumn<ItemRow>> = {}): TableColumn<ItemRow> => ({
  key,
  title,
  input: 'text',
  draw: ({ values }) => values[key],
  text: ({ values }) => values[key] ?? '',
  ...more,
})

/**
 * An empty price is no error, and 4900 itself still passes. The first generated row to be marked
 * has index 133, with 133 * 37 = 4921.
 */
const isBadPrice = ({ values: { price = '' } }: ItemRow) => price !== '' && Number(price) > 4900

const COLUMNS: readonly TableColumn<ItemRow>[] = [
  column('id', 'ID', { width: 88, isPinned: true }),
  column('name', 'name', { width: 168, isPinned: true }),
  column('rarity', 'rarity', { width: 112, input: 'choice', choices: () => RARITY_CHOICES }),
  column('price', 'price', {
    width: 88,
    isRightAligned: true,
    marks: (row) => (isBadPrice(row) ? ['cell-error'] : undefined),
    notes: (row) => (isBadPrice(row) ? '4900以下の価格を入力してください。' : undefined),
  }),
  column('isSold', 'isSold', {
    width: 80,
    input: 'choice',
    choices: () => BOOL_CHOICES,
    draw: ({ values }) => (values.isSold === 'true' ? '✓' : ''),
    // Gives the text to be stored, not a boolean. Anything but "true", an emptied cell included,
    // turns into "true".
    toggled: ({ values }) => (values.isSold === 'true' ? 'false' : 'true'),
  }),
  column('rewards', 'rewards', { width: 104, input: 'none', hasPane: true }),
  column('previous', 'previous', { width: 120, input: 'choice', choices: () => ITEM_CHOICES }),
  column('note', 'note', { width: 240 }),
  column('effect', 'effect', { width: 140 }),
  column('place', 'place', { width: 120 }),
]

/** A table without a project: what is typed stays, and a price has to be a number. */
function ItemGrid() {
  const [rows, setRows] = useState<readonly ItemRow[]>(ROWS)
  const [kept, setKept] = useState(EMPTY_GRID_SELECTION)
  const grid = useRef<GridHandle>(null)
  useRegionKeys()
  const { resolvedColumns: columns, onColumnResize } = useGridColumnWidths('look', COLUMNS)
  // Works on the present state instead of the rows of this render, so several writes in a row do
  // not undo each other. Only the row with the same key gets a new object; a key that is no longer
  // there changes nothing.
  const write = (row: ItemRow, key: string, text: string) =>
    setRows((present) =>
      present.map((each) => (each.key === row.key ? { ...each, values: { ...each.values, [key]: text } } : each)),
    )
  const { active, range, selection, onKey, onPress } = useGridSelection({
    grid,
    rows,
    columns,
    selection: kept,
    onSelect: setKept,
    // The active cell comes from the result of this same hook call, so the callback may run only
    // once the hook has returned. The row is checked as well, since an index can point past the
    // end after a removal. Delete empties the active cell alone, not the whole range.
    onCommand(command) {
      const cell = active && { row: rows[active.row], column: columns[active.col] }
      if (command === 'delete' && cell?.row && cell.column) write(cell.row, cell.column.key, '')
    },
  })
  const menu = useRowMenu()
  // Takes out the one row at the selection's anchor. toSpliced returns a copy, which keeps the
  // shared array whole, and an index past the end removes nothing.
  const remove = () => setRows((present) => present.toSpliced(selection.cells.anchor.row, 1))
  return (
    <div data-region="page" className="flex h-dvh flex-col">
      <SelectionAnnouncer range={range} columns={columns} rowCount={rows.length} />
      <PageHeader title="Item" />
      <div className="min-h-0 flex-1">
        <Grid
          ref={grid}
          label="Item"
          rows={rows}
          columns={columns}
          active={active}
          range={range}
          isRowSelected={({ rowKey }) => selection.rows.keys.has(rowKey)}
          onKey={onKey}
          onPress={onPress}
          onCommit={(row, { key }, text) => {
            // Turns full-width digits into plain ones, so "１２００" is accepted and stored as 1200.
            // Other columns keep the text exactly as typed.
            const value = text.normalize('NFKC')
            // A refusal returns a function that gives the message, and nothing is written. An
            // empty price passes, while "1,5" does not.
            if (key === 'price' && !/^\d*$/.test(value)) return () => '整数を入力してください。例: 1200'
            write(row, key, key === 'price' ? value : text)
            return undefined
          }}
          onOpenPane={({ values }, { key }) => showWarning(() => `${values.id} ${key}`)}
          onContextMenu={(event) => openRowMenuAt(menu, '', grid.current?.field() ?? null, event)}
          onResize={onColumnResize}
        />
        <RowMenu
          menu={menu}
          label="Item"
          actions={[{ text: 'remove', run: remove, isAllowed: true, isDestructive: true, testId: 'menu-remove' }]}
        />
      </div>
    </div>
  )
}

/** Draws the table with or without React whenever the page is told to, so that both can be measured. */
function GridSpeed() {
  const [shown, setShown] = useState('')
  // Whoever finds the page's first element can already tell it.
  useLayoutEffect(() => {
    // Browsers send storage events to the other documents of the same origin, so the switch comes
    // from another window or from an event dispatched by script. The new value is the table's
    // name, "grid" or "plain"; a removed entry gives null, which clears the page again.
    const show = ({ newValue }: StorageEvent) => setShown(newValue ?? '')
    window.addEventListener('storage', show)
    return () => window.removeEventListener('storage', show)
  }, [])
  if (shown === 'grid') return <ItemGrid />
  if (shown !== 'plain') return <div data-testid="no-table" />
  // React can call the ref with null when the box goes away, and then there is nothing to draw
  // into. The plain table gets the very rows and columns that ItemGrid starts from, so the two
  // measurements can be compared.
  return (
    <div
      className="grid-box h-dvh w-full"
      ref={(box) => (box === null ? undefined : drawPlainGrid(box, ROWS, COLUMNS))}
    />
  )
}

export const GRID_SHEETS: Readonly<Record<string, ComponentType>> = {
  grid: () => <ItemGrid />,
  'grid-speed': GridSpeed,
}
