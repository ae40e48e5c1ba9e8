import { describe, expect, test } from 'vitest'
import { gridCommand } from '#core/editing/grid/commands/execute-grid-command.ts'
import type { GridCommandPayload } from '#core/editing/grid/grid-payload.ts'
import { commitPackageMutation } from '#core/model/project/edits/package-command.ts'
import { renameLocalPackage } from '#core/model/project/edits/project-revisions.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { EditedRows, storedRows } from '#fixtures/grid-edits.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { replayed } from '#fixtures/replayed-journal.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { namedDiskChanges } from './disk-changes.ts'
import type { ProjectEditReplay } from './project-edit-journal.ts'

const items = new EditedRows('shop.Item', 'shop')
const itemsOfEvent = new EditedRows('shop.Item', 'event')

const start = buildProject({
  shop: {
    types: { Item: { properties: { price: 'int32', like: 'ref Item' } } },
    rows: { Item: { sword: { price: 1 }, bow: { price: 2 } } },
  },
  event: { on: ['shop'], changes: { 'shop.Item': { sword: { price: 5 } } } },
})

type Edit = readonly [EditedRows, (project: Project) => GridCommandPayload]

const set = (rows: EditedRows, id: string, values: Readonly<Record<string, string | number>>): Edit => [
  rows,
  (project) => ({ type: 'BATCH_UPDATE', changes: rows.set(project, id, values) }),
]
const rename = (id: string, newId: string): Edit => [
  items,
  () => ({ type: 'RENAME_INSTANCE', ...items.rename(id, newId) }),
]
const add = (id: string): Edit => [
  items,
  () => ({ type: 'ADD_ROWS', destination: { type: items.type }, rows: [items.newRow(id, { like: 'sword' })] }),
]

/** The payload is made once, as the window makes it. */
function replayOf([rows, payloadIn]: Edit, project: Project): ProjectEditReplay {
  const payload = payloadIn(project)
  const { packageId: definitionPackageId, domainTypeId: definitionDomainTypeId } = rows.type
  const command = gridCommand({ payload, definitionDomainTypeId, definitionPackageId })
  return (onto, catalog) => {
    const { pkg } = requirePackage(onto, rows.packageId)
    return Result.flatMap(command({ project: onto, pkg, catalog }), (outcome) =>
      commitPackageMutation(onto, rows.packageId, outcome),
    )
  }
}

const edited = (edits: readonly Edit[]): Project =>
  edits.reduce((project, edit) => Result.unwrap(replayOf(edit, project)(project, smallCatalog)), start)

const sword = { price: 1 }
const bow = { price: 2 }
const change = { price: 5 }

test.each<[string, Edit, readonly Edit[], Readonly<Record<string, object>>]>([
  [
    'a reference to it',
    set(items, 'bow', { like: 'sword' }),
    [rename('sword', 'saber')],
    { saber: sword, bow: { ...bow, like: 'saber' }, 'change of saber': change },
  ],
  [
    'what another package changes in it',
    set(itemsOfEvent, 'sword', { price: 7 }),
    [rename('sword', 'saber')],
    { saber: sword, bow, 'change of saber': { price: 7 } },
  ],
  [
    'a reference to it, though another row has its former id by now',
    set(items, 'bow', { like: 'sword' }),
    [rename('sword', 'saber'), add('sword')],
    { saber: sword, bow: { ...bow, like: 'saber' }, sword: { like: 'sword' }, 'change of saber': change },
  ],
  [
    'its new id, which others have seen to in what they wrote about it',
    rename('sword', 'saber'),
    [set(items, 'bow', { like: 'sword' }), set(itemsOfEvent, 'sword', { price: 7 })],
    { saber: sword, bow: { ...bow, like: 'saber' }, 'change of saber': { price: 7 } },
  ],
])('a row that one side renames keeps %s from the other side', (_, mine, theirs, expected) => {
  const disk = edited(theirs)
  const [{ packageId }] = mine
  const journal = [{ dirtyVersion: 1, before: start, replay: replayOf(mine, start), rows: { packageId, size: 1 } }]
  const { project, dropped, masked, hidden } = replayed({ journal, disk, catalog: smallCatalog })
  expect({ ...storedRows(project, 'shop'), ...storedRows(project, 'event') }).toEqual(expected)
  expect([dropped, namedDiskChanges(project, [...masked, ...hidden], disk)]).toEqual([[], []])
})

