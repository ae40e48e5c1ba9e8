import { useCallback } from 'react'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { showError, showSuccess } from '#ui/kit/notices/toasts.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'

/** Copies a text and tells the user that it is done. */
export function useClipboardCopy(): (text: string) => Promise<void> {
  const t = useTranslate()
  return useCallback(
    async (text) => {
      try {
        await navigator.clipboard.writeText(text)
      } catch (thrown) {
        showError(DisplayError.fromClipboardCopyError(thrown))
        return
      }
      showSuccess(t('common:clipboard.copySuccess'))
    },
    [t],
  )
}
