import { useMemo } from 'react'
import { type ErrorWording, errorWordingIn } from '#core/messages/errors/error-wording.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'

/** Errors in the words of the language shown now. */
export function useErrorWording(): ErrorWording {
  const translations = useTranslate()
  return useMemo(() => errorWordingIn({ translations }), [translations])
}
