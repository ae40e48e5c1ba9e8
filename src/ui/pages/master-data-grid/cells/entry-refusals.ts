import type { CellLock, GridCellRefusal } from '#core/editing/grid/grid-payload.ts'
import type { TextKey } from '#core/messages/text-key.ts'
import type { Translate } from '#core/messages/translator.ts'
import { PRIMITIVE_REFUSALS, primitiveRefusalText } from '#ui/pages/value-editors/primitive-refusals.ts'

const LOCKS: Readonly<Record<CellLock, TextKey>> = {
  packageReadOnly: 'pages:masterDataEditor.locked.packageReadOnly',
  computedId: 'pages:masterDataEditor.locked.computedId',
  replacedByTransform: 'pages:masterDataEditor.locked.replacedByTransform',
  hiddenRow: 'pages:masterDataEditor.locked.hiddenRow',
  disputedRow: 'pages:masterDataEditor.locked.disputedRow',
  foreignId: 'pages:masterDataEditor.locked.foreignId',
  conditionNotMet: 'pages:masterDataEditor.locked.conditionNotMet',
}

/** Why a cell takes no value. */
export const lockText = (lock: CellLock, t: Translate): string => t(LOCKS[lock])

type RefusalKind = Exclude<GridCellRefusal['kind'], 'columnReadOnly' | 'columnReadOnlyNotClearable' | 'textUnreadable'>

const REFUSALS: Readonly<Record<RefusalKind, TextKey>> = {
  listNotPastable: 'pages:masterDataEditor.refusal.editInPane',
  inlineListNotPastable: 'pages:masterDataEditor.refusal.editInPane',
  inlineNotPastable: 'pages:masterDataEditor.refusal.editInPane',
  actionNotPastable: 'pages:masterDataEditor.refusal.editInPane',
  listNotClearable: 'pages:masterDataEditor.refusal.clearInPane',
  inlineListNotClearable: 'pages:masterDataEditor.refusal.clearInPane',
  invalidEnum: 'pages:masterDataEditor.refusal.invalidEnum',
  ...PRIMITIVE_REFUSALS,
  idNotClearable: 'pages:masterDataEditor.refusal.idNotClearable',
  idNotClearableSingleEntry: 'pages:masterDataEditor.refusal.idNotClearableSingleEntry',
  idNotClearableSingleEntryDrift: 'pages:masterDataEditor.refusal.idNotClearableSingleEntry',
  idPastedTwice: 'pages:masterDataEditor.refusal.idPastedTwice',
  lineOutsideSelection: 'pages:masterDataEditor.refusal.lineOutsideSelection',
  columnOutsideTable: 'pages:masterDataEditor.refusal.columnOutsideTable',
  unknownColumn: 'pages:masterDataEditor.refusal.unknownColumn',
}

/** Why a text, or a deletion, does not become the value of a cell. */
export function cellRefusalText(refusal: GridCellRefusal, t: Translate): string {
  if ('lock' in refusal) return lockText(refusal.lock, t)
  if (refusal.kind === 'textUnreadable') return primitiveRefusalText(refusal.kind, refusal.primitiveType, t)
  return t(REFUSALS[refusal.kind], { ...refusal })
}
