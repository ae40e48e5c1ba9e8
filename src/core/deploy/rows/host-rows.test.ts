import { expect, test } from 'vitest'
import { EditablePackage, validateEditableTargetPackage } from '#core/model/packages/editable-package.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { ITEM } from '#fixtures/composed-rows.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { composeHostRows } from './host-rows.ts'

const variant = (price: number) => ({ on: ['a'], rows: { 'a.Item': { disputed: { price } } } })
const items = { types: { Item: { properties: { price: 'int32' } } }, rows: { Item: { sword: {}, bow: {} } } } as const
const project = buildProject({
  a: items,
  b: variant(1),
  c: variant(2),
  game: { on: ['b', 'c'], rows: { 'a.Item': { own: {} } }, changes: { 'a.Item': { bow: { price: 9 } } } },
  apart: {},
})

const editable = (from: Project, id: string) =>
  Result.unwrap(validateEditableTargetPackage(from, PackageId.trusted(id)))

function rowsOf(from: Project, id: string) {
  const rows = composeHostRows({ project: from, viewer: editable(from, id), type: ITEM })
  if (rows.kind === 'unresolved') throw new Error(rows.reason.kind)
  return [...rows.composition.entries.values()]
}

test('a package sees its own rows, those of others, and each version of a disputed one', () => {
  expect(rowsOf(project, 'game').map(({ id, origin }) => [id, origin])).toEqual([
    ['own', 'local'],
    ['sword', 'ancestor'],
    ['bow', 'overlaid'],
    ['disputed', 'conflict'],
    ['disputed', 'conflict'],
  ])
})

test('an edit leaves the records of all other rows as they are', () => {
  const changes = { 'a.Item': { bow: { price: 9 } } }
  const agreed = buildProject({ a: items, game: { on: ['a'], rows: { 'a.Item': { own: {} } }, changes } })
  const game = editable(agreed, 'game')
  const [own] = game.authoredInstances
  const edit = EditablePackage.removeInstances(game, own === undefined ? [] : [own.rowKey])
  const before = rowsOf(agreed, 'game')
  const after = rowsOf(Result.unwrap(agreed.withUpdatedPackage(edit)), 'game')
  expect(after.map((row) => before.indexOf(row))).toEqual([1, 2])
})

test('rows are out of reach until the package depends on those that write them', () => {
  const apart = editable(project, 'apart')
  expect(composeHostRows({ project, viewer: apart, type: ITEM })).toMatchObject({
    reason: { kind: 'noDefinerInScope' },
  })
  const [dependency] = editable(project, 'b').dependencies
  if (dependency === undefined) throw new Error('the package depends on another')
  const viewer = Result.unwrap(EditablePackage.addDependency(apart, dependency))
  expect(composeHostRows({ project, viewer, type: ITEM })).toMatchObject({ kind: 'composed' })
})
