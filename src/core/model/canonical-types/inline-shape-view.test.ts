/*
 * Checks the editor's view of inline values on one small project: Price holds a Coin and can be
 * shown, while Loot holds a Pouch whose list cannot.
 */
import { expect, test } from 'vitest'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { type InlineShapeView, resolveInlineAssetShapeView } from './inline-shape-view.ts'

const project = buildProject({
  base: {
    types: {
      Price: { properties: { amount: 'int32', coin: 'inline Coin' } },
      Coin: { properties: { name: 'string' } },
      Loot: { properties: { coin: 'inline Pouch' } },
      Pouch: { properties: { coins: 'string[]' } },
    },
  },
})

const viewOf = (type: string) =>
  resolveInlineAssetShapeView({
    project,
    catalog: smallCatalog,
    type: { kind: 'inline', targetTypeId: DomainTypeId.trusted(`dt_${type}`) },
    declaringPackageId: PackageId.trusted('base'),
  })

/**
 * A nested value becomes a pair of type name and members, a plain one its property name, so the
 * result mirrors the depth of the shape.
 */
const namesOf = ({ typeName, members }: InlineShapeView): unknown => [
  typeName,
  members.map(({ property, nested }) => (nested ? namesOf(nested) : property.name)),
]

test('an editor sees the members of a value at every depth', () => {
  const found = viewOf('Price')
  // The id comes first on both levels although the fixture does not list it.
  expect(found.kind === 'representable' && namesOf(found.shape)).toEqual([
    'Price',
    ['id', 'amount', ['Coin', ['id', 'name']]],
  ])
  // A second call must give the identical object, which proves that the outcome is remembered.
  expect(viewOf('Price')).toBe(found)
})

test('a refusal names the members on the way to the fault', () => {
  const found = viewOf('Loot')
  expect(found).toMatchObject({ kind: 'refused', refusal: { kind: 'memberKindUnsupported', memberKind: 'list' } })
  // The path holds both the member of Loot and the list inside Pouch, outermost first.
  expect(found.kind === 'refused' && found.memberPath.map(({ name }) => name)).toEqual(['coin', 'coins'])
})
