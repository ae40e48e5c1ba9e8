import { languageOf } from '#core/messages/language.ts'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { useComponentReads } from './component-editing.ts'
import type { ItemWords } from './item-summary.ts'

/** For pages of packages that nobody can edit: controls that only turn grey would be hard to read. */
export function ReadText({ children }: { children: string }) {
  const t = useTranslate()
  return (
    <span data-testid="read-text" className={`select-text break-words py-1 ${children === '' ? 'text-muted' : ''}`}>
      {children || t('pages:uiComponent.nothingYet')}
    </span>
  )
}

export function useItemWords(): ItemWords {
  return { t: useTranslate(), language: languageOf(useLanguage()), reads: useComponentReads() }
}
