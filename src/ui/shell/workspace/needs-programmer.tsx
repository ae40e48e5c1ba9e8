import { dismissToast, showNotice } from '#ui/kit/notices/toasts.tsx'
import { TranslatedText } from '#ui/shell/i18n/translated-text.tsx'

const NOTICE = 'needs-programmer'

let isTold = false

/** In place of a page that simple mode does not have. */
export function tellOfProgrammers(showPage: () => void): void {
  isTold = true
  showNotice({
    id: NOTICE,
    message: <TranslatedText textKey="common:mode.needsProgrammer" />,
    actionLabel: <TranslatedText textKey="common:mode.showAdvanced" />,
    onAction: showPage,
  })
}

/** Whoever has gone on elsewhere has read it. */
export function forgetProgrammers(): void {
  if (isTold) dismissToast(NOTICE)
  isTold = false
}
