/*
 * Random sequences of edits run against a small project in which rows refer to each other and
 * conditions name them. After each applied edit the ids must still be unique, and references that
 * the edit did not write must lead to the same rows. Then the edits are undone from last to first,
 * each also redone and undone through a replayed change. A second test pins one sequence by hand,
 * where an id matches its key only by accident.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import type { GridCommandPayload, InstanceRowsChange } from '#core/editing/grid/grid-payload.ts'
import { recordReplayedChange } from '#core/editing/grid/undo/replayed-change.ts'
import { packageToSnapshotDto } from '#core/model/packages/package-snapshot.ts'
import type { Project } from '#core/model/project/project.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { EditedRows } from '#fixtures/grid-edits.ts'
import { buildProject } from '#fixtures/project-builder.ts'

/**
 * A property that is ruled by a condition on other cells. Row ids occur in the condition as plain
 * values, so a rename has to reach into the declaration of the type.
 */
const only = (...conditions: readonly (readonly [propertyName: string, value: string])[]) => ({
  type: 'string',
  requirement: {
    kind: 'conditional',
    condition: {
      kind: 'or',
      children: conditions.map(([propertyName, value]) => ({ kind: 'eq', propertyName, value })),
    },
    requiredWhenMet: false,
  },
})

const STAGES = { type: { kind: 'list', elementType: { kind: 'ref', targetTypeId: 'dt_Stage' } } }

/**
 * Stage ids are made of the key cells: chapter "b" and number "a" give "b.a". A new number for a
 * chapter can therefore pass through to its stages and on to what refers to them.
 */
const start = buildProject({
  base: {
    // Some of the values name a row, some do so only after an edit.
    transforms: {
      go: {
        parameters: { stages: STAGES },
        outputs: [{ transform: 'go', arguments: { stages: 'static ["a.a","c.b"]' } }],
      },
    },
    types: {
      Chapter: { key: ['number'], properties: { number: 'string', note: 'string', before: 'ref Chapter' } },
      Stage: {
        key: ['chapter', 'number'],
        properties: { chapter: 'ref Chapter', number: 'string', next: 'ref Stage' },
      },
      Item: {
        properties: {
          note: 'string',
          stage: 'ref Stage',
          like: 'ref Item',
          rank: only(['like', 'x'], ['like', 'c'], ['id', 'y'], ['stage', 'b.a'], ['note', 'x']),
        },
      },
    },
    rows: {
      Chapter: { a: { number: 'a' }, b: { number: 'b', before: 'a' } },
      Stage: { 'a.a': { chapter: 'a', number: 'a' }, 'b.a': { chapter: 'b', number: 'a', next: 'a.a' } },
      Item: { x: { stage: 'a.a' }, y: { stage: 'b.a', like: 'x' } },
    },
  },
  game: {
    on: ['base'],
    overlays: { Item: { of: 'base.Item', properties: { rate: only(['like', 'y'], ['id', 'b'], ['id', 'x']) } } },
    rows: { 'base.Item': { z: { stage: 'b.a', like: 'y' } } },
    changes: { 'base.Item': { x: { note: 'n' } } },
  },
})

/**
 * Items are edited from both packages, as "game" has a row of its own and a change to a row of
 * "base".
 */
const TABLES = [
  ['base.Chapter', 'base'],
  ['base.Stage', 'base'],
  ['base.Item', 'base'],
  ['base.Item', 'game'],
] as const

/**
 * Three for each table, to match the column numbers 0 to 2 of an edit.
 */
const PROPERTIES: Readonly<Record<string, readonly string[]>> = {
  'base.Chapter': ['number', 'note', 'before'],
  'base.Stage': ['chapter', 'number', 'next'],
  'base.Item': ['note', 'stage', 'like'],
}

/** Short, so that edits meet each other. */
const text = fc.constantFrom('a', 'b', 'c', 'x', 'y', 'z', 'a.a', 'b.a', 'c.b')

/**
 * Half of the edits set cells, as "set" stands three times among six. The numbers are only places,
 * which are fitted to the rows present when the edit runs.
 */
const edit = fc.record({
  table: fc.constantFrom(...TABLES),
  kind: fc.constantFrom('set', 'set', 'set', 'rename', 'add', 'delete'),
  cells: fc.array(fc.tuple(fc.nat(9), fc.nat(2), fc.option(text)), { minLength: 1, maxLength: 4 }),
})

