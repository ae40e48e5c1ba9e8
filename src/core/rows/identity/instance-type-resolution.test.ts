import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import { unmappedOwnerTypesReadByAggregates } from './aggregate-row-types.ts'
import { InstanceTypeResolution, unresolvedRowTypeOf } from './instance-type-resolution.ts'

const GAME = PackageId.trusted('game')
const rows = { 'base.Item': { sword: {} } }
const overlay: ShortPackage = { on: ['base'], overlays: { Gear: { of: 'base.Item' } } }
const base: ShortPackage = { types: { Item: {} } }

test('rows are read under the declaration of their own package, with what it changes in other rows last', () => {
  const project = buildProject({
    base: { ...base, rows: { Item: { axe: {} } } },
    game: { ...overlay, rows, changes: { 'base.Item': { axe: { price: 1 } } } },
  })
  const { pkg } = requirePackage(project, GAME)
  const [sword, axe] = [...InstanceTypeResolution.resolveInstances(pkg, project, 'all')]
  expect(sword).toMatchObject({
    instance: { id: 'sword' },
    resolution: {
      kind: 'resolved',
      context: {
        canonicalRef: { packageId: 'base', typeName: 'Item', domainTypeId: 'dt_Item' },
        definitionRef: { packageId: 'game', typeName: 'Gear', domainTypeId: 'dt_Gear' },
        snapshot: { resolved: { name: 'Gear' } },
      },
    },
  })
  expect(axe).toMatchObject({ instance: { sourceInstanceId: 'axe' }, resolution: sword?.resolution ?? {} })
  expect([...InstanceTypeResolution.resolveInstances(pkg, project, 'authored')]).toHaveLength(1)
})

test.each<[string, ShortProject, string]>([
  ['its package is no dependency', { base, game: { rows } }, 'ownerOutsideDependencies'],
  ['its package lacks it', { base: {}, game: { on: ['base'], rows } }, 'ownerDeclaresNoType'],
  ['overlays compete', { base, one: overlay, two: overlay, game: { on: ['one', 'two'], rows } }, 'ambiguous'],
])('the type of a row does not resolve when %s', (_, packages, kind) => {
  const project = buildProject(packages)
  const { pkg } = requirePackage(project, GAME)
  const [row] = [...InstanceTypeResolution.resolveInstances(pkg, project, 'authored')]
  if (row === undefined || row.resolution.kind === 'resolved') throw new Error('The type must not resolve')
  expect(unresolvedRowTypeOf(row.resolution.kind, pkg, row.instance.type, project)).toBe(kind)
})

test('an aggregation reads rows of types that no resource has to bring along', () => {
  const sumOf = (type: string) => ({
    kind: 'expression',
    expression: `SUM("dt_${type}", "prop_price")`,
    inlineElements: [],
  })
  const project = buildProject({
    base,
    game: {
      ...overlay,
      types: { Shop: {}, Price: {}, Unread: {} },
      masterData: {
        Items: { model: 'shop/ItemModel', mount: 'Shop', bindings: { name: sumOf('Gear') } },
        Others: { model: 'shop/ItemModel', mount: 'base.Item', bindings: { name: sumOf('Price') } },
      },
    },
  })
  const { pkg } = requirePackage(project, GAME)
  expect(unmappedOwnerTypesReadByAggregates({ pkg, project })).toEqual(new Set(['base/dt_Item']))
})
