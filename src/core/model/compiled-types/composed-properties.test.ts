import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import type { ShortProperty } from '#fixtures/short-form/types.ts'
import { ComposedPropertyCollection, collectContributedProperties } from './composed-properties.ts'

const overlay = (of: string, properties: Readonly<Record<string, ShortProperty>> = {}): ShortPackage => ({
  on: ['base', ...(of.startsWith('base') ? [] : ['season'])],
  overlays: { Item: { of, properties } },
})

/** The type as each of the packages sees it. */
function itemsOf(project: Project, ...packageIds: readonly string[]): readonly ResolvedType[] {
  return packageIds.flatMap((id) => {
    const pkg = project.packages.toArray().find((other) => other.id === id)
    return pkg === undefined
      ? []
      : Array.from(project.typeIndex.resolvedTypesInPackage(pkg).values(), ({ resolved }) => resolved)
  })
}

const base: ShortPackage = { types: { Item: { properties: { price: 'int32' } } } }
/** Has the name of another property. */
const otherPrice = { type: 'string', id: 'prop_cost' }
const otherBonus = { type: 'string', id: 'prop_other' }

test.each<[string, Readonly<Record<string, ShortPackage>>, readonly string[], object]>([
  [
    'a new property is added',
    { a: overlay('base.Item', { bonus: 'int32' }), b: overlay('base.Item', { rate: 'int32' }) },
    ['rate of b'],
    [],
  ],
  [
    'a property that both took over from one overlay is there already',
    { season: overlay('base.Item', { bonus: 'int32' }), a: overlay('season.Item'), b: overlay('season.Item') },
    [],
    [],
  ],
  [
    'a property id that another declaration has already is a conflict',
    { a: overlay('base.Item', { bonus: 'int32' }), b: overlay('base.Item', { bonus: 'int32' }) },
    [],
    [
      {
        kind: 'identityPropertyDeclarationConflict',
        claims: [{ propertyId: 'prop_bonus' }, { propertyId: 'prop_bonus' }],
      },
    ],
  ],
  [
    'a name that another property has already is a conflict',
    { a: overlay('base.Item', { bonus: 'int32' }), b: overlay('base.Item', { bonus: otherBonus }) },
    [],
    [{ kind: 'identityPropertyNameConflict', claims: [{ propertyId: 'prop_bonus' }, { propertyId: 'prop_other' }] }],
  ],
  [
    'a property that only the elected declaration replaced is a conflict, or the class would lose it',
    {
      season: overlay('base.Item', { bonus: 'int32' }),
      a: overlay('season.Item', { bonus: otherBonus }),
      b: overlay('season.Item'),
    },
    [],
    [{ kind: 'identityPropertyNameConflict', claims: [{ propertyId: 'prop_other' }, { propertyId: 'prop_bonus' }] }],
  ],
  ...['a', 'b'].map((replacing): [string, Record<string, ShortPackage>, string[], object[]] => [
    `a property of the root that only ${replacing} replaced is a conflict`,
    { a: overlay('base.Item'), b: overlay('base.Item'), [replacing]: overlay('base.Item', { price: otherPrice }) },
    [],
    [{ kind: 'identityPropertyNameConflict' }],
  ]),
])('%s', (_, overlays, added, conflicts) => {
  const [elected, other] = itemsOf(buildProject({ base, ...overlays }), 'a', 'b')
  if (elected === undefined || other === undefined) throw new Error('both packages have the type')
  const contributed = collectContributedProperties(elected, [other, elected])
  expect(
    contributed.properties.map(({ property, declaringType }) => `${property.name} of ${declaringType.packageId}`),
  ).toEqual(added)
  expect(contributed.contributedDeclarations).toEqual(added.length === 0 ? [] : [other.host])
  expect(contributed.conflicts).toMatchObject(conflicts)
})

test('of two overlays that contradict each other the one of the smaller package id contributes', () => {
  const [elected, ...others] = itemsOf(
    buildProject({
      base,
      c: overlay('base.Item', { bonus: 'string' }),
      b: overlay('base.Item', { bonus: 'int32' }),
      a: overlay('base.Item'),
    }),
    'a',
    'c',
    'b',
  )
  if (elected === undefined) throw new Error('the package has the type')
  expect(collectContributedProperties(elected, others)).toMatchObject({
    properties: [{ origin: 'contributed', declaringType: { packageId: 'b' } }],
    conflicts: [{ claims: [{ declaration: { packageId: 'b' } }, { declaration: { packageId: 'c' } }] }],
  })
})

test('a composed type shows its own properties, then the contributed ones', () => {
  const [elected, other] = itemsOf(
    buildProject({ base, a: overlay('base.Item'), b: overlay('base.Item', { rate: 'int32' }) }),
    'a',
    'b',
  )
  if (elected === undefined || other === undefined) throw new Error('both packages have the type')
  const { properties } = collectContributedProperties(elected, [other])
  const composed = new ComposedPropertyCollection(elected.properties, properties)
  expect(composed.effective.ordered.map(({ name }) => name)).toEqual(['id', 'price', 'rate'])
  expect(composed.requireDeclaringType(PropertyId.trusted('prop_rate'))).toEqual(other.host)
  expect(new ComposedPropertyCollection(elected.properties, []).effective).toBe(elected.properties.effective)
})
