import { upperFirst } from '#core/values/names/letter-case.ts'

/** What stands in place of a text that a language lacks: the fallback, or the end of the key as words. */
export function formatMissingTranslationKey(key: string, fallback?: string): string {
  if (fallback !== undefined && fallback !== '') return fallback
  const lastSegment = key.split(':').at(-1)?.split('.').at(-1) ?? ''
  const words = lastSegment
    .replace(/([A-Z]+)([A-Z][a-z])/g, '$1 $2')
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .replace(/[_-]+/g, ' ')
    .trim()
  if (words === '') return 'Translation unavailable'
  return words.split(/\s+/).map(upperFirst).join(' ')
}
