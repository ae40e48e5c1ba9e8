import { expect, test } from 'vitest'
import { PropertyName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { RestoreFailure } from './application-error.ts'
import { restoreFailureOf, toApplicationError, toApplicationErrors } from './application-error-mapping.ts'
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

const emptyField = { code: 'zuqMountEmptyField', parameterName: 'eventId', fields: ['mountedResourceId'] } as const
const twoMounts = { code: 'duplicateZuqMountParameterName', parameterName: 'eventId' } as const
const twoGroups = { code: 'duplicateActionPropertyGroup', propertyName: 'rewards' } as const
const blankFormat = { code: 'requiredFieldBlank', parameterName: 'eventId', field: 'zuqFormat' } as const

test('a structure error becomes its one diagnostic, or all of them with the field that they share', () => {
  const single = (...errors: (typeof emptyField | typeof twoMounts | typeof twoGroups)[]) =>
    toApplicationError({ kind: 'invalidResourceStructure', errors })
  expect(single(emptyField)).toEqual({
    kind: 'validationError',
    code: 'resourceStructure',
    field: 'resourceLinks',
    cause: emptyField,
  })
  expect(single(emptyField, twoMounts)).toMatchObject({ kind: 'structuralProblems', field: 'resourceLinks' })
  expect(single(emptyField, twoGroups)).not.toHaveProperty('field')
  expect(() => single()).toThrow('resource structure')
})

test('faults of bindings become binding errors, in the order of the diagnostics', () => {
  const conflict = { code: 'DUPLICATE_BINDING', parameterName: 'name', otherParameterName: 'name' } as const
  const scope = { kind: 'actionProperty', propertyName: 'rewards' }
  const mapped = toApplicationErrors({
    kind: 'invalidResourceStructure',
    errors: [blankFormat, { code: 'bindingPathConflict', conflict, scope }],
  })
  expect(mapped).toEqual([
    {
      kind: 'bindingValidationFailed',
      errors: [
        {
          kind: 'perParameter',
          parameterName: 'eventId',
          code: 'invalidBindingStructure',
          structuralError: blankFormat,
        },
      ],
    },
    {
      kind: 'bindingValidationFailed',
      errors: [
        {
          kind: 'perParameter',
          parameterName: 'name',
          code: 'duplicateBinding',
          conflict: { code: 'DUPLICATE_BINDING', otherParameterName: 'name' },
          actionProperty: 'rewards',
        },
      ],
    },
  ])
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
