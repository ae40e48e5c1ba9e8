import type { CellLock, GridCellRefusal } from '#core/editing/grid/grid-payload.ts'
import type { TextKey } from '#core/messages/text-key.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'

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
  decimalComma: 'pages:masterDataEditor.refusal.decimalComma',
  wholeNumberInexact: 'pages:masterDataEditor.refusal.wholeNumberInexact',
  dateOrderUnclear: 'pages:masterDataEditor.refusal.dateOrderUnclear',
  idNotClearable: 'pages:masterDataEditor.refusal.idNotClearable',
  idNotClearableSingleEntry: 'pages:masterDataEditor.refusal.idNotClearableSingleEntry',
  idNotClearableSingleEntryDrift: 'pages:masterDataEditor.refusal.idNotClearableSingleEntry',
  idPastedTwice: 'pages:masterDataEditor.refusal.idPastedTwice',
  lineOutsideSelection: 'pages:masterDataEditor.refusal.lineOutsideSelection',
}

/** What can be read as a value of the type. A text is always one. */
const READABLE: Readonly<Record<Exclude<PrimitiveType, 'string'>, TextKey>> = {
  int32: 'pages:masterDataEditor.refusal.enterWholeNumber',
  int64: 'pages:masterDataEditor.refusal.enterWholeNumber',
  float32: 'pages:masterDataEditor.refusal.enterNumber',
  float64: 'pages:masterDataEditor.refusal.enterNumber',
  bool: 'pages:masterDataEditor.refusal.enterBool',
  timestamp: 'pages:masterDataEditor.refusal.enterDate',
}

/** Why a text, or a deletion, does not become the value of a cell. */
export function refusalText(refusal: GridCellRefusal, t: Translate): string {
  if ('lock' in refusal) return lockText(refusal.lock, t)
  if (refusal.kind === 'textUnreadable') return t(READABLE[refusal.primitiveType])
  return t(REFUSALS[refusal.kind], { ...refusal })
}
