import { expect, test } from 'vitest'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { mountPathOf } from '#fixtures/short-form/references.ts'
import { type BindableProperty, collectBindableProperties } from './bindable-properties.ts'

function offeredTo(resourceName: string, project: ShortProject): readonly BindableProperty[] {
  const bound = requirePackage(buildProject(project), PackageId.trusted('game'))
  const resource = bound.pkg.masterDataResources.get(MasterDataResourceId.trusted(`md_${resourceName}`))
  if (resource === undefined) throw new Error(`no resource ${resourceName}`)
  return collectBindableProperties(resource, bound)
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
  expect(new Set(offered.map(({ identityKey }) => identityKey)).size).toBe(offered.length)
})

test('a circle of references ends where it meets a type again', () => {
  const offered = offeredTo('A', {
    game: {
      types: { A: { properties: { b: 'ref B' } }, B: { properties: { a: 'ref A' } } },
      masterData: { A: { model, mount: 'A' } },
    },
  })
  expect(offered.map(wayOf)).toEqual([
    'id',
    'prop_b',
    'prop_b id',
    'prop_b prop_a',
    'prop_b prop_a id',
    'prop_b prop_a prop_b',
  ])
})

test('types that all refer to each other give a bounded choice, and bindings that reach further stay', () => {
  const names = Array.from({ length: 15 }, (_, index) => `T${index}`)
  const properties = Object.fromEntries(names.map((name) => [`to${name}`, `ref ${name}`]))
  const refChain = [1, 2, 3, 4, 5, 6].map((index) => ({
    refPropertyId: `prop_toT${index}`,
    targetMountPath: mountPathOf(`T${index}`),
  }))
  const far = { scopes: [], terminal: { kind: 'idRef', refChain, propertyId: 'prop_toT0' } }
  const project = {
    game: {
      types: Object.fromEntries(names.map((name) => [name, { properties }])),
      masterData: { All: { model, mount: 'T0', bindings: { name: { kind: 'domainProperty', source: far } } } },
    },
  }
  const offered = offeredTo('All', project)
  const retained = offered.at(-1)
  expect(offered.length).toBeGreaterThan(16 + 15 * 16)
  expect(offered.length).toBeLessThanOrEqual(5001)
  expect(retained?.source && BindingSource.getPropertyId(retained.source)).toBe('prop_toT0')
  expect(retained).toMatchObject({
    propertyName: 'toT0',
    refDisplayPath: ['toT1', 'toT2', 'toT3', 'toT4', 'toT5', 'toT6'],
    retainedSelection: { eligible: true },
  })
})
