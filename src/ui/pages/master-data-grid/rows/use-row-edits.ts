import { createElement } from 'react'
import { dismissToast, showError, showSuccess, showWarning } from '#ui/kit/notices/toasts.tsx'
import { TranslatedText } from '#ui/shell/i18n/translated-text.tsx'
import { useRemainingIds } from '#ui/shell/notices/use-remaining-ids.ts'
import { type OfferedStep, type RowEdits, type RowEditsInput, type RowEditTeller, rowEdits } from './row-edits.ts'
import { forgetKeptCells, useKeptCells } from './use-kept-cells.ts'

/** The edits of a table, told by toasts. */
export function useRowEdits(input: RowEditsInput): RowEdits {
  const leftOut = useKeptCells()
  const tellRemainingIds = useRemainingIds()
  return rowEdits(input, {
    ...BY_TOASTS,
    leftOut,
    formerIds: (renamed) => tellRemainingIds(renamed.map(({ from: { type, id: oldId } }) => ({ type, oldId }))),
  })
}

let editCount = 0

/** Of the toast that offers to take the last edit back. One that is going would take another with its id along. */
const lastEditToast = (): string => `row-edit-${editCount}`

const withOffer = (offer: OfferedStep | undefined) =>
  offer && {
    id: lastEditToast(),
    action: { label: createElement(TranslatedText, { textKey: offer.label }), onClick: offer.take },
  }

const BY_TOASTS: Omit<RowEditTeller, 'leftOut' | 'formerIds'> = {
  success: (text, offer) => showSuccess(text, withOffer(offer)),
  warning: (text, offer) => showWarning(text, withOffer(offer)),
  error: showError,
  forgetLeftOut: forgetKeptCells,
  withdrawOffer() {
    dismissToast(lastEditToast())
    editCount += 1
  },
}
