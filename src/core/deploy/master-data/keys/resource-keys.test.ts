import { expect, test } from 'vitest'
import { buildRoot, tracedRoot } from '#fixtures/built-master-data.ts'
import type { ShortPackage } from '#fixtures/project-builder.ts'

const keyOf = (parameterName: string) => ({ parameterName, kind: 'resourceKey' })

/** A level for each item, and rates whose action gives experience of the level that they refer to. */
const shop = (rate: { readonly mount?: string }, core: Partial<ShortPackage> = {}): ShortPackage => ({
  types: {
    Item: { properties: { level: 'string' } },
    Offer: { properties: { item: 'ref Item' } },
    ...core.types,
  },
  rows: {
    Item: { sword: { level: 'fast' }, axe: { level: 'slow' } },
    Offer: { first: { item: 'sword' } },
    ...core.rows,
  },
  masterData: {
    Experience: { model: 'experience/Namespace', bindings: { name: 'static "xp"' } },
    Levels: {
      model: 'experience/ExperienceModel',
      parent: 'Experience',
      mount: 'Item',
      bindings: { name: 'Item.level' },
    },
    Exchange: { model: 'exchange/Namespace', bindings: { name: 'static "shop"' } },
    Rates: {
      model: 'exchange/RateModel',
      parent: 'Exchange',
      ...rate,
      bindings: { name: rate.mount === undefined ? 'static "rate"' : `${rate.mount}.id` },
      resourceLinks: { resourceRef: { kind: 'local', resourceKind: 'masterData', resourceId: 'md_Levels' } },
      groups: {
        acquireActions: {
          action: 'KvxExperience:AddExperienceByUserId',
          request: {
            experienceValue: 'static 10',
            userId: 'static "{userId}"',
            propertyId: 'static "p"',
            namespaceName: keyOf('namespaceName'),
            experienceName: keyOf('experienceName'),
          },
        },
      },
    },
  },
})

const requestsOf = ({ result: { json } }: ReturnType<typeof tracedRoot>) =>
  (json.rateModels as readonly { readonly acquireActions: readonly { readonly request: string }[] }[]).map(
    ({ acquireActions: [action] }) => JSON.parse(action?.request ?? ''),
  )

const FIXED = { experienceValue: 10, userId: '{userId}', propertyId: 'p' }

test('a request gets the keys of the row that it shows, those of parents too', () => {
  const build = tracedRoot(shop({ mount: 'Item' }), 'Exchange')
  expect(requestsOf(build)).toEqual([
    { ...FIXED, namespaceName: 'xp', experienceName: 'fast' },
    { ...FIXED, namespaceName: 'xp', experienceName: 'slow' },
  ])
  expect(build.result.warnings).toEqual([])
})

test('a key that all rows share needs no row', () => {
  const rows = { Item: { sword: { level: 'fast' }, axe: { level: 'fast' } } }
  const build = tracedRoot(shop({}, { rows }), 'Exchange')
  expect(requestsOf(build)).toEqual([{ ...FIXED, namespaceName: 'xp', experienceName: 'fast' }])
})

test('one key that cannot be matched takes the others with it', () => {
  const build = tracedRoot(shop({ mount: 'Offer' }), 'Exchange')
  expect(requestsOf(build)).toEqual([FIXED])
  expect(build.result.warnings).toMatchObject([
    { kind: 'resourceKeyResolutionSkipped', reason: 'entryTypeMismatch', rowId: 'first', keyName: 'experienceName' },
    { kind: 'actionRequestIssue' },
    { kind: 'actionRequestIssue' },
  ])
})

test('a resource without rows cannot choose between keys', () => {
  expect(buildRoot(shop({}), 'Exchange')).toMatchObject({
    kind: 'refused',
    error: {
      code: 'masterDataBuild.unmountedBindingUnsupported',
      context: { resourceRef: 'absolute:core:masterData:md_Rates', parameterName: 'experienceName' },
    },
  })
})

/** A mission group that sends its messages through a gateway. */
const missions = (bindings: Record<string, string>, zuqMounts: readonly object[] = []): ShortPackage => ({
  masterData: {
    Gateway: { model: 'gateway/Namespace', bindings: { name: 'static "door"' } },
    Enhance: { model: 'enhance/Namespace', bindings: { name: 'static "forge"' } },
    Rate: {
      model: 'enhance/RateModel',
      parent: 'Enhance',
      bindings: { name: 'static "rate"', ...bindings },
      resourceLinks: { zuqMounts },
    },
    Inventory: { model: 'inventory/Namespace', bindings: { name: 'static "bags"' } },
    Bag: { model: 'inventory/InventoryModel', parent: 'Inventory', bindings: { name: 'static "bag"' } },
  },
})

const NAME = 'zuq:kvx:{region}:{ownerId}:inventory:bags:model:bag'

test.each<[string, ShortPackage, string | undefined, object[]]>([
  [
    'is put together from its keys',
    missions({
      'targetInventoryModelId.{namespaceName}': 'static "bags"',
      'targetInventoryModelId.{inventoryName}': 'static "bag"',
    }),
    NAME,
    [],
  ],
  [
    'is taken from the resource on which the field is mounted',
    missions({ 'targetInventoryModelId.{inventoryName}': 'static "old"' }, [
      {
        parameterName: 'targetInventoryModelId',
        mountedResourceId: 'md_Bag',
        keyMappings: [
          { zuqKeyName: 'namespaceName', sourceKeyName: 'namespaceName' },
          { zuqKeyName: 'inventoryName', sourceKeyName: 'inventoryName' },
        ],
      },
    ]),
    NAME,
    [],
  ],
  [
    'is left out when a key is missing; the own namespace is that of another service',
    missions({ 'targetInventoryModelId.{inventoryName}': 'static "bag"' }),
    undefined,
    [{ kind: 'zuqAssemblySkipped', reason: 'zuqKeysMissing', keyNames: ['namespaceName'] }],
  ],
])('the name of a resource %s', (_, core, name, warnings) => {
  const { json, warnings: told } = tracedRoot(core, 'Enhance').result
  expect(json.rateModels).toMatchObject([{ name: 'rate' }])
  expect((json.rateModels as readonly { readonly targetInventoryModelId?: string }[])[0]?.targetInventoryModelId).toBe(
    name,
  )
  expect(told.filter(({ kind }) => kind.startsWith('zuq'))).toMatchObject(warnings)
})
