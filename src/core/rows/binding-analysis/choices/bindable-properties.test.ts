/*
 * Checks which properties a master data resource is offered for binding, and in which order. Each
 * test builds a project from short notation, collects the offers for one resource and compares
 * them as texts that spell the way to the property. The cases cover references, ancestors, circles
 * and a project whose references would otherwise multiply without end.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { type BindableProperty, collectOfferedProperties } from './bindable-properties.ts'

/**
 * The resource must belong to the package game, and its id is its short name with the prefix md_.
 */
function offeredTo(resourceName: string, project: ShortProject): readonly BindableProperty[] {
  const bound = requirePackage(buildProject(project), PackageId.trusted('game'))
  const resource = bound.pkg.masterDataResources.get(MasterDataResourceId.trusted(`md_${resourceName}`))
  if (resource === undefined) throw new Error(`no resource ${resourceName}`)
  return collectOfferedProperties(resource, bound)
}

/** The way to a property: parents, references and the property itself. */
const wayOf = ({ source: { scopes, terminal } }: BindableProperty): string =>
  [
    ...scopes.map((scope) => ('parentResourceId' in scope ? scope.parentResourceId : scope.kind)),
    ...(terminal.kind === 'idRef' ? terminal.refChain.map(({ refPropertyId }) => refPropertyId) : []),
    terminal.propertyId,
  ].join(' ')

const model = 'shop/ItemModel'

test('rows, then what is behind their references, then the rows of ancestors are offered', () => {
  const offered = offeredTo('Offers', {
    base: { types: { Shop: { properties: { title: 'string' } } } },
    game: {
      on: ['base'],
      types: {
        Offer: {
          properties: {
            shop: 'ref Shop',
            price: { type: 'int32', bindingHint: 'masterData' },
            bought: { type: 'int32', bindingHint: 'userData' },
          },
        },
        Day: { properties: { date: 'timestamp' } },
      },
      masterData: {
        Days: { model, mount: 'Day' },
        Groups: { model, parent: 'Days' },
        Offers: { model, mount: 'Offer', parent: 'Groups' },
      },
    },
  })
  // The property prop_bought is missing because its hint is userData, whereas prop_price with
  // masterData is offered. Groups has no mount and offers nothing itself, but it remains a step on
  // the way to the rows of Days.
  expect(offered.map(wayOf)).toEqual([
    'id',
    'prop_shop',
    'prop_price',
    'prop_shop id',
    'prop_shop prop_title',
    'md_Groups md_Days id',
    'md_Groups md_Days prop_date',
  ])
  expect(offered[4]).toMatchObject({ sourceTypeName: 'Shop', declaringPackageId: 'base', isId: false })
  // Three of these are called id, so the key has to include the way and not just the property.
  expect(new Set(offered.map(({ identityKey }) => identityKey)).size).toBe(offered.length)
})

test('a circle of references ends where it meets a type again', () => {
  const offered = offeredTo('A', {
    game: {
      types: { A: { properties: { b: 'ref B' } }, B: { properties: { a: 'ref A' } } },
      masterData: { A: { model, mount: 'A' } },
    },
  })
  // The way from A over B back to A still lists the properties of A, but does not follow prop_b
  // from there again. That makes 'prop_b prop_a prop_b' the last one.
  expect(offered.map(wayOf)).toEqual([
    'id',
    'prop_b',
    'prop_b id',
    'prop_b prop_a',
    'prop_b prop_a id',
    'prop_b prop_a prop_b',
  ])
})

test('types that all refer to each other give a bounded choice', () => {
  const names = Array.from({ length: 15 }, (_, index) => `T${index}`)
  // Each of the 15 types refers to all 15, itself included, and so has 16 properties with its id.
  const properties = Object.fromEntries(names.map((name) => [`to${name}`, `ref ${name}`]))
  const offered = offeredTo('All', {
    game: {
      types: Object.fromEntries(names.map((name) => [name, { properties }])),
      masterData: { All: { model, mount: 'T0' } },
    },
  })
  // The row gives 16 properties and its 15 references 16 each, together 256. More than that proves
  // that the search goes beyond the first reference.
  expect(offered.length).toBeGreaterThan(16 + 15 * 16)
  // Ways through 15 connected types would run into astronomical numbers even without meeting a
  // type twice, so a limit on the count is needed besides the end of circles.
  expect(offered.length).toBeLessThanOrEqual(5000)
})
