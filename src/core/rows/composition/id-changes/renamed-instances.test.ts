import { expect, test } from 'vitest'
import { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import { packageToSnapshotDto } from '#core/model/packages/package-snapshot.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeInstanceId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import { moveRows, withRenamedInstances } from './renamed-instances.ts'

type Renames = Readonly<Record<string, string>>

/** New ids by row key. */
const requestsOf = (renames: Renames) =>
  Object.entries(renames).map(([key, newId]) => ({
    rowKey: AuthoredValueRowKey.trusted(`row_${key}`),
    newId: DomainTypeInstanceId.trusted(newId),
  }))

const renamed = (project: Project, packageId: string, renames: Renames) =>
  withRenamedInstances(project, requirePackage(project, PackageId.trusted(packageId)).pkg, requestsOf(renames))

const rowsOf = (project: Project, packageId: string) =>
  Object.fromEntries(
    Array.from(requirePackage(project, PackageId.trusted(packageId)).pkg.authoredInstances, ({ id, values }) => [
      id,
      Object.fromEntries(values),
    ]),
  )

const a: ShortPackage = {
  types: {
    Item: {},
    Reward: { properties: { item: 'ref Item' } },
    Shop: {
      properties: {
        name: 'string',
        best: 'ref Item',
        all: 'ref Item[]',
        offers: { elements: { item: 'ref Item' } },
        reward: { type: 'inline Reward', bindingHint: 'assetDelivery' },
      },
    },
  },
  rows: { Item: { sword: {}, bow: {} } },
}
const shop = (item: string) => ({
  name: 'sword',
  best: item,
  all: ['bow', item, item],
  offers: [{ item }, { item: 'bow' }],
  reward: { prop_item: item },
})
const stored = (item: string) => ({
  prop_name: 'sword',
  prop_best: item,
  prop_all: ['bow', item, item],
  prop_offers: [{ prop_item: item }, { prop_item: 'bow' }],
  prop_reward: { prop_item: item },
})

test('references in every kind of value follow a new row id, and back', () => {
  const project = buildProject({ a, b: { on: ['a'], rows: { 'a.Shop': { main: shop('sword') } } } })
  const there = Result.unwrap(renamed(project, 'a', { sword: 'blade' }))
  expect(rowsOf(there.project, 'a')).toEqual({ blade: {}, bow: {} })
  expect(rowsOf(there.project, 'b')).toEqual({ main: stored('blade') })
  expect(there.unfollowed).toEqual([])
  const cause = { packageId: 'a', type: { packageId: 'a', domainTypeId: 'dt_Item' }, rowKey: 'row_sword' }
  expect(there.effects).toMatchObject([
    { packageId: 'a', rowId: 'sword', identityMoved: true, propertyIds: [], causes: [cause] },
    { packageId: 'a', rowId: 'blade', identityMoved: true, propertyIds: [], causes: [cause] },
    {
      packageId: 'b',
      rowId: 'main',
      identityMoved: false,
      propertyIds: ['prop_best', 'prop_all', 'prop_offers', 'prop_reward'],
      causes: [cause],
    },
  ])
  const back = Result.unwrap(renamed(there.project, 'a', { sword: 'sword' }))
  expect(Array.from(back.project, packageToSnapshotDto)).toEqual(Array.from(project, packageToSnapshotDto))
})

test('the value of a property that an overlay replaced follows too', () => {
  const best = { id: 'prop_own', type: 'string' }
  const overlays = { Shop: { of: 'a.Shop', properties: { best } } }
  const project = buildProject({ a, b: { on: ['a'], overlays, rows: { 'a.Shop': { main: { best: 'sword' } } } } })
  const { project: after } = Result.unwrap(renamed(project, 'a', { sword: 'blade' }))
  expect(rowsOf(after, 'b')).toEqual({ main: { prop_best: 'blade' } })
})

test('two rows that swap their ids keep their references', () => {
  const project = buildProject({ a: { ...a, rows: { ...a.rows, Shop: { main: { best: 'sword', all: ['bow'] } } } } })
  const swapped = Result.unwrap(renamed(project, 'a', { sword: 'bow', bow: 'sword' }))
  expect(rowsOf(swapped.project, 'a')).toMatchObject({ main: { prop_best: 'bow', prop_all: ['sword'] } })
})

test('references follow only where the old id means the moved row', () => {
  const naming = { 'a.Shop': { main: { best: 'sword' } } }
  const project = buildProject({
    a,
    above: { on: ['a'], rows: { 'a.Item': { sword: {} }, ...naming } },
    beside: { on: ['a'], rows: naming },
  })
  const { project: after } = Result.unwrap(renamed(project, 'above', { sword: 'blade' }))
  expect(rowsOf(after, 'above')).toMatchObject({ main: { prop_best: 'blade' } })
  expect(requirePackage(after, PackageId.trusted('beside')).pkg).toBe(
    requirePackage(project, PackageId.trusted('beside')).pkg,
  )
})

const sharing: ShortPackage = {
  ...a,
  authoredInstances: [
    { type: { packageId: 'a', domainTypeId: 'dt_Item' }, id: 'sword', rowKey: 'row_other', values: {} },
  ],
}

test.each<[string, ShortProject, Renames, string, readonly string[]]>([
  [
    'the package cannot be edited',
    { a, b: { on: ['a'], from: 'github', rows: { 'a.Shop': { main: { best: 'sword' } } } } },
    { sword: 'blade' },
    'packageReadOnly',
    ['blade'],
  ],
  [
    'two rows had the id and got different ones',
    { a: sharing, b: { on: ['a'], rows: { 'a.Shop': { main: { best: 'sword' } } } } },
    { sword: 'blade', other: 'dagger' },
    'idShared',
    ['blade', 'dagger'],
  ],
  [
    'another row keeps the id',
    { a: sharing, b: { on: ['a'], rows: { 'a.Shop': { main: { best: 'sword' } } } } },
    { sword: 'blade' },
    'idShared',
    ['blade'],
  ],
  [
    'the property of the value is gone',
    { a, b: { on: ['a'], rows: { 'a.Shop': { main: { gone: ['sword'] } } } } },
    { sword: 'blade' },
    'propertiesUnavailable',
    ['blade'],
  ],
])('a reference stays and is reported when %s', (_, packages, renames, reason, newIds) => {
  const project = buildProject(packages)
  const { project: after, unfollowed } = Result.unwrap(renamed(project, 'a', renames))
  expect(rowsOf(after, 'b')).toEqual(rowsOf(project, 'b'))
  expect(unfollowed).toMatchObject([
    {
      packageId: 'b',
      reason,
      holders: [{ rowId: 'main', rowKey: 'row_main' }],
      changes: newIds.map((newId) => ({ newId })),
    },
  ])
})

test('what another package changes in a row follows it', () => {
  const changes = { 'a.Shop': { main: { name: 'X' } } }
  const project = buildProject({ a: { ...a, rows: { Shop: { main: {} } } }, b: { on: ['a'], changes } })
  const { project: after, effects } = Result.unwrap(renamed(project, 'a', { main: 'first' }))
  const [overlay] = requirePackage(after, PackageId.trusted('b')).pkg.overlayInstances
  expect(overlay?.sourceInstanceId).toBe('first')
  expect(effects.filter(({ packageId }) => packageId === 'b')).toMatchObject([
    { rowId: 'main', identityMoved: true, propertyIds: ['prop_name'] },
    { rowId: 'first', identityMoved: true, propertyIds: ['prop_name'] },
  ])
})

test.each<[string, ShortProject, object]>([
  [
    'a package changes a row of the new id already',
    { a, b: { on: ['a'], changes: { 'a.Item': { sword: 'hidden', blade: 'hidden' } } } },
    { kind: 'duplicate', value: 'blade' },
  ],
  [
    'a row of its package may refer to it in a way that nobody can read',
    { a: { ...a, on: ['b'], rows: { ...a.rows, 'b.Gone': { main: { best: 'sword' } } } }, b: {} },
    { kind: 'instanceReferencePropertiesUnavailable', type: { packageId: 'b', domainTypeId: 'dt_Gone' } },
  ],
])('a row keeps its id when %s', (_, packages, error) => {
  const project = buildProject(packages)
  const { pkg } = requirePackage(project, PackageId.trusted('a'))
  const outcome = moveRows(project, pkg, requestsOf({ sword: 'blade', bow: 'arrow' }))
  expect(outcome).toMatchObject({ value: { kind: 'refused', refused: [{ rowKey: 'row_sword', error }] } })
  expect(renamed(project, 'a', { sword: 'blade' })).toMatchObject({ kind: 'failure', error })
})

test('of two rows that get one id only the first takes along what another package changes in both', () => {
  const project = buildProject({ a, b: { on: ['a'], changes: { 'a.Item': { sword: 'hidden', bow: 'hidden' } } } })
  const { pkg } = requirePackage(project, PackageId.trusted('a'))
  const outcome = moveRows(project, pkg, requestsOf({ sword: 'blade', bow: 'blade' }))
  expect(outcome).toMatchObject({
    value: { kind: 'refused', refused: [{ rowKey: 'row_bow', error: { kind: 'duplicate' } }] },
  })
})

test('an edit without new ids only puts the package into the project', () => {
  const project = buildProject({ a })
  const { project: after, effects } = Result.unwrap(renamed(project, 'a', { sword: 'sword' }))
  expect(after).toBe(project)
  expect(effects).toEqual([])
})

test('a reference to an id that no row had does not follow when the id is taken back, and those beside it do', () => {
  const rows = {
    ...a.rows,
    Shop: { main: { best: 'blade', all: ['sword', 'blade', 'sword'] }, other: { best: 'sword' } },
  }
  const project = buildProject({ a: { ...a, rows } })
  const there = Result.unwrap(renamed(project, 'a', { sword: 'blade' }))
  expect(there.dangling).toMatchObject([{ packageId: 'a', rowId: 'main', refId: 'blade' }])
  const { pkg } = requirePackage(there.project, PackageId.trusted('a'))
  const back = Result.unwrap(moveRows(there.project, pkg, requestsOf({ sword: 'sword' }), there.dangling))
  expect(back.kind === 'moved' && Array.from(back.project, packageToSnapshotDto)).toEqual(
    Array.from(project, packageToSnapshotDto),
  )
})
