import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { InstanceIdChange } from '#core/rows/composition/id-changes/id-changes.ts'
import { DomainTypeId, DomainTypeInstanceId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { buildCompositeKeyIdDriftRepair, mergeUnfollowedRenames, newlyDriftedRows } from './drift-repair.ts'

const KEYED = (member: string) => ({ key: [member], properties: { code: 'string', name: 'string' } })

const GAME_ROWS = { sword: { code: 'sword', name: 'blade' }, axe: { code: 'axe2', name: 'axe' } }
const EVENT_ROWS = { bow: { code: 'bow', name: 'arc' } }

const keyedBy = (member: string): Project =>
  buildProject({
    game: { types: { Item: KEYED(member) }, rows: { Item: GAME_ROWS } },
    event: { on: ['game'], rows: { 'game.Item': EVENT_ROWS } },
    other: {},
  })

test('an edit of a key makes rows of all dependent packages drift, but none that had drifted before', () => {
  const next = keyedBy('name')
  const drifted = newlyDriftedRows(keyedBy('code'), next)
  expect(drifted.map(({ pkg, rows }) => [pkg.id, rows.map(({ id }) => id)])).toEqual([
    ['game', ['sword']],
    ['event', ['bow']],
  ])
  expect(newlyDriftedRows(next, next)).toEqual([])
})

test('the notice tells rows whose ids the package can compute from those of other types', () => {
  const next = keyedBy('name')
  const [game, event] = newlyDriftedRows(keyedBy('code'), next).map(({ pkg, rows }) =>
    buildCompositeKeyIdDriftRepair(pkg, rows, next),
  )
  const nothing = { shared: [], defining: [], dependency: [], refusedRecomputes: [] }
  expect(game).toEqual({ ...nothing, defining: [{ typeName: 'Item', id: 'sword' }] })
  expect(event).toEqual({ ...nothing, dependency: [{ typeName: 'Item', id: 'bow' }] })
})

test('a refusal is told once for a type', () => {
  const project = buildProject({
    game: { types: { Item: KEYED('name') }, rows: { Item: { a: { name: 'x' }, b: { name: 'x' } } } },
  })
  const { pkg } = requirePackage(project, PackageId.trusted('game'))
  const [drifted] = newlyDriftedRows(buildProject({ game: {} }), project)
  expect(buildCompositeKeyIdDriftRepair(pkg, drifted?.rows ?? [], project)).toMatchObject({
    defining: [{ id: 'a' }, { id: 'b' }],
    refusedRecomputes: [{ collisions: [{ id: 'x', rows: ['a', 'b'] }] }],
  })
})

test('what several edits left behind counts each row once, and names all ids that came of an old one', () => {
  const type = { packageId: PackageId.trusted('game'), domainTypeId: DomainTypeId.trusted('dt_Item') }
  const idOf = (text: string) => DomainTypeInstanceId.trusted(text)
  const change = (newId: string): InstanceIdChange => ({ type, oldId: idOf('sword'), newId: idOf(newId) })
  const holder = { type, rowId: idOf('drop') }
  const entry = { packageId: type.packageId, reason: 'idShared', holders: [holder] } as const
  const merged = mergeUnfollowedRenames([
    { ...entry, changes: [change('blade')] },
    { ...entry, holders: [{ ...holder }], changes: [change('saber')] },
    { ...entry, reason: 'packageReadOnly', changes: [] },
  ])
  expect(merged).toEqual([
    { packageId: 'game', reason: 'idShared', count: 1, changes: [change('blade'), change('saber')] },
    { packageId: 'game', reason: 'packageReadOnly', count: 1, changes: [] },
  ])
})
