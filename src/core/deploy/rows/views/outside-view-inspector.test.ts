import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { absentPropertyValuesOf } from './absent-property-values.ts'
import { collectBindingPropertiesOutsideDeployView } from './outside-view-inspector.ts'

const bound = (packages: ShortProject, id: string) => requirePackage(buildProject(packages), PackageId.trusted(id))

const overlayWith = (name: string) => ({ Item: { of: 'a.Item', properties: { [name]: 'int32' } } })

/** The rows are sent as d declares them, without the bonus of b. */
const packagesWith = (changes: object): ShortProject => ({
  a: { types: { Item: { properties: { price: 'int32' } } }, rows: { Item: { r: { price: 1 } } } },
  b: {
    on: ['a'],
    overlays: overlayWith('bonus'),
    changes: { 'a.Item': { r: { price: 2, ...changes } } },
    masterData: {
      Items: { model: 'shop/ItemModel', mount: 'Item', bindings: { name: 'Item.bonus', metadata: 'Item.price' } },
    },
  },
  c: { on: ['a'], overlays: overlayWith('malus') },
  d: {
    on: ['a', 'b', 'c'],
    overlays: { Item: { of: 'a.Item', properties: {} } },
    rows: { 'a.Item': { s: {} } },
  },
})

test.each([
  ['has no value', {}, { refusal: 'readsNothing', propertyNames: ['bonus'] }],
  [
    'has a value',
    { bonus: 7 },
    {
      refusal: 'valuesRefused',
      rowId: 'r',
      writerPackageName: 'b',
      deployRefusal: { code: 'hostMapping.rowValueOutsideView' },
    },
  ],
])('a binding that reads a property which is not sent is found when the row %s', (_, changes, finding) => {
  const { pkg, project } = bound(packagesWith(changes), 'b')
  expect([...collectBindingPropertiesOutsideDeployView(pkg, project)]).toMatchObject([
    ['md_Items', [{ typeLabel: 'Item', viewPackageName: 'd', ownerTakesViewByWriting: false, ...finding }]],
  ])
})

test('values that no declaration of the package knows are told with their rows, and those that nobody reads can go', () => {
  const { pkg, project } = bound(
    {
      a: {
        types: { Item: {} },
        authoredInstances: ['x', 'y'].map((id) => ({
          type: { packageId: 'a', domainTypeId: 'dt_Item' },
          id,
          rowKey: `row_${id}`,
          values: { prop_gone: 1, prop_bonus: 2 },
        })),
      },
      b: { on: ['a'], overlays: overlayWith('bonus') },
    },
    'a',
  )
  const item = { packageId: PackageId.trusted('a'), domainTypeId: DomainTypeId.trusted('dt_Item') }
  expect(absentPropertyValuesOf({ pkg, project }, item)).toMatchObject({
    properties: [
      { propertyId: 'prop_gone', inRows: ['x', 'y'], declaredBy: undefined },
      { propertyId: 'prop_bonus', propertyName: 'bonus', inRows: ['x', 'y'], declaredBy: { packageId: 'b' } },
    ],
    removableProperties: ['prop_gone'],
    deployViewKnown: true,
  })
})
