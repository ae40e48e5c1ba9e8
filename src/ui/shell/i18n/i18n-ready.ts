import type { i18n } from 'i18next'
import { initReactI18next } from 'react-i18next'
import { loadTranslations } from '#core/messages/translations.ts'
import { useUIStore } from '#ui/shell/stores/ui-store.ts'

let loading: Promise<i18n> | undefined

/** The window's translations, in the language that it starts with. */
export function i18nReady(): Promise<i18n> {
  loading ??= loadTranslations(useUIStore.getState().locale, initReactI18next)
  return loading
}
