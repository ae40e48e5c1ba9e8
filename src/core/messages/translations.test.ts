import { expect, test } from 'vitest'
import { ENGLISH_TEXTS } from './english-texts.ts'
import { JAPANESE_TEXTS } from './japanese-texts.ts'
import { KOREAN_TEXTS } from './korean-texts.ts'
import { languageOf } from './language.ts'
import { createTranslations, loadTranslations, textsOf } from './translations.ts'
import { createTranslator } from './translator.ts'

test.each([
  ['ja', 'ja'],
  ['ko-KR', 'ko'],
  ['EN_us', 'en'],
  ['fr', 'en'],
  ['', 'en'],
])('the language for the locale "%s" is %s', (locale, language) => {
  expect(languageOf(locale)).toBe(language)
})

test('names that people chose are shown as they are, whatever they contain', () => {
  const name = '$t(common:loading) {{name}} <b> $& "x"'
  expect(createTranslator('en')('pages:welcome.removeRecentProject', { name })).toBe(`Remove "${name}" from this list`)
})

test('a name does not turn round the text in which it stands', () => {
  const name = '\u202egnp.exe'
  expect(createTranslator('en')('pages:hooks.project.saved', { name })).toBe('gnp.exe was saved')
})

test('what keeps a game from being published is said in simple mode without words for programmers', () => {
  const { blocked, held } = ENGLISH_TEXTS.dialogs.kvxDeployAllConfirm
  // Simple mode always publishes all features.
  const { deployAll: _, ...heldThere } = held
  const texts: Readonly<Record<string, string>> = { ...blocked, ...heldThere }
  const inSimpleMode = Object.keys(texts)
    .filter((key) => !key.includes('_simple'))
    .map((key) => texts[key.replace(/(_one|_other)?$/, '_simple$1')] ?? texts[key])
  expect(inSimpleMode.filter((text) => /stack|namespace|package(?!s?}})/i.test(text ?? ''))).toEqual([])
})

test('a window that changes its language loads the texts of the new one', async () => {
  const translations = await loadTranslations('ja')
  expect(translations.t('common:button.close')).toBe('閉じる')
  await translations.changeLanguage('ko')
  expect(translations.t('common:button.close')).toBe('닫기')
  expect(translations.t('pages:welcome.openProject')).toBe('프로젝트 열기…')
})

test('a key without a text shows the end of the key as words', () => {
  const t = textsOf(createTranslations('ja', JAPANESE_TEXTS).t)
  expect(t('pages:simple.catalog.updateAllDone')).toBe('Update All Done')
  expect(t('pages:simple.catalog.updateAllDone', { defaultValue: 'All updated' })).toBe('All updated')
})

test.each([
  ['en', ENGLISH_TEXTS],
  ['ja', JAPANESE_TEXTS],
  ['ko', KOREAN_TEXTS],
] as const)('every text that another text quotes exists (%s)', (language, texts) => {
  const translations = createTranslations(language, texts)
  // Where the end of a key is filled in, all texts below its beginning can be meant.
  const quoted = [...JSON.stringify(texts).matchAll(/\$t\(([^){]+)(?:\.\{\{\w+\}\})?\)/g)].map(([, key]) => key ?? '')
  expect(quoted.length).toBeGreaterThan(0)
  expect(quoted.filter((key) => !translations.exists(key, { returnObjects: true }))).toEqual([])
})

test('the English advice about folders keeps its exact words', () => {
  expect(ENGLISH_TEXTS.common.directoryRemedy).toEqual({
    reopenProject: 'Open the folder again with "$t(pages:welcome.openProject)" (this tab keeps its unsaved changes)',
    checkPermissions:
      "Check the folder's permissions (on macOS, also Privacy & Security in System Settings) so that the app can access the folder.",
    checkPermissionsThenRetry: '$t(common:directoryRemedy.checkPermissions) Then try again',
    writtenSoFar: 'Files written before that may already be in the folder.',
    writeAgain: 'Run it again, and if asked where to write, choose the folder where it is now',
  })
})
