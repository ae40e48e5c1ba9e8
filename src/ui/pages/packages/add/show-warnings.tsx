import { warningMessages } from '#core/messages/errors/error-wording.ts'
import { showWarning } from '#ui/kit/notices/toasts.tsx'
import { ErrorDetailList } from '#ui/kit/status/error-detail-list.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { Addition } from './run-addition.ts'

type AddedWithWarnings = Pick<Addition, 'warnings'>

/** Tells what somebody should know of packages that were added all the same. */
export function showAdditionWarnings({ warnings }: AddedWithWarnings): void {
  if (warnings.length > 0) showWarning(<Warnings warnings={warnings} />)
}

const Warnings = ({ warnings }: AddedWithWarnings) => (
  <ErrorDetailList details={warningMessages(useTranslate(), warnings)} />
)
