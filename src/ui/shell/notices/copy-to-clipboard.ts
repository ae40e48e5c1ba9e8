import { DisplayError } from '#core/values/errors/display-error.ts'
import { showError, showSuccess } from '#ui/kit/notices/toasts.tsx'

/** Copies a text and tells the user that it is done. */
export async function copyToClipboard(text: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text)
  } catch (thrown) {
    showError(DisplayError.fromClipboardCopyError(thrown))
    return
  }
  showSuccess((t) => t('common:clipboard.copySuccess'))
}
