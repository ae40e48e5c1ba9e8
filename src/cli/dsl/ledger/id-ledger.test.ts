import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { type IdLedger, ledgerText, parseIdLedger, readIdLedger } from './id-ledger.ts'

let folder = ''
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varn-ledger-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

const ledger: IdLedger = {
  retired: new Map([['whatever', 'any text']]),
  random: new Map([
    ['type:constructor', 'dt_b'],
    ['property:Item.name', 'prop_a'],
  ]),
  deterministicOverrides: new Map([['master/a:b:unmounted:#0', 'md_a']]),
}
const text = ledgerText(ledger)

test('a ledger comes back from its text, also in another order and layout', () => {
  expect(text).toMatch(
    /^\{\n {2}"schemaVersion": 1,\n {2}"retired": \{\n[\s\S]*"random": \{\n {4}"property:Item\.name"/,
  )
  expect(Result.unwrap(parseIdLedger(text))).toEqual(ledger)
  const { random, ...others } = JSON.parse(text)
  const turned = Object.fromEntries(Object.entries(random).toReversed())
  expect(Result.unwrap(parseIdLedger(JSON.stringify({ random: turned, ...others })))).toEqual(ledger)
})

const sections = { schemaVersion: 1, retired: {}, random: {}, deterministicOverrides: {} }
const written = (changes: object) => `${JSON.stringify({ ...sections, ...changes }, null, 2)}\n`

test.each<[string, string, readonly unknown[]]>([
  ['a list as section', written({ random: [] }), ['random must be an object']],
  [
    'faulty entries',
    written({ random: { '': 'a', 'type:A': '', 'type:B': 'ä', 'ui:A:definition': 'ui_a' } }),
    [
      'random contains an empty token',
      'random.type:A must be a non-empty string',
      'random.type:B has an invalid ID for its token kind: ä',
      'random.ui:A:definition is not a random identity token',
    ],
  ],
  [
    'a random token among the overrides',
    written({ deterministicOverrides: { 'type:A': 'dt_a' } }),
    ['deterministicOverrides.type:A is not a deterministic identity token'],
  ],
  [
    'a token that stands twice',
    text.replace('    "type:constructor"', '    "type:constructor": "dt_c",\n    "type:constructor"'),
    [expect.stringMatching(/^random\.type:constructor stands there twice/)],
  ],
  ['nothing but zeros', '\0\0', [expect.stringContaining('it is empty')]],
  ['a merge', `${text}<<<<<<< HEAD\n`, [expect.stringContaining('conflict marks of a merge')]],
  ['an unknown section', written({ retird: {} }), ['it has an unknown key "retird"']],
])('%s is told', (_, faulty, problems) => {
  expect(parseIdLedger(faulty)).toMatchObject({ kind: 'failure', error: { problems } })
})

test('a missing ledger is refused unless the build may write it, one of Windows is read, and one of a newer version asks for an update', async () => {
  const path = join(folder, 'index.ids.json')
  expect(await readIdLedger(path, false)).toMatchObject({ error: { code: 'CLI_DSL_LEDGER_MISSING' } })
  expect(await readIdLedger(path, true)).toMatchObject({ value: { text: undefined } })
  expect(await readIdLedger(folder, true)).toMatchObject({
    error: { code: 'CLI_DSL_LEDGER_UNREADABLE', detail: 'EISDIR' },
  })
  writeFileSync(path, `\uFEFF${text.replaceAll('\n', '\r\n')}`)
  expect(await readIdLedger(path, true)).toMatchObject({ value: { ledger, text } })
  writeFileSync(path, written({ schemaVersion: 2 }))
  expect(await readIdLedger(path, true)).toMatchObject({
    error: {
      code: 'CLI_DSL_LEDGER_INVALID',
      message: expect.stringMatching(/schemaVersion is 2.*\nUpdate KVX Varn\./),
    },
  })
})
