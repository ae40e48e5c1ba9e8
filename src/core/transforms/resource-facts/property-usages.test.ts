import { expect, test } from 'vitest'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import type { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { directSourceOf, mountPathOf, type Stored } from '#fixtures/short-form/references.ts'
import { enumeratePropertyUsages, masterDataPropertyReads } from './property-usages.ts'
import { resolvePropertyUsageTarget, rowSourceUsageTarget } from './usage-targets.ts'

const properties = {
  note: 'string',
  size: 'int32',
  done: { type: 'bool', bindingHint: 'userData' },
  shop: 'ref Shop',
  parts: { elements: { count: 'int32' } },
  scores: { type: 'inline Score[]', bindingHint: 'userData' },
} as const

const boundGame = (game: ShortPackage): ProjectPackage =>
  requirePackage(
    buildProject({
      core: { types: { Base: { properties: { note: 'string' } } } },
      game: {
        on: ['core'],
        types: { Item: { properties }, Shop: { properties: { title: 'string' } }, Score: { properties } },
        overlays: { Base: { of: 'core.Base' } },
        ...game,
      },
    }),
    PackageId.trusted('game'),
  )

const typeOf = (name: string, packageId = 'game') => ({
  packageId: PackageId.trusted(packageId),
  domainTypeId: DomainTypeId.trusted(`dt_${name}`),
})

const rowsOf = (type: ReturnType<typeof typeOf>): RowSourceCoordinate => ({ kind: 'ordinary', type })

/** Of a property on the rows of a type, and of the same property on the declaration of the package. */
function usagesOf(game: ShortPackage, name: string, typeName = 'Item') {
  const bound = boundGame(game)
  const propertyId = PropertyId.trusted(`prop_${name}`)
  const byDeclaration = resolvePropertyUsageTarget(bound, typeOf(typeName).domainTypeId, propertyId)
  const { property, target } = Result.unwrap(byDeclaration)
  const rows = rowsOf(bound.requireTypeResolution(bound.pkg, typeOf(typeName).domainTypeId).canonicalType ?? typeOf(''))
  return [rowSourceUsageTarget(bound, rows, propertyId), target].map((asked) =>
    enumeratePropertyUsages(bound, undefined, asked, property).map(
      ({ ownerPackageId, resourceKind, location, ...usage }) => usage,
    ),
  )
}

const items = (more: object = {}) => ({ model: 'shop/ItemModel', mount: 'Item', ...more })
const purchases = (more: object = {}) => ({ model: 'shop/Purchase', mount: 'Item', ...more })

const shopTitle: Stored = {
  kind: 'domainProperty',
  source: {
    scopes: [],
    terminal: {
      kind: 'idRef',
      refChain: [{ refPropertyId: 'prop_shop', targetMountPath: mountPathOf('Shop') }],
      propertyId: 'prop_title',
    },
  },
}

const membership = { kind: 'arrayMembership', targetMountPath: mountPathOf('Item'), targetKeyPropertyId: 'prop_note' }

const decodeScores = (fieldNames: readonly string[]): Stored => ({
  kind: 'modelArrayDecode',
  targetMountPath: mountPathOf('Item'),
  targetPropertyId: 'prop_scores',
  fieldMappings: fieldNames.map((fieldName) => ({ fieldName, targetPropertyId: 'prop_size' })),
})

const read = { kind: 'bindingRead', determination: 'determined', source: { kind: 'structural' } }
const written = { kind: 'bindingWrite', determination: 'determined' }
const scope = { kind: 'mountScope', determination: 'determined' }

test.each<[string, ShortPackage, [property: string, type?: string], readonly object[]]>([
  [
    'a binding and a program',
    {
      masterData: {
        Items: items({
          bindings: { name: 'Item.note' },
          groups: { acquireActions: { action: 'KvxShop:Acquire', request: { itemName: 'Item.note' } } },
        }),
      },
    },
    ['note'],
    [
      { ...read, resourceId: 'md_Items', kvxPropertyName: 'name' },
      {
        ...read,
        resourceId: 'md_Items',
        kvxPropertyName: 'itemName',
        actionProperty: 'acquireActions',
        actionPropertyIndex: 0,
      },
    ],
  ],
  [
    'a reference on the way to a value',
    { masterData: { Items: items({ bindings: { name: shopTitle } }) } },
    ['shop'],
    [{ ...read, resourceId: 'md_Items', kvxPropertyName: 'name' }],
  ],
  [
    'a list with a read element',
    { masterData: { Parts: items({ mount: 'Item/parts', bindings: { bundleSize: 'Item/parts.count' } }) } },
    ['parts'],
    [{ ...read, resourceId: 'md_Parts', kvxPropertyName: 'bundleSize' }],
  ],
  [
    'a list whose elements are the rows',
    { masterData: { Parts: items({ mount: 'Item/parts' }) } },
    ['parts'],
    [
      {
        kind: 'bindingRead',
        determination: 'undetermined',
        resourceId: 'md_Parts',
        unresolvedMountPath: mountPathOf('Item/parts'),
      },
    ],
  ],
  [
    'a flag and a key of rows',
    {
      userData: {
        Flag: purchases({ existencePropertyId: 'prop_done' }),
        Members: purchases({
          projectionBindings: [{ ...membership, parameterName: 'names', targetPropertyId: 'prop_done' }],
        }),
      },
    },
    ['done'],
    [
      { ...written, resourceId: 'ud_Flag', source: { kind: 'existence' } },
      { ...written, resourceId: 'ud_Members', kvxPropertyName: 'names', source: { kind: 'arrayMembership' } },
    ],
  ],
  [
    'a property of decoded elements, once',
    { userData: { Scores: purchases({ bindings: { values: decodeScores(['first', 'second']) } }) } },
    ['size', 'Score'],
    [{ ...written, resourceId: 'ud_Scores', kvxPropertyName: 'values', source: { kind: 'decodeTarget' } }],
  ],
  [
    'the reference that ties rows to a parent',
    {
      masterData: {
        Top: items({ mount: 'Score' }),
        Shops: items({ mount: 'Shop', parent: 'Top' }),
        Items: items({ parent: 'Shops' }),
      },
    },
    ['shop'],
    [{ ...scope, resourceId: 'md_Items', ancestor: { resourceId: 'md_Shops', typeName: 'Shop' } }],
  ],
  [
    'the reference that makes one entry for each row',
    {
      masterData: {
        Shops: items({
          mount: 'Shop',
          rowSelection: { kind: 'fkFanout', childDomainTypeId: 'dt_Item', fkPropertyId: 'prop_shop' },
        }),
      },
    },
    ['shop'],
    [{ ...scope, resourceId: 'md_Shops', ancestor: { resourceId: 'md_Shops', typeName: 'Shop' } }],
  ],
  [
    'the actions that a resource sets in its place',
    {
      types: { Reward: { properties: { acquireActions: 'acquireAction[]' } } },
      masterData: { Items: items({ mount: 'Reward', groups: { acquireActions: { action: 'KvxShop:Acquire' } } }) },
    },
    ['acquireActions', 'Reward'],
    [
      {
        kind: 'bindingRead',
        determination: 'determined',
        resourceId: 'md_Items',
        kvxPropertyName: 'acquireActions',
        source: { kind: 'actionProgram' },
        actionProperty: 'acquireActions',
        actionPropertyIndex: 0,
      },
    ],
  ],
  [
    'an expression',
    {
      masterData: {
        Items: items({
          mount: 'Shop',
          bindings: {
            bundleSize: { kind: 'expression', expression: 'SUM("dt_Item", "prop_size")', inlineElements: [] },
          },
        }),
      },
    },
    ['size'],
    [{ kind: 'expression', determination: 'determined', resourceId: 'md_Items' }],
  ],
  ['nothing of another type', { masterData: { Items: items({ bindings: { name: 'Base.note' } }) } }, ['note'], []],
])('a property is used by %s', (_, game, [property, type], expected) => {
  const [onRows, onDeclaration] = usagesOf(game, property, type)
  expect(onRows).toMatchObject(expected)
  expect(onRows).toHaveLength(expected.length)
  expect(onDeclaration).toEqual(onRows)
})

test('a mount on a type of a package that is gone may use its properties', () => {
  const bound = boundGame({ userData: { Lost: { model: 'shop/Purchase', mount: 'gone.Relic' } } })
  const note = { id: PropertyId.trusted('prop_note'), type: { kind: 'primitive', primitiveType: 'string' } } as const
  const usagesOn = (typeName: string) =>
    enumeratePropertyUsages(
      bound,
      undefined,
      rowSourceUsageTarget(bound, rowsOf(typeOf(typeName, 'gone')), note.id),
      note,
    )
  expect(usagesOn('Relic')).toEqual([
    {
      ownerPackageId: 'game',
      resourceKind: 'userData',
      resourceId: 'ud_Lost',
      location: { service: 'shop', modelName: 'Purchase' },
      kind: 'bindingRead',
      determination: 'undetermined',
      unresolvedMountPath: mountPathOf('gone.Relic'),
    },
  ])
  expect(usagesOn('Other')).toEqual([])
})

test('a read through a resource of a package that is gone is left open', () => {
  const { terminal } = directSourceOf('Base.note')
  const scopes = [
    { kind: 'dependencyResource', sourcePackageId: 'gone', resourceKind: 'masterData', resourceId: 'md_x' },
  ]
  const bindings = { name: { kind: 'domainProperty', source: { scopes, terminal } } }
  const [onRows] = usagesOf({ masterData: { Items: items({ bindings }) } }, 'note', 'Base')
  expect(onRows).toEqual([
    {
      kind: 'bindingRead',
      determination: 'undetermined',
      resourceId: 'md_Items',
      parameterName: 'name',
      unresolvedMountPath: mountPathOf('Base'),
    },
  ])
})

test('a deployment asks for the master data of some packages, whichever declaration they read', () => {
  const { project, pkg } = boundGame({
    masterData: { Bases: items({ mount: 'Base', bindings: { name: 'Base.note' } }) },
  })
  const note = { id: PropertyId.trusted('prop_note'), type: { kind: 'primitive', primitiveType: 'string' } } as const
  const base = typeOf('Base', 'core')
  expect(masterDataPropertyReads(project, base, [...project])(note)).toBe(true)
  expect(masterDataPropertyReads(project, typeOf('Item'), [pkg])(note)).toBe(false)
  expect(masterDataPropertyReads(project, base, [])(note)).toBe(false)
})

test('an overlay reads the rows of a resource through the transform that it lays over its actions', () => {
  const argument = { parameterName: 'count', source: { kind: 'domainProperty', propertyId: 'prop_size' } }
  const invocation = {
    target: { kind: 'selected', transformPackageId: 'event', transformId: 'at_gift' },
    arguments: [argument],
  }
  const actionPropertyTransforms = [{ targetPropertyId: 'prop_reward', mode: 'replace', invocation }]
  const project = buildProject({
    core: {
      types: { Quest: { properties: { reward: 'acquireAction[]', size: 'int32', note: 'string' } } },
      masterData: {
        Quests: {
          model: 'shop/ItemModel',
          mount: 'Quest',
          groups: { acquireActions: { kind: 'domainProperty', source: directSourceOf('Quest.reward') } },
        },
      },
    },
    event: { on: ['core'], overlays: { Quest: { of: 'core.Quest', actionPropertyTransforms } } },
  })
  const isRead = masterDataPropertyReads(project, typeOf('Quest', 'core'), [...project])
  const properties = ['size', 'note'].map((name) => PropertyId.trusted(`prop_${name}`))
  expect(properties.map((id) => isRead({ id, type: { kind: 'primitive', primitiveType: 'int32' } }))).toEqual([
    true,
    false,
  ])
})

test.each([
  ['Gone', 'note', { kind: 'domainTypeNotFound', domainTypeId: 'dt_Gone' }],
  ['Item', 'gone', { kind: 'propertyNotFound', propertyId: 'prop_gone' }],
])('no uses are looked for of %s.%s', (type, property, error) => {
  const target = resolvePropertyUsageTarget(
    boundGame({}),
    typeOf(type).domainTypeId,
    PropertyId.trusted(`prop_${property}`),
  )
  expect(target).toEqual(Result.failure(error))
})
