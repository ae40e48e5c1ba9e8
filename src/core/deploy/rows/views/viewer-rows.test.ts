import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { composeCanonicalRows } from '#core/rows/composition/row-composition.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { ITEM } from '#fixtures/composed-rows.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { conflictViewerRows, settledHostRows } from './viewer-rows.ts'

const ITEMS = { types: { Item: { properties: { price: 'int32' } } } }

function viewed(project: Project, viewer: string) {
  const rows = composeCanonicalRows({ project, type: ITEM, scope: { kind: 'project' }, includeSuppressed: true })
  if (rows.kind === 'unresolved') throw new Error(rows.reason.kind)
  return { project, composition: rows.composition, viewerId: PackageId.trusted(viewer) }
}

test('a package sees its own rows first, then what it makes of those of others', () => {
  const project = buildProject({
    a: { ...ITEMS, rows: { Item: { plain: {}, changed: {}, taken: {}, gone: {}, both: {}, own: {} } } },
    b: { on: ['a'], changes: { 'a.Item': { gone: 'hidden', both: 'hidden' } } },
    c: {
      on: ['a', 'b'],
      rows: { 'a.Item': { own: { price: 1 } } },
      changes: {
        'a.Item': { changed: { price: 2 }, taken: 'hidden', both: 'hidden', gone: { price: 3 }, none: { price: 4 } },
      },
    },
  })
  const settled = settledHostRows(viewed(project, 'c'))
  expect(settled.rows.map(({ origin, id }) => [origin, id])).toEqual([
    ['local', 'own'],
    ['ancestor', 'plain'],
    ['overlaid', 'changed'],
    ['suppressed', 'taken'],
  ])
  expect(settled.rows[0]).toMatchObject({ note: { kind: 'shadow', packages: [{ packageId: 'a' }] } })
  expect([...settled.dormantSuppressions]).toEqual([['both', 'b']])
})

test('a row on which packages disagree is shown as each of them has it', () => {
  const variant = (price: number) => ({ on: ['a'], rows: { 'a.Item': { r: { price } } } })
  const project = buildProject({ a: ITEMS, b: variant(1), c: variant(2), d: { on: ['b', 'c'] } })
  const rows = conflictViewerRows(viewed(project, 'd'))
  expect(rows.map(({ values }) => [...values.values()])).toEqual([[1], [2]])
  expect(rows).toMatchObject([
    { note: { variantPackage: { packageId: 'b' }, conflicts: [{ kind: 'siblingAuthored' }], suppressed: false } },
    { note: { variantPackage: { packageId: 'c' } } },
  ])
  expect(new Set(rows.map(({ rowKey }) => rowKey)).size).toBe(2)
})
