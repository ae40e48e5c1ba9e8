import { expect, test } from 'vitest'
import { AuthoredDomainInstance } from '#core/model/instances/instance-records.ts'
import { MountedRow } from '#core/model/instances/mounted-row.ts'
import { DomainTypeInstanceId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { type InstanceResolverRow, RowSelection } from './row-selection.ts'

const id = DomainTypeInstanceId.trusted

const stored = (() => {
  const [pkg] = buildProject({ base: { types: { Item: {} }, rows: { Item: { old: {}, half: {}, plain: {} } } } })
  if (pkg === undefined) throw new Error('no package')
  const [old, half, plain] = pkg.authoredInstances
  if (old === undefined || half === undefined || plain === undefined) throw new Error('no rows')
  return { old, half, plain }
})()

const originOf = (packageId: string) => ({ authorPackageId: PackageId.trusted(packageId), root: stored.old.type })

/** A row that is sent under another id than the stored one. */
const sentAs = (record: AuthoredDomainInstance, newId: string, more: Partial<InstanceResolverRow> = {}) => ({
  instance: MountedRow.of(AuthoredDomainInstance.withId(record, id(newId))),
  originalInstance: MountedRow.of(record),
  aliasIds: [record.id],
  ...more,
})
const plainRow = (record: AuthoredDomainInstance) => ({ instance: MountedRow.of(record) })

test.each<[string, readonly InstanceResolverRow[], string, object]>([
  ['by the id that its key gives', [sentAs(stored.old, 'new')], 'new', { kind: 'unique', instance: { id: 'new' } }],
  ['by its stored id', [sentAs(stored.old, 'new')], 'old', { kind: 'unique', instance: { id: 'new' } }],
  [
    'before one that only stored the id',
    [sentAs(stored.plain, 'new'), sentAs(stored.old, 'plain')],
    'plain',
    { kind: 'unique', instance: { rowKey: 'row_old' } },
  ],
  [
    'before a half-filled one that stores the id',
    [{ ...plainRow(stored.half), isIdProvisional: true }, sentAs(stored.old, 'half')],
    'half',
    { kind: 'unique', instance: { rowKey: 'row_old' } },
  ],
  ['never, when two have the id', [sentAs(stored.old, 'x'), sentAs(stored.half, 'x')], 'x', { kind: 'ambiguous' }],
  [
    'never by its stored id, when others share its present one',
    [sentAs(stored.old, 'x'), sentAs(stored.half, 'x')],
    'old',
    { kind: 'ambiguous', instances: [{ rowKey: 'row_old' }, { rowKey: 'row_half' }] },
  ],
  ['never by an id that nobody has', [plainRow(stored.old)], 'x', { kind: 'missing' }],
])('a row is found %s', (_, rows, wanted, expected) => {
  expect(new RowSelection(rows).lookupExactId(wanted)).toMatchObject(expected)
})

test('a row is known by itself and by what packages store of it', () => {
  const row = sentAs(stored.old, 'new', { origin: originOf('base') })
  const selection = new RowSelection([row, plainRow(stored.plain)])
  expect(selection.rowOriginOf(row.originalInstance)).toEqual({ kind: 'known', origin: originOf('base') })
  expect(selection.rowOriginOf(MountedRow.of(stored.plain))).toEqual({ kind: 'unknown' })
  expect(selection.rowWithIdentityOf(MountedRow.of(stored.old))).toBe(row)
  expect(selection.rowWithIdentityOf(MountedRow.of(stored.old), originOf('event'))).toBeUndefined()
})

test('a row that was reached with two origins has none', () => {
  const rows = ['base', 'event'].map((packageId) => ({ ...plainRow(stored.old), origin: originOf(packageId) }))
  const selection = new RowSelection(rows)
  expect(selection.rowOriginOf(MountedRow.of(stored.old))).toEqual({ kind: 'conflicting' })
  expect(selection.lookupExactId('old').kind).toBe('unique')
  expect(selection.rowWithIdentityOf(MountedRow.of(stored.old), originOf('event'))).toBe(rows[1])
})

test('a filter that drops nothing gives back the selection', () => {
  const selection = new RowSelection([plainRow(stored.old), plainRow(stored.half)])
  expect(selection.filter(() => true)).toBe(selection)
  expect(
    Array.from(
      selection.filter(({ instance }) => instance.id === 'old'),
      (row) => row.id,
    ),
  ).toEqual(['old'])
})
