/*
 * Runs the project JSON reader and writer against real files, so parsing, schema checks, size
 * limits and replacement are tested together. Each test gets its own temporary folder, and the
 * shared `path` names the file that reads and writes use unless a test points it elsewhere.
 * Refusals come back as results and not as exceptions, so the tests compare their kinds and
 * details.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { z } from 'zod'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { projectJsonText, readJsonFile, writeJsonFile } from './project-json.ts'
import { ReadBoundary } from './read-boundary.ts'

let folder = ''
let path = ''

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varn-project-json-'))
  path = join(folder, 'row.json')
})
afterEach(() => rmSync(folder, { recursive: true }))

/**
 * The union and the patterned record keys make Zod nest issues inside others, which the reader
 * must unfold to name the real fault.
 */
const pair = z.strictObject({
  a: z.union([z.strictObject({ b: z.number() }), z.string()]),
  c: z.record(z.string().regex(/^x/, 'must begin with x'), z.number()),
})
/**
 * Project files are read only inside a boundary, so each read enters one around `folder`. `path`
 * is looked up at the call.
 */
const read = (schema: z.ZodType = pair) => ReadBoundary.enter(folder, [], () => readJsonFile(path, schema))

test('what was written is read back', async () => {
  const value = { a: 'text', c: { x: 1 } }
  expect(await writeJsonFile(path, value)).toMatchObject({ kind: 'success' })
  expect(readFileSync(path, 'utf8')).toBe('{\n  "a": "text",\n  "c": {\n    "x": 1\n  }\n}\n')
  expect(read()).toEqual({ kind: 'success', value })
  // No temporary file may stay beside the target.
  expect(readdirSync(folder)).toEqual(['row.json'])
})

test('a number of any size that was written is read back', async () => {
  // 2 ** 60 is 1152921504606846976 but is written as 1152921504606847000. The reader accepts those
  // digits because they equal `String(value)`, though the exact values differ. 1e21 is written as
  // 1e+21, which is not a plain run of digits.
  const value = { a: 'text', c: { x: 2 ** 60, xy: -(2 ** 69), xz: 1e21 } }
  expect(await writeJsonFile(path, value)).toMatchObject({ kind: 'success' })
  expect(read()).toEqual({ kind: 'success', value })
})

test.each<[string, string, object]>([
  ['no JSON', '{"a": 1,}', { kind: 'invalid_json', hasConflictMarks: false }],
  [
    'two versions of a line',
    '{\n<<<<<<< HEAD\n"a": 1\n=======\n"a": 2\n>>>>>>> other\n}',
    { kind: 'invalid_json', hasConflictMarks: true },
  ],
  ['a number that would be rounded', '{"c":{"x":12345678901234567890}}', { number: '12345678901234567890' }],
  [
    'another form',
    '{"a":{"b":"1"},"c":{"y":1}}',
    {
      kind: 'schema_violation',
      cause: new Error(
        'Schema validation failed: a.b: Invalid input: expected number, received string; a: Invalid input: expected string, received object; c.y: must begin with x',
      ),
    },
  ],
])('a file with %s is refused with the reason', (_, text, error) => {
  writeFileSync(path, text)
  expect(read()).toMatchObject({ kind: 'failure', error })
})

test('numbers that stay as they are may have many digits, and so may texts', () => {
  // Long digit runs start the search for rounded numbers, yet none counts: the first is a text,
  // the next two are exact doubles at the edge of 2 ** 53, and the last has a fraction.
  const text = '{"a":"12345678901234567890","c":{"x":9007199254740991,"xy":-9007199254740992,"xz":0.12345678901234567}}'
  writeFileSync(path, text)
  expect(read()).toEqual({ kind: 'success', value: JSON.parse(text) })
})

test('a long list of faults is cut', () => {
  // Eleven faults are one more than the message lists, so it ends with 0 to 9 and the dots.
  writeFileSync(path, JSON.stringify(Array.from({ length: 11 }, () => 'x')))
  const result = read(z.array(z.number()))
  const message = result.kind === 'failure' ? result.error.cause.message : ''
  expect(message.split('; ')).toHaveLength(10)
  expect(message).toMatch(/^Schema validation failed: 0: .*; 9: .* \.\.\.$/)
})

test.each<[string, StaticValue, string]>([
  [
    'the values of a row by property',
    { id: 'r', rowKey: 'k', values: { b: { z: 1, a: 2 }, a: 1 } },
    '{"id":"r","rowKey":"k","values":{"a":1,"b":{"z":1,"a":2}}}',
  ],
  [
    'the values that overlay a row by property',
    { sourceInstanceId: 'r', overrides: { b: 1, a: 1 }, suppressed: false },
    '{"sourceInstanceId":"r","overrides":{"a":1,"b":1},"suppressed":false}',
  ],
  ['anything else as it is given', { values: { b: 1, a: 1 }, a: 1 }, '{"values":{"b":1,"a":1},"a":1}'],
])('the writer orders %s', (_, value, expected) => {
  const text = projectJsonText(value)
  // Parsing and writing again drops the indentation but keeps the member order, which `toEqual` on
  // objects would not check.
  expect(text.kind === 'success' && JSON.stringify(JSON.parse(text.value))).toBe(expected)
})

test.each<[string, StaticValue, object]>([
  [
    'a number that JSON cannot write',
    { a: null, b: [{ c: Number.NaN }] },
    { kind: 'nonFiniteNumber', key: 'c', value: Number.NaN },
  ],
  ['more than is read back', 'x'.repeat(65_534), { kind: 'tooLarge', sizeBytes: 65_537, maxBytes: 65_536 }],
])('%s is refused', (_, value, error) => {
  // 65,534 letters, two quotes and the final line break make 65,537 bytes, one too many. In the
  // other case the genuine null under `a` must not be taken for the NaN, which JSON also writes as
  // null.
  expect(projectJsonText(value, 'header')).toEqual({ kind: 'failure', error })
})

test('a refused write leaves the file as it was', async () => {
  await writeJsonFile(path, { a: 1 })
  // The text is made before the file is touched, so NaN stops the write early.
  expect(await writeJsonFile(path, Number.NaN)).toMatchObject({ kind: 'failure' })
  expect(readFileSync(path, 'utf8')).toBe('{\n  "a": 1\n}\n')
})

test('a write into a missing folder is refused with the cause', async () => {
  path = join(folder, 'missing', 'row.json')
  expect(await writeJsonFile(path, 1)).toMatchObject({
    kind: 'failure',
    error: { kind: 'refused', cause: { code: 'ENOENT' } },
  })
})
