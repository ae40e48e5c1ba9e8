import { moveFocus } from '#ui/kit/dialogs/use-focus-return.ts'

/** Of the element around the page that is shown. */
export const PAGE_ID = 'page'

/** For who has come to a project other than by its tab, and wants to go on in it. */
export function focusPage(): void {
  const page = document.getElementById(PAGE_ID)
  if (page !== null) moveFocus(page)
}
