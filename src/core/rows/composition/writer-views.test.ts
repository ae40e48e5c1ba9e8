import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { compositionOf, ITEM } from '#fixtures/composed-rows.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import {
  deployReadingHost,
  outsideViewValuesOfRow,
  resolveApexDefinition,
  resolveDefinitionAuthority,
  writerViewsOf,
} from './writer-views.ts'

const id = PackageId.trusted

const a: ShortPackage = {
  types: { Item: { properties: { price: 'int32' } } },
  rows: { Item: { r: { price: 1 } } },
}
const overlayWith = (property: string) => ({ Item: { of: 'a.Item', properties: { [property]: 'int32' } } })

const writer = (on: readonly string[], name: string): ShortPackage => ({
  on,
  overlays: overlayWith(name),
  rows: { 'a.Item': { [name]: {} } },
})

/** Above two overlays that compete, a package without one of its own cannot read the type. */
const BLIND: ShortProject = {
  a,
  b: { on: ['a'], overlays: overlayWith('bonus') },
  c: { on: ['a'], overlays: overlayWith('malus') },
}

test.each<[string, ShortProject, object]>([
  [
    'the writer that knows all others reads for them',
    { a, b: writer(['a'], 'bonus'), c: { on: ['b'], changes: { 'a.Item': { r: { price: 2 } } } } },
    { kind: 'resolved', definitionPackage: { id: 'b' } },
  ],
  [
    'a declaration that builds on those of all writers reads for them, though no writer knows all others',
    { a, b: writer(['a'], 'bonus'), c: { on: ['a'], changes: { 'a.Item': { r: { price: 2 } } } } },
    { kind: 'resolved', definitionPackage: { id: 'b' } },
  ],
  [
    'writers beside each other have no common reader',
    { a, b: writer(['a'], 'x'), c: writer(['a'], 'y') },
    { kind: 'noApex' },
  ],
  [
    'a writer of changes that cannot read the type is passed over',
    { ...BLIND, d: { on: ['b', 'c'], changes: { 'a.Item': { r: { price: 2 } } } } },
    { kind: 'resolved', definitionPackage: { id: 'a' } },
  ],
  [
    'an author that cannot read the type ends the search',
    { ...BLIND, d: { on: ['b', 'c'], rows: { 'a.Item': { s: {} } } } },
    { kind: 'unresolved', apex: { id: 'd' }, failure: 'definitionAmbiguous' },
  ],
])('%s', (_, packages, definition) => {
  const project = buildProject(packages)
  expect(resolveApexDefinition(project, compositionOf(project))).toMatchObject(definition)
})

test('a deployment without a common reader reads where the caller says, or as one of the writers does', () => {
  const project = buildProject({ a, b: writer(['a'], 'x'), c: writer(['a'], 'y') })
  const defaultSite = { pkg: requirePackage(project, id('a')).pkg, domainTypeId: ITEM.domainTypeId }
  const host = deployReadingHost({ project, composition: compositionOf(project), defaultSite })
  expect(host).toMatchObject({ kind: 'readable', site: defaultSite })
  expect(host.kind === 'readable' && host.others.map(({ pkg }) => pkg.id)).toEqual(['a', 'b', 'c'])
})

test('a value outside the view belongs to the package of the override, and names whose rows narrow the view', () => {
  const project = buildProject({
    a,
    b: { on: ['a'], overlays: overlayWith('bonus'), changes: { 'a.Item': { r: { bonus: 7 } } } },
    c: { on: ['a'], overlays: overlayWith('malus'), rows: { 'a.Item': { s: {} } } },
  })
  const composition = compositionOf(project)
  const view = writerViewsOf(project, ITEM).resolutionOf(id('c'))
  if (view.kind !== 'resolved') throw new Error(view.kind)
  const viewProperties = view.resolution.resolved.effectiveProperties.byId
  const [row] = composition.rows
  if (row === undefined) throw new Error('the fixture has a row')
  expect(outsideViewValuesOfRow({ project, composition, viewProperties })(row)).toEqual([
    {
      rowId: 'r',
      propertyId: 'prop_bonus',
      propertyName: 'bonus',
      author: expect.objectContaining({ structure: expect.objectContaining({ id: 'a' }) }),
      writer: expect.objectContaining({ structure: expect.objectContaining({ id: 'b' }) }),
      causedBy: [expect.objectContaining({ structure: expect.objectContaining({ id: 'c' }) })],
    },
  ])
  expect(writerViewsOf(project, ITEM).declaredProperty([id('a')], PropertyId.trusted('prop_bonus'))).toBeUndefined()
})

test.each<[string, string | undefined, string | undefined, string]>([
  ['b', 'a', 'b', 'both declare the same type'],
  ['c', 'a', 'a', 'the edited package means another type by the id'],
  ['d', 'a', 'a', 'only the defining package declares it'],
  ['b', 'd', 'b', 'the defining package lacks it'],
  ['d', undefined, undefined, 'nobody declares it'],
])('an edit in %s of a type found in %s is decided by %s: %s', (edit, definition, authority) => {
  const b = { on: ['a'], overlays: overlayWith('bonus') }
  const project = buildProject({ a, b, c: { types: { Item: {} } }, d: { on: ['a'] } })
  const packageOf = (name: string) => requirePackage(project, id(name)).pkg
  const found = resolveDefinitionAuthority({
    project,
    editPkg: packageOf(edit),
    definitionDomainTypeId: ITEM.domainTypeId,
    definitionPkg: definition === undefined ? undefined : packageOf(definition),
  })
  expect(found?.pkg.id).toBe(authority)
})
