/*
 * Shows one warning for a finished addition, made of the foreign code it brought and the warnings
 * it raised. An addition with neither shows nothing.
 */
import { warningMessages } from '#core/messages/errors/error-wording.ts'
import { foreignCodeLine } from '#core/messages/packages/foreign-code.ts'
import { showWarning } from '#ui/kit/notices/toasts.tsx'
import { ErrorDetailList } from '#ui/kit/status/error-detail-list.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { Addition } from './run-addition.ts'

type AddedWithWarnings = Pick<Addition, 'warnings' | 'broughtCode'>

/** Tells what somebody should know of packages that were added all the same. */
export function showAdditionWarnings(added: AddedWithWarnings): void {
  if (added.warnings.length + added.broughtCode.length > 0) showWarning(<Warnings {...added} />)
}

function Warnings({ warnings, broughtCode }: AddedWithWarnings) {
  const t = useTranslate()
  // Brought code comes before the warnings. A single line is shown as plain text; two or more, say
  // one of each kind, become a list.
  const details = [...broughtCode.map((one) => foreignCodeLine(one, t)), ...warningMessages(t, warnings)]
  return details.length === 1 ? details[0] : <ErrorDetailList details={details} />
}
