import { expect, test } from 'vitest'
import { DomainTypeSnapshotReader } from '#core/model/compiled-types/snapshot-reader.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { evaluateExistencePropertyIssue } from './existence-property.ts'

test.each([
  ['a flag', 'Item', 'owned', undefined],
  ['a number', 'Item', 'count', { kind: 'propertyNotBool', propertyName: 'count' }],
  ['a property that the rows lack', 'Item', 'gone', { kind: 'propertyNotFound' }],
  ['a flag of rows that are gone', 'Gone', 'owned', expect.objectContaining({ kind: 'mountUnresolved' })],
  ['a flag of no rows', undefined, 'owned', { kind: 'mountMissing' }],
])('whether the player has the record is told by %s', (_, mount, property, expected) => {
  const project = buildProject({
    game: {
      types: { Item: { properties: { owned: 'bool', count: 'int32' } } },
      userData: { Purchases: { model: 'shop/Purchase', mount } },
    },
  })
  const [pkg] = project
  const [resource] = pkg?.userDataResources ?? []
  if (pkg === undefined || resource === undefined) throw new Error('the fixture has no purchases')
  const scope = DomainTypeSnapshotReader.forStructure(project).scopeFor(pkg)
  expect(evaluateExistencePropertyIssue(resource, PropertyId.trusted(`prop_${property}`), scope)).toEqual(expected)
})
