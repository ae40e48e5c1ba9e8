import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import { LANGUAGES, type Language, languageOf } from '#core/messages/language.ts'
import { COLOR_SCHEMES, type ColorScheme } from '#ui/kit/color-scheme.ts'

const MODES = ['simple', 'advanced'] as const

/** Whether somebody makes a game from ready-made features, or packages and types. */
export type WindowMode = (typeof MODES)[number]

/** What the window remembers between its runs. */
type UISettings = {
  readonly locale: Language
  readonly colorScheme: ColorScheme
  readonly pathCommandOfferDismissed: boolean
  /** Somebody here has worked with packages and types, and may want the command line too. */
  readonly hasUsedAdvancedMode: boolean
  /** As it was used last: projects open in it. */
  readonly mode: WindowMode
}

type UIState = UISettings & {
  setLocale(locale: Language): void
  setColorScheme(colorScheme: ColorScheme): void
  dismissPathCommandOffer(): void
  noteAdvancedMode(): void
  setMode(mode: WindowMode): void
}

const STORAGE_KEY = 'varn-ui'

export const useUIStore = create<UIState>()(
  persist(
    (set) => ({
      locale: systemLanguage(),
      colorScheme: 'system',
      pathCommandOfferDismissed: false,
      hasUsedAdvancedMode: false,
      mode: 'advanced',
      setLocale: (locale) => set({ locale }),
      setColorScheme: (colorScheme) => set({ colorScheme }),
      noteAdvancedMode: () => set({ hasUsedAdvancedMode: true }),
      dismissPathCommandOffer: () => set({ pathCommandOfferDismissed: true }),
      setMode: (mode) => set({ mode }),
    }),
    {
      name: STORAGE_KEY,
      partialize: ({ locale, colorScheme, pathCommandOfferDismissed, hasUsedAdvancedMode, mode }): UISettings => ({
        locale,
        colorScheme,
        pathCommandOfferDismissed,
        hasUsedAdvancedMode,
        mode,
      }),
      merge: (stored, state) => ({ ...state, ...restoreSettings(stored, state) }),
    },
  ),
)

/** All windows share one storage: a choice made in one holds in the others at once. */
export function followOtherWindows(): void {
  window.addEventListener('storage', ({ key }) => {
    if (key === STORAGE_KEY) useUIStore.persist.rehydrate()
  })
}

/** The host opens its windows with the system's language; the browser may know only its own. Tests have no address. */
function systemLanguage(): Language {
  return languageOf(new URLSearchParams(globalThis.location?.search).get('language') ?? navigator.language)
}

/** A setting that is missing or unknown, as after a change of versions, keeps its present value. */
function restoreSettings(stored: unknown, present: UISettings): UISettings {
  const found: { readonly [Setting in keyof UISettings]?: unknown } = Object(stored)
  return {
    locale: LANGUAGES.find((language) => language === found.locale) ?? present.locale,
    colorScheme: COLOR_SCHEMES.find((scheme) => scheme === found.colorScheme) ?? present.colorScheme,
    pathCommandOfferDismissed: found.pathCommandOfferDismissed === true || present.pathCommandOfferDismissed,
    hasUsedAdvancedMode: found.hasUsedAdvancedMode === true || present.hasUsedAdvancedMode,
    mode: MODES.find((mode) => mode === found.mode) ?? present.mode,
  }
}
