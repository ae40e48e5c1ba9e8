/*
 * Gives `findImportFaults` small source trees as records from path to text and reads its findings
 * as single lines. The table holds trees that break one rule each; the last test holds a tree
 * where neighbouring, permitted forms must pass. Nothing is read from `src`, but the folder order
 * and the package lists are the real ones, so a change to those can turn cases around.
 */
import { expect, test } from 'vitest'
import { findImportFaults } from './import-rules.ts'

/**
 * Findings about a whole file, such as a circle or a wrong folder, have no line and leave nothing
 * between the colon and the rule.
 */
const check = (files: Record<string, string>): string[] =>
  findImportFaults(new Map(Object.entries(files))).map(({ file, line, rule }) => `${file}:${line ?? ''} ${rule}`)

/**
 * Folder order is judged by paths alone, so this text only has to exist and bring no fault of its
 * own.
 */
const later = 'export type Later = string\n'

// Each row has a title, the files and a pattern for the finding. Patterns with a number pin the
// line as well: the name exported again is reported at 3, where the export stands, not at its
// import on 1. Imports of types count like imports of values, both for the order and for circles.
test.each([
  ['node in core', { 'core/values/a.ts': "import { readFile } from 'node:fs'\n" }, /a\.ts:1 imports "node:fs"/],
  [
    'a value from a later folder',
    { 'core/values/a.ts': "import { b } from '#core/catalog/b.ts'\n", 'core/catalog/b.ts': later },
    /later folder \(core\/catalog comes after core\/values\)/,
  ],
  [
    'a type from a later folder, over several lines',
    { 'core/values/a.ts': "import type {\n  Later,\n} from '#core/catalog/b.ts'\n", 'core/catalog/b.ts': later },
    /later folder/,
  ],
  [
    'a type named in place',
    { 'core/values/a.ts': "export type A = import('#core/catalog/b.ts').Later\n", 'core/catalog/b.ts': later },
    /later folder/,
  ],
  [
    'a circle of two files',
    { 'core/values/a.ts': "import './b.ts'\n", 'core/values/b.ts': "import type { A } from './a.ts'\n" },
    /circle: core\/values\/a\.ts -> core\/values\/b\.ts -> core\/values\/a\.ts/,
  ],
  ['upward path', { 'core/values/a.ts': "import { b } from '../b.ts'\n" }, /upwards/],
  ['re-export', { 'core/values/a.ts': "export { b } from './b.ts'\n" }, /exports ".\/b.ts" again/],
  [
    'an import exported again by its name',
    { 'core/values/a.ts': "import { b } from './b.ts'\n\nexport { b }\n" },
    /a\.ts:3 exports ".\/b.ts" again/,
  ],
  ['host in the window', { 'ui/shell/a.ts': "import '#host/files/b.ts'\n" }, /ui never imports host/],
  ['shell in the command line', { 'cli/frame/a.ts': "import '#host/shell/b.ts'\n" }, /cli never imports host\/shell/],
  ['catalog files', { 'core/catalog/a.ts': "const files = import.meta.glob('#catalog/**/*.json')\n" }, /catalog files/],
  [
    'catalog files in a list',
    { 'core/catalog/a.ts': "const files = import.meta.glob<string>(['#catalog/**/*.json', '!#catalog/x.json'])\n" },
    /catalog files/,
  ],
  [
    'an import with a comment between its braces',
    {
      'core/values/a.ts': "import {\n  // the old one\n  b, /* and */ c,\n} from '#core/catalog/b.ts'\n",
      'core/catalog/b.ts': later,
    },
    /a\.ts:1 .*later folder/,
  ],
  ['a fixture in the program', { 'core/values/a.ts': "import { b } from '#fixtures/b.ts'\n" }, /a fixture/],
  ['a package of another folder', { 'core/values/a.ts': "import i18next from 'i18next'\n" }, /package "i18next"/],
  ['a package of tests', { 'host/files/a.ts': "import { test } from 'vitest'\n" }, /"vitest", which only developers/],
  ['the clock', { 'core/values/a.ts': 'const now = Date.now()\n' }, /reads the clock/],
  ['the clock by another name', { 'core/values/a.ts': '\nconst now = Date.now\n' }, /a\.ts:2 reads the clock/],
  ['the clock as text', { 'codegen/emit/a.ts': 'const now = Date()\n' }, /reads the clock/],
  ['a new date', { 'core/values/a.ts': 'const now = new Date()\n' }, /reads the clock/],
  ['a folder that nobody knows', { 'core/helpers/a.ts': '' }, /outside the folders/],
])('refuses %s', (_, files, expected) => {
  const faults = check(files as unknown as Record<string, string>)
  expect(faults.join('\n')).toMatch(expected)
  // One broken rule must give one finding: a refused import may not be reported under a second
  // rule, nor a circle once for each of its files.
  expect(faults).toHaveLength(1)
})

// Near misses: `new Date(0)` has an argument and so reads no clock, `new Date()` stands in a
// comment, and the word `from` stands inside a string.
test('accepts imports from earlier folders, packages in their place and fixtures in tests', () => {
  expect(
    check({
      'core/values/a.ts': "import { z } from 'zod'\n",
      'core/catalog/b.ts': "import { a } from '#core/values/a.ts'\nimport { c } from './c.ts'\n",
      'core/catalog/b.test.ts': "import { d } from '#fixtures/d.ts'\nimport { b } from './b.ts'\n",
      'core/catalog/c.ts': "export const text = 'from elsewhere' // new Date()\nconst day = new Date(0)\n",
      'ui/shell/catalog/e.ts': "const files = import.meta.glob('#catalog/**/*.json')\n",
    }),
  ).toEqual([])
})
