/*
 * Checks that a key text splits only with a known tag, a known resource kind and the exact number
 * of segments: two after `local`, three after `absolute`.
 */
import { expect, test } from 'vitest'
import { splitKey } from './resource-key.ts'

test.each([
  ['local:masterData:md_1', { kind: 'local', resourceKind: 'masterData', resourceId: 'md_1' }],
  [
    'absolute:pkg:userData:ud_1',
    { kind: 'external', sourcePackageId: 'pkg', resourceKind: 'userData', resourceId: 'ud_1' },
  ],
  ['local:masterData:md_1:more', undefined],
  ['local:assets:md_1', undefined],
  ['absolute:masterData:md_1', undefined],
  ['', undefined],
])('%j splits into its parts', (text, parts) => {
  expect(splitKey(text)).toEqual(parts)
})
