/*
 * Checks how names and sentences are joined, with the English and Japanese translators, because
 * the separators come from the language's own texts.
 */
import { expect, test } from 'vitest'
import { joinSentences, NameList } from './name-list.ts'
import { createTranslator } from './translator.ts'

const en = createTranslator('en')
const ja = createTranslator('ja')

test('packages that share a name are told apart by their ids', () => {
  const packages = [
    { packageId: 'quests', packageName: 'Quests' },
    { packageId: 'shop-a', packageName: 'Shop' },
    { packageId: 'shop-b', packageName: 'Shop' },
  ]
  expect(NameList.formatPackages(en, packages)).toBe('Quests, Shop (shop-a), Shop (shop-b)')
})

test('a capped list says how many names it leaves out', () => {
  const format = (names: readonly string[]) => NameList.formatCapped(ja, names, 2)
  expect(format(['a', 'b'])).toBe('a、b')
  // Four names with a cap of 2 leave 4 - 2 = 2 for the closing entry.
  expect(format(['a', 'b', 'c', 'd'])).toBe('a、b、ほか2件')
})

test('sentences are joined with one full stop, as the language writes it', () => {
  // Sentences before the last lose their own stop first, so "It moved." does not get two, and "Try
  // again" stays without one.
  expect(joinSentences(en, ['It is missing', 'It moved.', 'Try again'])).toBe('It is missing. It moved. Try again')
  expect(joinSentences(ja, ['見つかりません。', '選び直してください。'])).toBe('見つかりません。選び直してください。')
})
