import { expect, test } from 'vitest'
import { ApplicationError } from '#core/values/errors/application-error.ts'
import { applicationErrorIdentity, DomainFingerprint } from './canonical-json.ts'

const { canonicalize, json } = DomainFingerprint

test('records that are equal as data have one text', () => {
  const stored = { kind: 'static', value: [1, { b: null, a: 'x' }] }
  expect(canonicalize({ value: [1, { a: 'x', b: null, c: undefined }], kind: 'static' })).toBe(canonicalize(stored))
  expect(canonicalize(json({ ...stored, scope: undefined }))).toBe(canonicalize(stored))
})

test.each([
  [{ a: 1 }, { a: '1' }],
  [['a', 'b'], ['a,b']],
  [{ a: { b: 1 } }, { a: 1, b: 1 }],
  [{ a: null }, {}],
  [[], {}],
])('%j and %j have different texts', (a, b) => {
  expect(canonicalize(a)).not.toBe(canonicalize(b))
})

test('an identity has no member for what is absent', () => {
  expect(json({ kind: 'cell', element: undefined, path: [{ index: 0, id: undefined }] })).toStrictEqual({
    kind: 'cell',
    path: [{ index: 0 }],
  })
})

test('what is no plain data is refused instead of passing for empty', () => {
  expect(() => canonicalize({ rows: new Map([['a', 1]]) })).toThrow('only plain data')
})

test('an error stays the same finding when its package gets another name', () => {
  const refusal = (packageName: string) =>
    ApplicationError.projectGenerationFailed([
      { packageId: 'base', packageName, error: ApplicationError.storageError('full'), subjects: [] },
    ])
  expect(applicationErrorIdentity(refusal('Base'))).toEqual(applicationErrorIdentity(refusal('Core')))
})
