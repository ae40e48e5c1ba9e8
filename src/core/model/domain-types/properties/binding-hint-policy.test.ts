/*
 * Pins down which binding hints remain once the type and the role of a property have both had
 * their say, and which error code a refused pair of type and hint gets.
 */
import { expect, test } from 'vitest'
import { PropertyName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { inlineListOf, STORED_PROPERTY_TYPES } from '#fixtures/stored-types.ts'
import { BindingHintPolicy, typeRefusalError } from './binding-hint-policy.ts'
import { propertyTypeOf } from './restore-property.ts'

const listOfInline = { kind: 'list', elementType: { kind: 'inline' } }
const { inline, localizedString, primitive } = STORED_PROPERTY_TYPES

// The order of the expected hints counts, since `toEqual` compares arrays by position. For the
// list of inline values the shape leaves none and userData, the role of an element property drops
// userData, and only none remains.
test.each([
  ['ordinary', primitive, ['none', 'masterData', 'userData', 'assetDelivery']],
  ['compositeKeyMember', primitive, ['none', 'masterData', 'assetDelivery']],
  ['elementKeyMember', primitive, ['masterData']],
  ['elementProperty', listOfInline, ['none']],
  ['ordinary', inline, ['none', 'userData', 'assetDelivery']],
  ['ordinary', localizedString, ['assetDelivery']],
] as const)('hints of an %s property of type %j', (role, type, hints) => {
  expect(BindingHintPolicy.allowedHints(Result.unwrap(propertyTypeOf(type)), role)).toEqual(hints)
})

// An undefined code stands for a pair that is accepted: a primitive takes userData, so no error is
// built.
test.each([
  [inlineListOf(null), 'userData', 'inlineElementHintUnsupported'],
  [listOfInline, 'masterData', 'inlineNamedMasterDataUnsupported'],
  [listOfInline, 'assetDelivery', 'inlineListHintUnsupported'],
  [inline, 'masterData', 'inlineMasterDataScalarUnsupported'],
  [localizedString, 'none', 'localizedStringRequiresAssetDelivery'],
  [primitive, 'userData', undefined],
] as const)('%j cannot be carried by %s: %s', (type, hint, code) => {
  const error = typeRefusalError(Result.unwrap(propertyTypeOf(type)), hint, PropertyName.trusted('a'))
  expect(error?.code).toBe(code)
})