test('what others write about a row is there although the row and its package have other ids by now', () => {
  const disk = edited([set(items, 'bow', { like: 'sword' }), set(itemsOfEvent, 'sword', { price: 7 })])
  const [oldId, newId] = [items.packageId, PackageId.trusted('store')]
  const renamePackage: ProjectEditReplay = (project) => renameLocalPackage(project, oldId, newId)
  const inStore = new EditedRows('store.Item', 'store')
  const renameRow = replayOf([inStore, () => ({ type: 'RENAME_INSTANCE', ...inStore.rename('sword', 'saber') })], start)
  const journal = [
    { dirtyVersion: 1, before: start, replay: renamePackage, rename: { oldId, newId } },
    { dirtyVersion: 2, replay: renameRow, rows: { packageId: newId, size: 1 } },
  ]
  const { project, dropped, masked, hidden } = replayed({ journal, disk, catalog: smallCatalog })
  expect([dropped, masked, hidden]).toEqual([[], [], []])
  expect({ ...storedRows(project, 'store'), ...storedRows(project, 'event') }).toEqual({
    saber: sword,
    bow: { ...bow, like: 'saber' },
    'change of saber': { price: 7 },
  })
})

test('a new row whose id others have given to another one is refused', () => {
  const disk = edited([rename('sword', 'saber')])
  const replay = replayOf(add('saber'), start)
  const journal = [{ dirtyVersion: 1, before: start, replay, rows: { packageId: items.packageId, size: 1 } }]
  const { project, dropped } = replayed({ journal, disk, catalog: smallCatalog })
  expect([dropped.length, project]).toEqual([1, disk])
})

test('a new id that others have given to the same row is told, also where another package gives the type its key', () => {
  const keyed = buildProject({
    shop: { types: { Item: { properties: { code: 'string' } } }, rows: { Item: { sword: { code: 'sword' } } } },
    event: { on: ['shop'], overlays: { Item: { of: 'shop.Item', key: ['code'] } } },
  })
  const disk = Result.unwrap(replayOf(rename('sword', 'saber'), keyed)(keyed, smallCatalog))
  const mine = replayOf(rename('sword', 'blade'), keyed)
  const journal = [{ dirtyVersion: 1, before: keyed, replay: mine, rows: { packageId: items.packageId, size: 1 } }]
  const { project, masked } = replayed({ journal, disk, catalog: smallCatalog })
  expect(storedRows(project, 'shop')).toEqual({ blade: { code: 'sword' } })
  expect(namedDiskChanges(project, masked, disk)).toMatchObject([{ row: { typeName: 'Item', rowId: 'saber' } }])
})

test('a condition follows the row that it names through the new ids of both sides', () => {
  const condition = (value: string) => ({ kind: 'eq', propertyName: 'like', value })
  const requirement = { kind: 'conditional', condition: condition('sword'), requiredWhenMet: false }
  const base = buildProject({
    shop: {
      types: { Item: { properties: { like: 'ref Item', price: { type: 'int32', requirement } } } },
      rows: { Item: { sword: {}, bow: {} } },
    },
  })
  const disk = Result.unwrap(replayOf(rename('sword', 'saber'), base)(base, smallCatalog))
  const mine = replayOf(set(items, 'bow', { like: 'sword' }), base)
  const journal = [{ dirtyVersion: 1, before: base, replay: mine, rows: { packageId: items.packageId, size: 1 } }]
  const { project } = replayed({ journal, disk, catalog: smallCatalog })
  const [type] = requirePackage(project, items.packageId).pkg.domainTypes
  expect(type?.declared.toArray()[1]?.requirement).toMatchObject({ condition: condition('saber') })
})

describe('an id that is made of another row', () => {
  const worlds = new EditedRows('game.World', 'game')
  const stages = new EditedRows('game.Stage', 'game')
  const keyed = buildProject({
    game: {
      types: {
        World: {},
        Stage: { key: ['at', 'number'], properties: { at: 'ref World', number: 'int32' } },
        Door: { key: ['in', 'side'], properties: { in: 'ref Stage', side: 'string' } },
      },
      rows: {
        World: { hill: {} },
        Stage: { 'hill.1': { at: 'hill', number: 1 } },
        Door: { 'hill.1.left': { in: 'hill.1', side: 'left' } },
      },
    },
  })
  const toWood: Edit = [worlds, () => ({ type: 'RENAME_INSTANCE', ...worlds.rename('hill', 'wood') })]
  const toSecond = set(stages, 'hill.1', { number: 2 })

  test.each([
    ['the row is renamed here and the rest of the key changed on disk', toWood, toSecond],
    ['the row is renamed on disk and the rest of the key changed here', toSecond, toWood],
  ])('follows both when %s', (_, mine, theirs) => {
    const disk = Result.unwrap(replayOf(theirs, keyed)(keyed, smallCatalog))
    const edit = {
      dirtyVersion: 1,
      before: keyed,
      replay: replayOf(mine, keyed),
      rows: { packageId: worlds.packageId, size: 1 },
    }
    const { project } = replayed({ journal: [edit], disk, catalog: smallCatalog })
    expect(storedRows(project, 'game')).toEqual({
      wood: {},
      'wood.2': { at: 'wood', number: 2 },
      'wood.2.left': { in: 'wood.2', side: 'left' },
    })
  })
})
