/*
 * Runs both finders of stale names on small documents held in memory, with the known paths given
 * as a list.
 */
import { expect, test } from 'vitest'
import { findPathFaults, findQuestionFaults } from './document-names.ts'

/**
 * `namesOf` and `tableOf` stand in comments alone and `oldDoor` in a test alone. `Table` and
 * `close` exist, but in different files, so `Table.close` counts as gone.
 */
const SOURCES = new Map([
  ['rows.ts', '/** Once `namesOf`. */\nexport const rowNamesIn = () => []\n  // As tableOf did.\n'],
  ['table.ts', 'export const Table = { open: () => {} }'],
  ['door.ts', 'export const close = () => {}'],
  ['door.test.ts', "test('oldDoor', () => {})"],
])

test.each([
  ['a function', '`rowNamesIn`', []],
  ['a member of a record', '`Table.open`', []],
  ['a function that is gone', '`rowNamesIn`, over `lost`', ['lost']],
  ['what only comments still name', '`namesOf` or `tableOf`', ['namesOf', 'tableOf']],
  ['what only a test still names', '`oldDoor`', ['oldDoor']],
  ['a member that only another record has', '`Table.close`', ['Table.close']],
])('a question answered by %s', (_, answer, gone) => {
  const questions = `| question | function |\n|---|---|\n| what is a row called? | ${answer} |`
  expect(findQuestionFaults(questions, SOURCES)).toMatchObject(
    gone.map((name) => ({ line: 3, rule: `names \`${name}\`, which the program does not have` })),
  )
})

test('a path of the architecture begins at the root or in the sources', () => {
  const architecture = '`core/rows` and [checks](tools/checks/order.ts)\n`npm run look`, `look/`, `core/lost/row.ts`'
  const known = ['src/core/rows', 'tools/checks/order.ts']
  expect(findPathFaults(architecture, (path) => known.includes(path))).toMatchObject([
    { line: 2, rule: 'leads to core/lost/row.ts, which does not exist' },
  ])
})
