import type { TFunction } from 'i18next'
import { expectTypeOf, test } from 'vitest'
import type { TextBelow, TextContext, TextKey } from './text-key.ts'
import type { Translate } from './translator.ts'

test('a misspelt text and a kind without a text do not compile', () => {
  type Severity = 'error' | 'warning'
  const calls = (t: Translate, inPages: TFunction<'pages'>, severity: Severity, scheme: Severity | 'dark') => {
    t('pages:welcome.openedAt')
    t(`common:severity.${severity}`)
    inPages('welcome.openedAt')
    // @ts-expect-error: there is no such text
    t('pages:welcome.openedAtt')
    // @ts-expect-error: "dark" is no severity
    t(`common:severity.${scheme}`)
    // @ts-expect-error: there is no such text
    inPages('welcome.openedAtt')
  }
  expectTypeOf(calls).toBeFunction()
})

test('the plural forms of a text share a key, variants have their own', () => {
  expectTypeOf<'common:label.nameListMore'>().toExtend<TextKey>()
  expectTypeOf<'common:label.nameListMore_one'>().not.toExtend<TextKey>()
  expectTypeOf<TextBelow<'common:actionCategory'>>().toEqualTypeOf<'acquire' | 'consume' | 'verify'>()
  expectTypeOf<'package'>().toExtend<TextContext<'validation:applicationError.notFound'>>()
})
