/*
 * Starts the page that shows one sheet in one language. The sheet and then the translations are
 * awaited at module level, so React mounts only when both are there. The sheet is drawn inside the
 * providers for texts, error wording, tooltips and routing, with the toaster beside the router.
 */
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { I18nextProvider, initReactI18next } from 'react-i18next'
import { MemoryRouter } from 'react-router'
import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import { languageOf } from '#core/messages/language.ts'
import { loadTranslations, textsOf } from '#core/messages/translations.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import { Toaster } from '#ui/kit/notices/toaster.tsx'
import { TooltipProvider } from '#ui/kit/popups/tooltip.tsx'
import { ErrorWordingProvider } from '#ui/kit/status/error-wording-context.tsx'
import { allSheets, loadSheet } from './sheets.ts'
import { LOOK_TEXTS } from './texts.ts'
import './look.css'

/** The address chooses sheet and language, and for some sheets a page: `?sheet=controls&language=ja`. */
const query = new URLSearchParams(location.search)
const language = languageOf(query.get('language') ?? 'en')
/**
 * If loadSheet yields nothing for the name, the page becomes a list of links to the sheets, which
 * keep the chosen language.
 */
const Sheet = (await loadSheet(query.get('sheet') ?? '')) ?? contentsOf(await allSheets())

function contentsOf(names: readonly string[]) {
  return () => (
    <ul className="p-6">
      {names.map((name) => (
        <li key={name}>
          <a href={`?sheet=${name}&language=${language}`}>{name}</a>
        </li>
      ))}
    </ul>
  )
}

const i18n = await loadTranslations(language, initReactI18next)
i18n.addResourceBundle(language, 'look', LOOK_TEXTS[language])
/**
 * The alert wording comes after the spread and so takes precedence: an adapter error shows its
 * message, any other error just its kind.
 */
const words = {
  ...errorWordingIn({ translations: textsOf(i18n.t) }),
  errorAlert: (error: DisplayError) => ({
    description: error.kind === 'adapterError' ? error.message : error.kind,
    items: [],
  }),
}
document.documentElement.lang = language
const root = document.getElementById('root')
if (root !== null) {
  // The router keeps its location in memory, so moving about inside a sheet leaves the real
  // address, and with it sheet and language, untouched.
  createRoot(root).render(
    <StrictMode>
      <I18nextProvider i18n={i18n}>
        <ErrorWordingProvider words={words}>
          <TooltipProvider>
            <MemoryRouter initialEntries={[query.get('page') ?? '/packages/guilds']}>
              <main>
                <Sheet />
              </main>
            </MemoryRouter>
            <Toaster />
          </TooltipProvider>
        </ErrorWordingProvider>
      </I18nextProvider>
    </StrictMode>,
  )
}
