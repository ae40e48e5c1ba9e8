import { expect, test } from 'vitest'
import { parseZuqFormat } from '#core/values/names/zuq-format.ts'
import { Result } from '#core/values/result.ts'
import {
  buildZuqFromKeys,
  classifyZuqKeyValue,
  classifyZuqRefValue,
  defaultZuqKeyValues,
  editableZuqKeyNames,
} from './zuq-keys.ts'

const format = Result.unwrap(parseZuqFormat('zuq:kvx:{region}:{ownerId}:script:{namespaceName}:script:{scriptName}'))

test('people fill the keys that the backend does not', () => {
  expect(editableZuqKeyNames(format)).toEqual(['namespaceName', 'scriptName'])
  const values = new Map([
    ['namespaceName', 'game'],
    ['scriptName', 'onClear'],
  ])
  const text = buildZuqFromKeys(format, values)
  expect(text).toBe('zuq:kvx:{region}:{ownerId}:script:game:script:onClear')
  expect(defaultZuqKeyValues(format, text)).toEqual(values)
})

test.each([undefined, true, 'zuq:kvx:{region}:{ownerId}:queue:default'])(
  'the default %s gives no key values',
  (defaultValue) => {
    expect(defaultZuqKeyValues(format, defaultValue)).toEqual(new Map())
  },
)

test.each([
  ['zuq:kvx:ap-northeast-1:team-1:script:game:script:onClear', undefined],
  ['onClear', { reason: 'prefixMissing' }],
  ['zuq:kvx:{region}:{ownerId}:script:game', { reason: 'formatMismatch', expectedZuqFormat: format.format }],
])('%s is judged as a resource name', (text, expected) => {
  expect(classifyZuqRefValue(format, text)).toEqual(expected)
})

test.each([
  ['game', undefined],
  ['  ', 'blank'],
  [3, 'notText'],
])('%j is judged as a key value', (value, expected) => {
  expect(classifyZuqKeyValue(value)).toBe(expected)
})
