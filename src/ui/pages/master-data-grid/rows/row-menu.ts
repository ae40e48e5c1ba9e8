import type { GridColumn } from '#core/editing/grid/grid-payload.ts'
import type { ResolvedGridContext } from '#core/editing/grid/planning/editing-context.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { InstanceValues } from '#core/model/instances/instance-records.ts'
import type { RowAction } from '#ui/kit/popups/row-actions.ts'
import type { MasterRow } from './display-order.ts'
import type { RowEdits } from './row-edits.ts'

type RowMenuOptions = {
  readonly t: Translate
  readonly context: Pick<ResolvedGridContext, 'isEditable' | 'isSingleEntryFull'>
  readonly edits: RowEdits
  /** The row with the keyboard. */
  readonly row: MasterRow
  /** All that are selected. */
  readonly selected: readonly MasterRow[]
  /** Of the cell with the keyboard. */
  readonly property: GridColumn | undefined
  readonly copy: () => void
  /** Below the row with the keyboard. */
  readonly addRow: () => void
  /** Whole rows of this type. */
  readonly copiedRows: () => readonly InstanceValues[]
}

/** What can be done with the selected rows, by whose they are. */
export function buildRowMenuItems(options: RowMenuOptions): readonly RowAction[] {
  const { t, edits, row, selected, property, context } = options
  const copiedRows = options.copiedRows()
  const { isEditable, isSingleEntryFull } = context
  const { origin } = row.row
  const isSettled = isEditable && origin !== 'conflict'
  const isShown = isSettled && origin !== 'suppressed'
  const canAdd = isSettled && !isSingleEntryFull
  const copied = selected.map((each) => each.row).filter((each) => each.origin !== 'conflict')
  const areOthers = selected.every((each) => each.row.origin !== 'local')
  return [
    { text: t('common:menu.copy'), run: options.copy, isAllowed: true },
    {
      text: t('pages:masterDataEditor.insertCopiedRows'),
      run: () => edits.insertCopies(row.row, copiedRows),
      isAllowed: canAdd && copiedRows.length > 0,
    },
    { text: t('pages:masterDataEditor.addRow'), run: options.addRow, isAllowed: canAdd, testId: 'menu-add-row' },
    {
      text: t('pages:masterDataEditor.duplicateRow', { count: copied.length }),
      run: () =>
        edits.insertCopies(
          copied.at(-1) ?? row.row,
          copied.map(({ values }) => values),
        ),
      isAllowed: canAdd,
      testId: 'menu-duplicate-row',
    },
    {
      text: t('pages:masterDataEditor.keepVersion'),
      run: () => edits.keepVersion(row),
      isAllowed: isEditable && origin === 'conflict',
    },
    {
      text: t('pages:masterDataEditor.showAgain'),
      run: () => edits.showAgain(row),
      isAllowed: isEditable && origin === 'suppressed',
      testId: 'menu-show-again',
    },
    {
      text: t('pages:masterDataEditor.useOriginal'),
      run: () => edits.useOriginal(row, property?.key),
      isAllowed: isShown && property !== undefined && row.overrides?.has(property.key) === true,
    },
    {
      text: t('pages:masterDataEditor.useAllOriginal'),
      run: () => edits.useOriginal(row),
      isAllowed: isShown && (row.overrides?.size ?? 0) > 0,
    },
    {
      text: areOthers
        ? t('pages:masterDataEditor.hideHere')
        : t('pages:masterDataEditor.deleteRow', { count: selected.length }),
      note: areOthers ? t('pages:masterDataEditor.hideHereEffect') : undefined,
      run: () => edits.remove(selected),
      isAllowed: isShown,
      isDestructive: true,
      testId: 'menu-delete-row',
    },
  ]
}
