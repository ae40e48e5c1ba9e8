import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { type ErrorWording, errorWordingIn } from '#core/messages/error-wording.ts'

/** Errors in the words of the language shown now. */
export function useErrorWording(): ErrorWording {
  const { t } = useTranslation()
  return useMemo(() => errorWordingIn({ translations: t }), [t])
}
