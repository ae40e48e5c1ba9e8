/*
 * Walks paths through two schemas of the shipped catalog, the request of an action and the user
 * data of a model, and checks where each path ends or fails. Both schemas are resolved once, when
 * the module loads, and a failure there stops the whole run before any test.
 */
import { expect, test } from 'vitest'
import { KvxActionName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath, PropertyPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { catalogModel, realCatalog } from '#fixtures/real-catalog.ts'
import { CatalogSchemaProperty } from './schema-path.ts'

const endQuest = realCatalog.getOperationActionEntry(KvxActionName.trusted('KvxQuest:End'))
if (endQuest === undefined) throw new Error('Quests cannot be ended')
const request = Result.unwrap(realCatalog.resolveActionParameters(endQuest.action, endQuest.service.serviceName))
const progress = Result.unwrap(realCatalog.resolveResourceModelProperties(catalogModel('quest/Progress'), 'userData'))

/**
 * The functions can be taken off the object because none of them reads `this`.
 */
const { resolvePathInOwner, resolvePathString } = CatalogSchemaProperty

const steps = (path: string) => PropertyPath.fromBindingParameterPath(BindingParameterPath.trusted(path)).segments

// The owner is the model that the index led into: `rewards[1]` yields the element type, and
// `itemId` is then looked up in its properties. A path that ends at the index yields the element
// itself.
test('a path reaches a field of a list element, with the model that holds it', () => {
  const reached = Result.unwrap(resolvePathInOwner(request, steps('rewards[1].itemId')))
  expect(reached.property.name).toBe('itemId')
  expect(reached.owner?.modelName).toBe('Reward')
  expect(Result.unwrap(resolvePathInOwner(request, steps('rewards[1]'))).property.type.kind).toBe('innerModel')
})

// A list must be indexed before a path can go deeper, so `rewards.itemId` stops at the array. In
// user data `rewards` is a `modelArray`, which takes no index at all.
test.each([
  ['prizes', request, { kind: 'propertyNotFound', stepName: 'prizes', parentPath: '' }],
  ['rewards[0].count', request, { kind: 'propertyNotFound', stepName: 'count', parentPath: 'rewards[0]' }],
  ['isComplete[0]', request, { kind: 'notArray', stepName: 'isComplete', index: 0, actualKind: 'primitive' }],
  ['rewards.itemId', request, { kind: 'notInnerModel', stepName: 'rewards', actualKind: 'array' }],
  ['rewards[0]', progress, { kind: 'notArray', stepName: 'rewards', index: 0, actualKind: 'modelArray' }],
])('%s leaves the schema', (path, slots, failure) => {
  expect(resolvePathInOwner(slots, steps(path))).toEqual(Result.failure(failure))
  expect(resolvePathString(slots, BindingParameterPath.trusted(path))).toBeUndefined()
})
