import { warningMessages } from '#core/messages/errors/error-wording.ts'
import type { Translate } from '#core/messages/translator.ts'
import { showWarning } from '#ui/kit/notices/toasts.tsx'
import { ErrorDetailList } from '#ui/kit/status/error-detail-list.tsx'
import type { Addition } from './run-addition.ts'

/** Tells what somebody should know of packages that were added all the same. */
export function showAdditionWarnings(t: Translate, { warnings }: Pick<Addition, 'warnings'>): void {
  if (warnings.length > 0) showWarning(<ErrorDetailList details={warningMessages(t, warnings)} />)
}