type Edit = typeof edit extends fc.Arbitrary<infer Value> ? Value : never

/**
 * Turns a random edit into a command for the project as it is now. Without a row to work on there
 * is no command, and the caller goes on to the next edit.
 */
function payloadOf(
  project: Project,
  { table: [type, packageId], kind, cells }: Edit,
  step: number,
): GridCommandPayload | undefined {
  const rows = new EditedRows(type, packageId)
  // Only the rows that this package holds itself; renames and deletions choose from these, while
  // cells are set on the rows in "seen".
  const own = project.getPackage(rows.packageId)?.authoredInstances.getByType(rows.type).toArray() ?? []
  const seen = rows.ids(project)
  const [[place, column, value]] = cells as [[number, number, StaticValue]]
  // The remainder makes each number a valid place: 7 among three rows is place 1. With no rows the
  // divisor is 1, and place 0 gives undefined.
  const target = own[place % Math.max(own.length, 1)]
  const name = PROPERTIES[type]?.[column] ?? ''
  switch (kind) {
    case 'set': {
      const changes = cells.flatMap(([row, property, written]) => {
        const id = seen[row % Math.max(seen.length, 1)]
        return id === undefined ? [] : rows.set(project, id, { [PROPERTIES[type]?.[property] ?? '']: written })
      })
      return changes.length === 0 ? undefined : { type: 'BATCH_UPDATE', changes }
    }
    case 'add':
      // The id may well be taken already, which is the point. The row key has to differ from the
      // others, so it carries the number of the step.
      return {
        type: 'ADD_ROWS',
        destination: { type: rows.type },
        rows: [
          { ...rows.newRow(String(value ?? 'new'), { [name]: value }), rowKey: rows.own('', `row_s${step}`).rowKey },
        ],
      }
    case 'rename':
      if (target === undefined) return undefined
      // Two rows at once, so that ids can be swapped: rows "a" and "b" with the texts "b" and "a".
      // With a single text "c" both rows ask for "c".
      return {
        type: 'PASTE_CELLS',
        renames: own.slice(0, 2).map((row, index) => ({
          ...rows.rename(row.id, String(cells[index]?.[2] ?? value ?? 'q')),
          target: { kind: 'authored', type: row.type, id: row.id, rowKey: row.rowKey },
        })),
        changes: [],
      }
    case 'delete':
      return target && { type: 'DELETE_ROWS', rows: [{ target: { kind: 'authored', ...target } }] }
  }
}

/** Rows that come back stand last; their order is not theirs to keep. */
const contentOf = (project: Project) =>
  Array.from(project, (pkg) => {
    // Types and transforms are compared as well, because their conditions and arguments name rows
    // and must come back with them.
    const { authoredInstances, overlayInstances, domainTypes, actionTransforms } = packageToSnapshotDto(pkg)
    return {
      domainTypes,
      actionTransforms,
      rows: authoredInstances.toSorted((a, b) => compareIdentifierOrdinal(a.rowKey, b.rowKey)),
      changes: overlayInstances.toSorted((a, b) => compareIdentifierOrdinal(a.sourceInstanceId, b.sourceInstanceId)),
    }
  })

const duplicates = (project: Project): readonly string[] =>
  Array.from(project).flatMap(({ id, authoredInstances }) => {
    const places = authoredInstances.toArray().map((row) => `${id}/${row.type.domainTypeId}/${row.id}`)
    // Keeps every occurrence after the first, so an empty list means that ids are unique within a
    // package and type.
    return places.filter((place, index) => places.indexOf(place) < index)
  })

const TARGETS: Readonly<Record<string, string>> = {
  before: 'Chapter',
  chapter: 'Chapter',
  next: 'Stage',
  stage: 'Stage',
  like: 'Item',
}

/** The row behind each reference in the package "base", by row key and property. */
function namedRows(project: Project): ReadonlyMap<string, string> {
  // Row keys are used on both sides because they stay when an id changes; the map can then be
  // compared before and after a rename.
  const rows = project.getPackage(PackageId.trusted('base'))?.authoredInstances.toArray() ?? []
  return new Map(
    rows.flatMap((row) =>
      Array.from(row.values).flatMap(([propertyId, value]): [string, string][] => {
        // Undefined for a property that is no reference. No row has the type "dt_undefined", so
        // such a cell drops out, as does a reference to a row that does not exist.
        const type = TARGETS[propertyId.replace('prop_', '')]
        const target = rows.find((one) => one.id === value && one.type.domainTypeId === `dt_${type}`)
        return target === undefined ? [] : [[`${row.rowKey}/${propertyId}`, target.rowKey]]
      }),
    ),
  )
}

