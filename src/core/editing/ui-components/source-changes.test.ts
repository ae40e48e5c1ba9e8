/*
 * Covers the steps from what is picked or typed in a form to a value source. Incomplete or
 * ambiguous input has to end as unset, and a complete choice as a source of the matching kind.
 */
import { expect, test } from 'vitest'
import { UiValueSource } from '#core/model/ui-components/value-source.ts'
import { DomainTypeId, DomainTypeInstanceId, PropertyId } from '#core/values/names/identifiers.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { EMPTY_BAND, pickedSource, typedSource, withBandType } from './source-changes.ts'

const picks = {
  sourceDomainTypeId: DomainTypeId.trusted('dt_Season'),
  rowId: DomainTypeInstanceId.trusted('spring'),
  propertyId: PropertyId.trusted('prop_open'),
}

// Runs once for each key of picks, leaving out that one, so each of the three is shown to be
// required.
test.each(Object.keys(picks))('a value of another row counts once all is chosen, with "%s"', (missing) => {
  expect(pickedSource({ ...picks, [missing]: undefined })).toEqual(UiValueSource.unset)
  expect(pickedSource(picks)).toEqual({ kind: 'foreignRow', ...picks })
})

/**
 * Only id, name and type are filled in, hence the cast; withBandType reads just type and id.
 */
const property = (name: string, type: PropertyType) =>
  ({ id: PropertyId.trusted(name), name, type }) as Parameters<typeof withBandType>[2][number]
const number = PropertyType.primitive('int32')
const numbers: PropertyType = { kind: 'list', elementType: number }

// One list among other properties is taken at once; with two lists there is no telling which is
// meant, so the table stays unset.
test.each([
  ['the only list of numbers', [property('one', number), property('stages', numbers)], 'stages'],
  ['none of two', [property('stages', numbers), property('levels', numbers)], undefined],
])('the bands of another type are those of %s', (_, properties, expected) => {
  // Begins with an old table and the edge that is not the default, to show that the table is
  // replaced while the edge survives.
  const before = { ...EMPTY_BAND, table: UiValueSource.property(PropertyId.trusted('old')), edge: 'lower' } as const
  expect(withBandType(before, picks.sourceDomainTypeId, properties)).toEqual({
    ...before,
    sourceDomainTypeId: 'dt_Season',
    table: expected === undefined ? UiValueSource.unset : { kind: 'property', propertyId: expected },
  })
})

test('an emptied field has no value, and 0 is one', () => {
  expect(typedSource(null)).toEqual(UiValueSource.unset)
  // 0 is falsy, so a plain truthiness check in typedSource would lose it.
  expect(typedSource(0)).toEqual({ kind: 'literal', value: 0 })
})
