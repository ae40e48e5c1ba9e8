import { expect, test } from 'vitest'
import { DomainTypeId } from '#core/values/names/identifiers.ts'
import { type ParameterType, PropertyType } from './property-type.ts'
import { classifyParameterBinding } from './property-type-binding.ts'

const item = DomainTypeId.trusted('dt_item')
const sword = DomainTypeId.trusted('dt_sword')
const int32 = PropertyType.primitive('int32')
const int64 = PropertyType.primitive('int64')

test.each<[string, PropertyType, ParameterType, 'compatible' | 'incompatible']>([
  ['a narrow number for a wide one', int32, int64, 'compatible'],
  ['a wide number for a narrow one', int64, int32, 'incompatible'],
  [
    'an enum whose values the parameter all takes',
    PropertyType.enum(['a']),
    PropertyType.enum(['a', 'b']),
    'compatible',
  ],
  [
    'an enum with a value unknown to the parameter',
    PropertyType.enum(['a', 'b']),
    PropertyType.enum(['a']),
    'incompatible',
  ],
  [
    'a reference to a type that stands for the target',
    { kind: 'ref', targetTypeId: sword },
    { kind: 'ref', targetTypeId: item },
    'compatible',
  ],
  [
    'a reference the other way round',
    { kind: 'ref', targetTypeId: item },
    { kind: 'ref', targetTypeId: sword },
    'incompatible',
  ],
  ['a reference for a text', { kind: 'ref', targetTypeId: item }, PropertyType.primitive('string'), 'compatible'],
  ['a reference for a number', { kind: 'ref', targetTypeId: item }, int32, 'incompatible'],
  ['an enum for a text', PropertyType.enum(['a']), PropertyType.primitive('string'), 'compatible'],
  ['a text for an enum', PropertyType.primitive('string'), PropertyType.enum(['a']), 'incompatible'],
  ['an action of another category', { kind: 'verifyAction' }, { kind: 'consumeAction' }, 'incompatible'],
  ['a list for a list', { kind: 'list', elementType: int32 }, { kind: 'list', elementType: int64 }, 'compatible'],
  ['a single value for a list', int32, { kind: 'list', elementType: int32 }, 'incompatible'],
  ['a list for a single value', { kind: 'list', elementType: int32 }, int32, 'incompatible'],
  ['localized text', { kind: 'localizedString' }, PropertyType.primitive('string'), 'incompatible'],
])('%s', (_, propertyType, parameterType, grade) => {
  const refCompatibility = ({ from, to }: { from?: DomainTypeId; to?: DomainTypeId }) => from === sword && to === item
  expect(classifyParameterBinding({ parameterType, propertyType, refCompatibility })).toBe(grade)
})