test('whatever is edited, no two rows get one id, and all of it can be taken back', () => {
  fc.assert(
    fc.property(fc.array(edit, { minLength: 1, maxLength: 8 }), (edits) => {
      let project = start
      const made: { readonly rows: EditedRows; readonly change: InstanceRowsChange; readonly before: Project }[] = []
      for (const [step, one] of edits.entries()) {
        const payload = payloadOf(project, one, step)
        const [typeName, packageId] = one.table
        const rows = new EditedRows(typeName, packageId)
        const outcome = payload && rows.run(project, payload)
        // A refused edit and one without effect leave no change, so there is nothing to check or
        // to take back.
        if (outcome?.kind !== 'applied' || outcome.change === undefined) continue
        made.push({ rows, change: outcome.change, before: project })
        project = outcome.project
        expect(duplicates(project)).toEqual([])
        const written = new Set(outcome.change.values.map(({ rowKey, propertyId }) => `${rowKey}/${propertyId}`))
        const gone = new Set<string>(outcome.change.deleted.map(({ rowKey }) => rowKey))
        const named = namedRows(project)
        for (const [cell, target] of namedRows(made.at(-1)?.before ?? start)) {
          // A reference may differ afterwards only if the edit wrote the cell, deleted its target
          // or deleted the row that holds it.
          const isKept = !written.has(cell) && !gone.has(target) && !gone.has(cell.split('/')[0] ?? '')
          if (isKept) expect([cell, named.get(cell)]).toEqual([cell, target])
        }
      }
      // Last edit first, since each change expects the cells and rows as it left them.
      for (const { rows, change, before } of made.toReversed()) {
        const undone = rows.restore(project, change)
        // Nothing has been edited in between, so the undo must not have to leave anything
        // standing.
        expect(undone.keptCount).toBe(0)
        expect(contentOf(undone.project)).toEqual(contentOf(before))
        expect(contentOf(rows.restore(undone.project, undone.change, 'redo').project)).toEqual(contentOf(project))
        // A change recorded again from the projects before and after has to undo just as much as
        // the first one.
        const replayed = recordReplayedChange({ before, after: project }, change)
        expect(contentOf(rows.restore(project, replayed).project)).toEqual(contentOf(before))
        // The next older change is taken back from here, not from the project with all edits.
        project = undone.project
      }
    }),
    { numRuns: 200 },
  )
})

test('a row whose id fits its key by chance after a rename keeps it when the rename is taken back', () => {
  const stages = new EditedRows('base.Stage', 'base')
  const chapters = new EditedRows('base.Chapter', 'base')
  // The id "a.a" is taken, so that the row stays "b.a".
  const set = stages.apply(start, { type: 'BATCH_UPDATE', changes: stages.set(start, 'b.a', { chapter: 'a' }) }).project
  // With "a.a" deleted, its id is free. The remaining stage is still called "b.a", although its
  // cells now spell "a.a".
  const alone = stages.apply(set, { type: 'DELETE_ROWS', rows: [{ target: stages.own('a.a') }] }).project
  const number = (project: Project, id: string, value: string) =>
    chapters.apply(project, { type: 'BATCH_UPDATE', changes: chapters.set(project, id, { number: value }) })
  // Chapter "b" becomes "c", which frees the id "b" for the other chapter.
  const before = number(alone, 'b', 'c').project
  // Chapter "a" becomes "b" and the stage follows it, so its cells now spell "b.a", the id it had
  // all along.
  const { project, change } = number(before, 'a', 'b')
  // Undo returns the chapter to "a". Working out the stage's id from its key would give "a.a"
  // here, but the row was "b.a" before and has to stay so.
  const undone = chapters.restore(project, change)
  expect(contentOf(undone.project)).toEqual(contentOf(before))
  const replayed = change && recordReplayedChange({ before, after: project }, change)
  expect(contentOf(chapters.restore(project, replayed).project)).toEqual(contentOf(before))
  expect(contentOf(chapters.restore(undone.project, undone.change, 'redo').project)).toEqual(contentOf(project))
})
