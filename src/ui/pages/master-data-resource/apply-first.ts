import { showWarning } from '#ui/kit/notices/toasts.tsx'
import { applyEntries, flushEntriesOfPage } from '#ui/shell/navigation/unsaved-changes-store.ts'

/** For edits beside a draft: whether the drafts of the page are in the project now. If not, the first reason is shown. */
export function applyFirst(): boolean {
  const [held] = applyEntries(flushEntriesOfPage())
  if (held === undefined) return true
  showWarning(held.reasons[0] ?? (() => held.label))
  return false
}
