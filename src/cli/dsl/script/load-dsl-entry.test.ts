import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Result } from '#core/values/result.ts'
import { loadDslEntry } from './load-dsl-entry.ts'
import { runScriptCode } from './run-script-code.ts'

let folder = ''
beforeEach(() => {
  folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-script-')))
})
afterEach(() => rmSync(folder, { recursive: true }))

const marker = { name: 'marker' }
const modules = new Map([['kvx-varn-dsl', { marker }]])

function load(files: Readonly<Record<string, string>>) {
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), text)
  }
  const loaded = loadDslEntry(join(folder, 'index.ts'), modules)
  return loaded.kind === 'success'
    ? Result.success({ ...loaded.value.exports })
    : Result.failure(loaded.error.replaceAll(/\S*varn-script-\w+\//g, ''))
}

test('a script gets its own files, data, texts and the module, each once and afresh', () => {
  const files = {
    'index.ts': `
      import { marker } from 'kvx-varn-dsl'
      import data from './data.json'
      import text from './data.json?raw'
      import { items } from './items'
      import { same } from './parts'
      export const found: object = { marker, data, text, count: items.push('gold'), isSame: same === items }`,
    'data.json': '{"a":1}',
    'items.ts': 'export const items: string[] = []',
    'parts/index.ts': `export { items as same } from '../parts/../items.ts'`,
  }
  const expected = { marker, data: { a: 1 }, text: '{"a":1}', count: 1, isSame: true }
  expect(load(files)).toEqual(Result.success({ found: expected }))
  expect(load({ 'data.json': '{"a":2}' })).toEqual(
    Result.success({ found: { ...expected, data: { a: 2 }, text: '{"a":2}' } }),
  )
})

test('data and texts may begin with the mark that shells of Windows write', () => {
  const script = `import data from './a.json'; import text from './a.json?raw'; export const found = [data, text]`
  expect(load({ 'index.ts': script, 'a.json': '\ufeff{"a":1}' })).toEqual(
    Result.success({ found: [{ a: 1 }, '{"a":1}'] }),
  )
})

test.each<[string, Readonly<Record<string, string>>, string | RegExp]>([
  ['no entry', {}, /^index\.ts does not exist: pass --entry .*, or make a first one with dsl init$/],
  [
    'a library',
    { 'index.ts': `import 'node:fs'` },
    'index.ts imports "node:fs", but no file is there: looked for node:fs, node:fs.ts, node:fs/index.ts. A DSL may ' +
      'import .ts and .json files by relative paths, any file with ?raw as text, and kvx-varn-dsl',
  ],
  [
    'another query',
    { 'index.ts': `import './a.ts?raw?raw'`, 'a.ts': '' },
    'index.ts imports "./a.ts?raw?raw"; the only query a DSL import may carry is ?raw, which reads the file as text',
  ],
  [
    'another kind of file',
    { 'index.ts': `import './a.css'`, 'a.css': '' },
    /^index\.ts imports "\.\/a\.css", a file a DSL cannot import as a module\. A DSL may import \.ts and/,
  ],
  ['damaged data', { 'index.ts': `import './a.json'`, 'a.json': '{' }, /^a\.json is not valid JSON: /],
  [
    'top-level await below',
    { 'index.ts': `import './a.ts'`, 'a.ts': 'await 1' },
    'index.ts or a module it imports uses top-level await, which a DSL cannot use: build the package without awaiting ' +
      'at the top level of a module',
  ],
  [
    'an enum',
    { 'index.ts': 'const a = 1\nenum E { a }' },
    /^index\.ts:2: .*: replace enum, namespace and parameter properties with plain objects and functions$/,
  ],
  ['invalid syntax', { 'index.ts': '\n\nconst = 1' }, /^index\.ts:3: .*; correct the syntax and run the build again$/],
  ['a merge conflict', { 'index.ts': '<<<<<<< HEAD' }, /^index\.ts:1: Merge conflict marker encountered\. The file /],
  [
    'a type imported as a value',
    { 'index.ts': `import './a.ts'`, 'a.ts': `import { Display } from 'kvx-varn-dsl'` },
    /^a\.ts imports Display from "kvx-varn-dsl", which exports no value .* with `import type \{ Display \}` /,
  ],
  [
    'a failure in a function of another file',
    { 'index.ts': `import { f } from './a.ts'\nf()`, 'a.ts': `export const f = () => {\n  throw new Error('no') }` },
    'Evaluating index.ts failed at a.ts:2:9: no. Fix the DSL there and run the build again',
  ],
  [
    'an import that no file can be',
    { 'index.ts': `import './${'a'.repeat(300)}'` },
    /^index\.ts imports "\.\/a+", but no file is there/,
  ],
  [
    'a thrown symbol',
    { 'index.ts': `throw Symbol('no')` },
    'Evaluating index.ts failed at index.ts:1: Symbol(no). Fix the DSL there and run the build again',
  ],
  [
    'a thrown text',
    {
      'index.ts': `import { f } from './a.ts'\nif (!f) throw 'yes'\nf()`,
      'a.ts': `export const f = () => {\n  throw 'no' }`,
    },
    'Evaluating index.ts failed at a.ts:2: no. Fix the DSL there and run the build again',
  ],
  [
    'a thrown text that two lines can have thrown',
    { 'index.ts': `const say = (it: string) => { throw it }\nif (say.length > 5) throw 5\nsay('no')` },
    'Evaluating index.ts failed: no. Fix the DSL and run the build again',
  ],
  [
    'a second default export',
    { 'index.ts': `import './a.ts'`, 'a.ts': 'export default 1\n\nexport default 2' },
    'a.ts:3 exports a second default. Remove one of the two and run the build again',
  ],
  [
    'a name that is declared twice',
    { 'index.ts': 'const item = 1\nconst other = 2\nexport const item = 3' },
    'index.ts:3 declares item a second time. Remove one of the two and run the build again',
  ],
])('%s is told with its place and the way out', (_, files, message) => {
  const loaded = load(files)
  expect(loaded.kind === 'failure' && loaded.error).toEqual(
    typeof message === 'string' ? message : expect.stringMatching(message),
  )
})

test.each(['exit', 'reallyExit'])('a script neither ends the command by %s nor writes into its output', (name) => {
  const out = vi.spyOn(process.stdout, 'write').mockReturnValue(true)
  const err = vi.spyOn(process.stderr, 'write').mockReturnValue(true)
  const { exit } = process
  const files = { 'index.ts': `process.stdout.write('note')\n\nprocess.${name}(0)` }
  expect(runScriptCode(() => load(files))).toEqual(
    Result.failure(
      `Evaluating index.ts failed at index.ts:3:9: process.${name} was called, which a DSL cannot do. Fix the DSL ` +
        'there and run the build again',
    ),
  )
  expect([out.mock.calls, err.mock.calls]).toEqual([[], [['note']]])
  expect(process.exit).toBe(exit)
  vi.restoreAllMocks()
})
