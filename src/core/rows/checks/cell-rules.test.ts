import { expect, test } from 'vitest'
import { MountedRow } from '#core/model/instances/mounted-row.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { PropertyValueRead } from './cell-rules.ts'

const whenRare = (requiredWhenMet: boolean) => ({
  kind: 'conditional',
  condition: { kind: 'eq', propertyName: 'grade', value: 'rare' },
  requiredWhenMet,
})

const whenSet = (propertyName: string) => ({
  kind: 'conditional',
  condition: { kind: 'isSet', propertyName },
  requiredWhenMet: true,
})

const PROJECT = buildProject({
  game: {
    types: {
      Item: {
        properties: {
          grade: 'enum common rare',
          glow: { type: 'string', requirement: whenRare(true) },
          note: { type: 'string', requirement: whenRare(false) },
          code: { type: 'string', requirement: { kind: 'always' } },
          end: 'timestamp',
          names: 'string[]',
          when: { type: 'int32', requirement: whenSet('code') },
          title: 'localizedString',
          first: { type: 'int32', requirement: whenSet('second') },
          second: { type: 'int32', requirement: whenSet('first') },
        },
      },
    },
    rows: {
      Item: {
        stone: { grade: 'common', glow: 'red' },
        gem: { grade: 'rare' },
        emptied: { grade: '', code: '', end: '', names: [], when: 5, title: {} },
        circle: { first: 1 },
      },
    },
  },
})

function readOf(rowId: string, propertyName: string) {
  const bound = requirePackage(PROJECT, PackageId.trusted('game'))
  const { effectiveProperties } = bound.requireTypeResolution(bound.pkg, DomainTypeId.trusted('dt_Item')).resolved
  const record = bound.pkg.authoredInstances.toArray().find(({ id }) => id === rowId)
  const property = effectiveProperties.ordered.find(({ name }) => name === propertyName)
  if (record === undefined || property === undefined) throw new Error(`No ${propertyName} of ${rowId}`)
  const row = MountedRow.of(record)
  return {
    value: PropertyValueRead.effectiveValue(row, property.id, effectiveProperties),
    mayLack: PropertyValueRead.isAbsenceNormal(property, row, effectiveProperties),
  }
}

test.each([
  ['an id', 'gem', 'id', { value: 'gem', mayLack: false }],
  ['a property that does not apply, whatever is stored', 'stone', 'glow', { value: undefined, mayLack: true }],
  ['a property that is required here', 'gem', 'glow', { value: undefined, mayLack: false }],
  ['a property that applies but is optional', 'gem', 'note', { value: undefined, mayLack: true }],
  ['a property that every row needs', 'gem', 'code', { value: undefined, mayLack: false }],
  ['a choice that was emptied', 'emptied', 'grade', { value: undefined, mayLack: true }],
  ['a time that was emptied', 'emptied', 'end', { value: undefined, mayLack: true }],
  ['a text that is meant to be empty', 'emptied', 'code', { value: '', mayLack: false }],
  ['a list that is meant to be empty', 'emptied', 'names', { value: [], mayLack: true }],
  ['a text per language that is meant to be empty', 'emptied', 'title', { value: {}, mayLack: true }],
  ['a property whose condition nobody can decide', 'circle', 'first', { value: 1, mayLack: false }],
  [
    'a property that only applies beside a text that was emptied',
    'emptied',
    'when',
    { value: undefined, mayLack: true },
  ],
])('%s', (_, rowId, propertyName, expected) => {
  expect(readOf(rowId, propertyName)).toEqual(expected)
})
