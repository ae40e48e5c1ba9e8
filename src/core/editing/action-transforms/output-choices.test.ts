/*
 * Checks what is offered and what is filled in while the output of a transform is edited: first
 * mappings, changes of action, resource, fields and conditions, and imports of resources. Tests
 * that need real fields take them from an action of the real catalog, pass a small output or list
 * to one function and look at what comes back. Where whole lists are compared, the order of the
 * mappings counts too. The shared constants are never changed, so the tests do not depend on each
 * other.
 */
import { expect, test } from 'vitest'
import { OutputParameterMapping } from '#core/model/action-transforms/output-mapping.ts'
import type { TransformCondition } from '#core/model/action-transforms/transform-condition.ts'
import { ActionTransformParameterCollection } from '#core/model/action-transforms/transform-parameter.ts'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import { OutputMappingLeaf } from '#core/transforms/requests/mapping-leaf.ts'
import { KvxActionName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { TransformParameterName } from '#core/values/names/names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import type { ParameterType } from '#core/values/types/property-type.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { changeConditionOperator } from './condition-changes.ts'
import { groupOutputMappingsByTopLevel } from './mapping-groups.ts'
import { mappingKindOffers } from './mapping-kinds.ts'
import { resourceOptionsOf, TransformResourceImports } from './resource-imports.ts'
import {
  mappingsOfParts,
  startOutput,
  withAction,
  withNamedParameters,
  withoutField,
  withoutOutputResource,
} from './start-output.ts'

const ACQUIRE = KvxActionName.trusted('KvxInventory:AcquireSimpleItemsByUserId')
const path = BindingParameterPath.trusted
const sourceParameter = TransformParameterName.trusted('level')

const number: ParameterType = { kind: 'primitive', primitiveType: 'int32' }
const choice: ParameterType = { kind: 'enum', values: ['easy', 'hard'] }

// Each row gives the parameter's present type, the condition before, the operator that is picked
// and the result. An undefined result means that there is no changed condition to store. In the
// third row 3 is not among the enum's values, so the operator is taken but the value goes back to
// null.
test.each([
  ['a number gets another comparison', number, { operator: 'eq', value: 3 }, 'gte', { operator: 'gte', value: 3 }],
  ['a value is still to be written', number, { operator: 'eq', value: null }, 'gt', { operator: 'gt', value: null }],
  ['the parameter has another type now', choice, { operator: 'eq', value: 3 }, 'neq', { operator: 'neq', value: null }],
  ['choices have no order', choice, { operator: 'eq', value: 'easy' }, 'gt', undefined],
  ['nothing changes', number, { operator: 'eq', value: 3 }, 'eq', undefined],
  ['the parameter is gone', undefined, { operator: 'eq', value: 3 }, 'neq', undefined],
] as const)('%s', (_, type, condition, operator, expected) => {
  const before: TransformCondition = { sourceParameter, ...condition }
  // The source parameter is added on both sides, because a change of operator must keep it. Rows
  // without a result compare with plain undefined.
  expect(changeConditionOperator(before, type, operator)).toEqual(expected && { sourceParameter, ...expected })
})

test('a new output fills only what nobody has to decide', () => {
  // Parameter mappings without a sourceParameter are still open: somebody has to pick the
  // parameter. Only userId is complete at once, with its placeholder, and the list already has the
  // fields of element 0.
  expect(startOutput(ACQUIRE, realCatalog).parameterMappings).toEqual([
    { kind: 'parameter', parameterName: 'namespaceName' },
    { kind: 'parameter', parameterName: 'inventoryName' },
    { kind: 'placeholder', parameterName: 'userId', value: '{userId}' },
    { kind: 'parameter', parameterName: 'acquireCounts[0].itemName' },
    { kind: 'parameter', parameterName: 'acquireCounts[0].count' },
  ])
})

test('a list begins with an element, also when nothing in it is required', () => {
  const { parameterMappings } = startOutput(KvxActionName.trusted('KvxMission:ResetCounterByUserId'), realCatalog)
  // Looks for this one mapping only, so other fields of the action may come and go without
  // breaking the test.
  expect(parameterMappings).toContainEqual({ kind: 'parameter', parameterName: 'scopes[0].scopeType' })
})

// Indexes have to stay without gaps, so the elements behind a removed one move up.
test('an element goes with the last of its fields', () => {
  const mappings = ['scopes[0].scopeType', 'scopes[1].scopeType', 'scopes[1].resetType', 'counterName'].map((name) =>
    OutputParameterMapping.parameter(path(name)),
  )
  const namesWithout = (name: string) => withoutField(mappings, path(name)).map(({ parameterName }) => parameterName)
  // Element 0 had only this field and disappears with it; both fields of element 1 therefore
  // become fields of scopes[0].
  expect(namesWithout('scopes[0].scopeType')).toEqual(['scopes[0].scopeType', 'scopes[0].resetType', 'counterName'])
  // Element 1 still has its scopeType, so it stays and nothing is renumbered.
  expect(namesWithout('scopes[1].resetType')).toEqual(['scopes[0].scopeType', 'scopes[1].scopeType', 'counterName'])
})

test('without its resource an output has fields to fill again', () => {
  // The resource and its key mapping replace what a new output has, which leaves namespaceName as
  // the only mapping.
  const output = {
    ...startOutput(ACQUIRE, realCatalog),
    resourceRef: ResourceRef.local('masterData', MasterDataResourceId.trusted('md_Shop')),
    parameterMappings: [{ kind: 'resourceKey' as const, parameterName: path('namespaceName') }],
  }
  // The resource key has no meaning without the resource. Its field stays in the list as an open
  // parameter mapping instead of vanishing, and the reference itself is gone.
  expect(withoutOutputResource(output)).toEqual({
    kind: 'direct',
    actionName: ACQUIRE,
    parameterMappings: [OutputParameterMapping.parameter(path('namespaceName'))],
    conditions: [],
  })
})

test('fields take the parameter that is called like them, when it fits', () => {
  // Both parameters are int32. The one called count fits the field of that name inside the list
  // element, while itemName matches by name but not by type.
  const parameters = ActionTransformParameterCollection.of(
    ['count', 'itemName'].map((name) => ({
      name: TransformParameterName.trusted(name),
      description: '',
      type: number,
      required: true,
    })),
  )
  const { parameterMappings } = withNamedParameters(startOutput(ACQUIRE, realCatalog), { parameters }, realCatalog)
  // Open mappings have no sourceParameter key at all, so the filter leaves just those that were
  // given a parameter.
  expect(parameterMappings.filter((mapping) => 'sourceParameter' in mapping)).toEqual([
    { kind: 'parameter', parameterName: 'acquireCounts[0].count', sourceParameter: 'count' },
  ])
})

test('another action keeps what it takes too, and a fixed list can be filled part by part', () => {
  const output = startOutput(ACQUIRE, realCatalog)
  const parameterMappings = [
    OutputParameterMapping.static(path('inventoryName'), 'things'),
    OutputParameterMapping.static(path('acquireCounts'), [{ itemName: 'sword', count: 2 }]),
  ]
  // The action is the same one, so everything it is given can be kept. Kept mappings come first in
  // their old order, and only the missing fields are added behind them.
  const filled = withAction({ ...output, parameterMappings }, ACQUIRE, realCatalog).parameterMappings
  // The whole list is filled by one static value, so no mapping for a part such as
  // acquireCounts[0].count may be added beside it.
  expect(filled.map(({ kind, parameterName }) => `${parameterName}: ${kind}`)).toEqual([
    'inventoryName: static',
    'acquireCounts: static',
    'namespaceName: parameter',
    'userId: placeholder',
  ])
  const entry = realCatalog.getTransactionActionEntry(ACQUIRE)
  // Both lookups can come back empty; the undefined is carried along to the expectation, which
  // then fails.
  const slots = entry && Result.unwrap(realCatalog.resolveActionParameters(entry.action, entry.service.serviceName))
  const list = slots?.find(({ name }) => name === 'acquireCounts')
  // The second mapping holds the whole list. Its single element is split into one static mapping
  // for each field, with index 0 in the path.
  expect(list && mappingsOfParts(list.type, path('acquireCounts'), filled[1])).toEqual([
    { kind: 'static', parameterName: 'acquireCounts[0].itemName', value: 'sword' },
    { kind: 'static', parameterName: 'acquireCounts[0].count', value: 2 },
  ])
})

test('fields stand in the order of the request, with all lists and with what the action does not know', () => {
  const entry = realCatalog.getTransactionActionEntry(ACQUIRE)
  const slots = entry && Result.unwrap(realCatalog.resolveActionParameters(entry.action, entry.service.serviceName))
  // The names stand in another order than in the request, so that positions in the result can be
  // told from positions in this list: gone is 0, inventoryName 1 and namespaceName 2.
  const mappings = ['gone', 'inventoryName', 'namespaceName'].map((name) =>
    OutputParameterMapping.static(path(name), 1),
  )
  const groups = groupOutputMappingsByTopLevel(mappings, slots ?? [])
  // Groups follow the request while the indexes still point into the original list. acquireCounts
  // appears with no entries because it is a list; userId is neither filled nor a list and has no
  // group.
  expect(groups.map(({ topLevel, entries }) => [topLevel, entries.map(({ index }) => index)])).toEqual([
    ['namespaceName', [2]],
    ['inventoryName', [1]],
    ['acquireCounts', []],
    ['gone', [0]],
  ])
})

test('a field takes the parameters that fit it', () => {
  // p0 is the int32 parameter and p1 the enum.
  const parameters = [number, choice].map((type, index) => ({
    name: TransformParameterName.trusted(`p${index}`),
    description: '',
    type,
    required: true,
  }))
  // The schema type is the same for every target, so only the resolved mapping target decides
  // which parameters fit.
  const offersOf = (target: string) =>
    mappingKindOffers({
      transformParameters: parameters,
      schemaType: { kind: 'primitive', primitiveType: 'int64' },
      mappingTarget: OutputMappingLeaf.resolveByName(realCatalog, ACQUIRE, path(target)),
      mountableResourceRefKeys: [],
      preserveResourceKeyWhenCurrent: true,
    })
  expect(offersOf('acquireCounts[0].count').compatibleParams.map(({ name }) => name)).toEqual(['p0'])
  // The parameter kind stands first in the list also when it is unavailable.
  expect(offersOf('gone').availableKinds[0]).toEqual({
    status: 'unavailable',
    kind: 'parameter',
    reason: 'noCompatibleParameters',
  })
})

test('a resource of another package is imported once, and outputs can then take its keys', () => {
  // The bag belongs to the package base; game only depends on it, so the bag reaches game as a
  // dependency option and not as a local resource.
  const bag = { Bag: { model: 'inventory/Namespace', bindings: { name: 'static bag' } } }
  const project = buildProject({ base: { masterData: bag }, game: { on: ['base'] } })
  const pkg = project.getPackage(PackageId.trusted('game'))
  if (pkg === undefined) throw new Error('The project has the package')
  const { local: localResources, ofDependencies } = resourceOptionsOf(project, pkg, realCatalog)
  // Each call builds new imports from a list of references, as adding and removing give back lists
  // and not a changed object.
  const importsOf = (importedResourceRefs: readonly ResourceRef[]) =>
    new TransformResourceImports({ importedResourceRefs, localResources, dependencyResourceOptions: ofDependencies })
  const [id = ''] = importsOf([]).availableImportOptions.map((option) => option.id)
  const refs = importsOf([]).addImport(id) ?? []
  // The same reference is put in twice to show that doubles count as one import.
  const imports = importsOf([...refs, ...refs])
  expect(imports.importedKeys).toEqual([id])
  expect(imports.mountableResourceOptions.map((option) => option.id)).toEqual([id])
  // Undefined says that there is nothing to add, since the resource is imported already.
  expect(imports.addImport(id)).toBeUndefined()
  // Removing takes out both copies; one left behind would keep the resource imported.
  expect(imports.removeImport(id)).toEqual([])
})
