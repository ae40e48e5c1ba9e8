import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import { useUIStore } from '#ui/shell/stores/ui-store.ts'

/** Keeps texts, page and host in the language of the settings; mounted once. */
export function useAppLanguage(): void {
  const locale = useUIStore((state) => state.locale)
  const { i18n } = useTranslation()

  useEffect(() => {
    if (i18n.resolvedLanguage !== locale) i18n.changeLanguage(locale)
  }, [i18n, locale])

  useEffect(() => {
    // Fonts and line breaks go by it.
    document.documentElement.lang = locale
    requireHostBridge()
      .setAppLanguage({ language: locale })
      .catch((reason) => console.warn('The desktop host did not accept the display language:', reason))
  }, [locale])
}
