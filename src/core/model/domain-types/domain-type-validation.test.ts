import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { inlineListOf, STORED_TYPES, storedProperty, storedSchema } from '#fixtures/stored-types.ts'
import { collectValidation } from './domain-type-validation.ts'
import { restoreDomainType } from './restore-domain-type.ts'

const localizedText = { type: { kind: 'localizedString' } }
const userData = { bindingHint: 'userData' }

const validate = (fields: object, kind: keyof typeof STORED_TYPES = 'local') =>
  collectValidation(Result.unwrap(restoreDomainType({ ...STORED_TYPES[kind], ...fields })))

test('a sound type has no defects', () => {
  expect(validate({ declared: [storedProperty('code')], compositeKey: ['prop_code'] })).toMatchObject({
    errors: [],
    hasDefects: false,
    compositeKey: [{ kind: 'member', property: { name: 'code' } }],
  })
})

test('faults of properties come first, then the identity, then the key', () => {
  const declared = [storedProperty('a'), storedProperty('b', { name: 'a' }), storedProperty('text', localizedText)]
  const { errors, identityConflict } = validate({ declared, singleEntry: true, compositeKey: ['prop_text', 'id'] })
  expect(errors.map(({ code }) => code)).toEqual([
    'duplicatePropertyName',
    'localizedStringRequiresAssetDelivery',
    'identityModeConflict',
    'identityKeyMemberTypeUnsupported',
    'compositeKeyMemberHintUnsupported',
    'identityKeyReservedIdMember',
  ])
  expect(identityConflict).toEqual({ code: 'identityModeConflict', typeName: 'Item' })
})

test('the key of an overlay may name inherited properties', () => {
  const compositeKeyMode = { kind: 'override', members: ['prop_inherited', 'prop_inherited'] }
  expect(validate({ compositeKeyMode }, 'overlay').errors).toEqual([
    { code: 'identityKeyDuplicateMember', key: 'compositeKey', propertyId: 'prop_inherited' },
  ])
})

test('faults inside inline elements name the way to them', () => {
  const inner = storedSchema([storedProperty('level', userData)], { elementKey: ['prop_missing'] })
  const outer = storedSchema([
    storedProperty('steps', { type: inlineListOf(inner) }),
    storedProperty('again', { name: 'steps' }),
  ])
  const { errors, hasDefects, inlineSchemaDiagnostics } = validate({
    declared: [storedProperty('plan', { type: inlineListOf(outer), ...userData })],
  })
  expect({ errors, hasDefects }).toEqual({ errors: [], hasDefects: true })
  expect(inlineSchemaDiagnostics.map(({ propertyPath, cause }) => [propertyPath.join('/'), cause.code])).toEqual([
    ['prop_plan', 'inlineElementHintUnsupported'],
    ['prop_plan/prop_steps', 'identityKeyUnknownMember'],
    ['prop_plan/prop_steps', 'elementPropertyHintUnsupported'],
    ['prop_plan/prop_again', 'duplicatePropertyName'],
  ])
  expect(inlineSchemaDiagnostics[3]?.propertyNames).toEqual(['plan', 'steps'])
})
