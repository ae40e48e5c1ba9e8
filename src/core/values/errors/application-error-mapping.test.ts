import { expect, test } from 'vitest'
import { PropertyName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { RestoreFailure } from './application-error.ts'
import { restoreFailureOf, toApplicationError } from './application-error-mapping.ts'
import { CoreError } from './core-error.ts'
import { RestoreError } from './restore-error.ts'

test('core errors keep what a message needs', () => {
  expect(toApplicationError(CoreError.notFound('Package', 'game'))).toEqual({
    kind: 'notFound',
    resourceType: 'Package',
    id: 'game',
  })
  expect(toApplicationError(CoreError.duplicate('DomainTypeName', 'Item'))).toEqual({
    kind: 'validationError',
    code: 'duplicate',
    cause: { kind: 'duplicate', entity: 'DomainTypeName', value: 'Item' },
  })
  expect(toApplicationError(CoreError.identifierFormat('PropertyName', 'tooLong'))).toEqual({
    kind: 'validationError',
    code: 'invalidName',
    cause: { kind: 'invalidName', subject: 'PropertyName', reason: 'tooLong', maxLength: 64 },
  })
})

const twoIds = { code: 'duplicatePropertyId' } as const
const twoNames = { code: 'duplicatePropertyName' } as const
const reserved = { code: 'reservedPropertyName' } as const

test('a structure error becomes its one diagnostic, or all of them with the field that they share', () => {
  const errorOf = (...errors: (typeof twoIds | typeof twoNames | typeof reserved)[]) =>
    ({ kind: 'invalidDomainTypeStructure', errors }) as const
  const single = (...errors: Parameters<typeof errorOf>) => toApplicationError(errorOf(...errors))
  expect(single(twoNames)).toEqual({ kind: 'validationError', ...twoNames, field: 'name', cause: twoNames })
  expect(single(twoNames, reserved)).toMatchObject({ kind: 'structuralProblems', field: 'name' })
  expect(single(twoNames, twoIds)).not.toHaveProperty('field')
  expect(() => single()).toThrow('domain type structure')
})

const refusedBy = (error: { readonly kind: string }) => {
  const rejected = RestoreError.rejected(['name'], 'Sword', Result.failure(error))
  return rejected.kind === 'failure' ? restoreFailureOf(rejected.error) : undefined
}

test('a reported restore failure passes the check of the other process and says why', () => {
  const badName = PropertyName.create('Sword')
  const failure = badName.kind === 'failure' ? refusedBy(badName.error) : undefined
  expect(RestoreFailure.is(structuredClone(failure))).toBe(true)
  expect(failure?.cause).toMatchObject({
    kind: 'refusal',
    error: { code: 'invalidName', cause: { reason: 'notCamelCase' } },
  })
  expect(refusedBy({ kind: 'notMapped' })?.cause).toEqual({ kind: 'unrecognized', causeKind: 'notMapped' })
})

test('a reported restore failure keeps the value found, and a missing field has none', () => {
  const problemOf = (value?: unknown) =>
    restoreFailureOf(RestoreError.invalidField(['id'], 'text', value)).frame.problem
  expect(problemOf([1])).toEqual({ kind: 'invalidField', expected: 'text', value: [1] })
  expect(problemOf()).not.toHaveProperty('value')
})

test('a found value that JSON cannot carry is left out, but a field names its kind', () => {
  const loop: Record<string, unknown> = {}
  loop.self = loop
  const failure = restoreFailureOf(RestoreError.invalidField(['type'], 'property type', loop))
  expect(failure.frame.problem).toEqual({ kind: 'invalidField', expected: 'property type', value: 'object' })
  expect(RestoreFailure.is(failure)).toBe(true)
  const refused = restoreFailureOf(RestoreError.invalidValue(['value'], 'circularReference', loop))
  expect(refused.frame.problem).toEqual({ kind: 'invalidValue', reason: 'circularReference' })
})
