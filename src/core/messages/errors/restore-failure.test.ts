/*
 * Pins the English sentences for data that could not be restored. The cases begin with the line
 * for a single fault, go on to the headline that names file and package, and end with how several
 * failures are counted and how a refusal inside a failure is worded. Most of them pass a classify
 * that returns undefined, and so act as a caller without words for refusals.
 */
import { expect, test } from 'vitest'
import type { RestoreFailure } from '#core/values/errors/application-error.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { formatRestoreFailures, frameLine } from './restore-failure.ts'

const en = await strictTranslator('en')
/**
 * Adds no failures without a place, so the outcome depends on the chained failures alone.
 */
const none = { files: [], unnamed: 0 }

const quests = { packageId: 'quests', packageName: 'Quests' }

/**
 * The problem has no value, which is why its line says "missing" and not what was found.
 */
const missingName: RestoreFailure = {
  frame: { path: ['types', 0, 'name'], problem: { kind: 'invalidField', expected: 'text' } },
  file: 'types.json',
}

/**
 * Expected although the case carries the value 3: for an unknown field the value is not shown.
 */
const UNKNOWN = '["a",1]: this version of KVX Varn does not know this field'

// null counts as a value that was found, unlike a value that is absent. In the last case the
// opening quote and 79 emoji make 80 characters, followed by the ellipsis in place of the rest. An
// emoji takes two UTF-16 units, so a cut by units could split one.
test.each<[string, RestoreFailure['frame']['problem'], string]>([
  ['a missing field', { kind: 'invalidField', expected: 'text' }, '["a",1]: missing (expected text)'],
  ['an unknown field', { kind: 'invalidField', expected: 'no such field', value: 3 }, UNKNOWN],
  ['another value', { kind: 'invalidField', expected: 'text', value: [3] }, '["a",1]: expected text, found [3]'],
  [
    'a repeated key, counted from 1',
    { kind: 'duplicateKey', key: 'k', firstIndex: 0, duplicateIndex: 3 },
    '["a",1]: entries 1 and 4 have the same key "k"',
  ],
  [
    'a reason with a text',
    { kind: 'invalidValue', reason: 'circularReference' },
    '["a",1]: the value is not allowed (it contains itself)',
  ],
  [
    'a reason without a text',
    { kind: 'invalidValue', reason: 'tooOld', value: null },
    '["a",1]: null is not allowed (tooOld)',
  ],
  ['a refused value', { kind: 'invalidComposition', value: 'x' }, '["a",1]: "x" was refused'],
  [
    'a long value, cut between characters',
    { kind: 'invalidComposition', value: '🎮'.repeat(100) },
    `["a",1]: "${'🎮'.repeat(79)}… was refused`,
  ],
])('the line names %s', (_, problem, line) => {
  expect(frameLine(en, { path: ['a', 1], problem })).toBe(line)
})

// A file without a package is covered by the next test.
test.each<[Pick<RestoreFailure, 'file' | 'package'>, string]>([
  [{}, 'The data cannot be read.'],
  [{ package: quests }, 'The data of the package "Quests" cannot be read.'],
  [{ file: 'a.json', package: quests }, 'The data in a.json of the package "Quests" cannot be read.'],
])('the headline names the place as far as it is known: %j', (place, headline) => {
  // Takes only the frame of missingName, since its file would otherwise appear in the headlines.
  const failure = { frame: missingName.frame, ...place }
  expect(formatRestoreFailures(en, [failure], none, () => undefined).headline).toBe(headline)
})

test('one failure is a headline with its place, several are counted', () => {
  const headline = 'The data in types.json cannot be read.'
  const cause = '["types",0,"name"]: missing (expected text)'
  expect(formatRestoreFailures(en, [missingName], none, () => undefined)).toEqual({ headline, causes: [cause] })
  // One failure with a place and one file without make 2. The headline of the first then moves
  // down among the causes, ahead of its own line.
  const both = { files: ['rows.json'], unnamed: 0 }
  expect(formatRestoreFailures(en, [missingName], both, () => undefined)).toEqual({
    headline: 'The data has 2 faults. Correct them, then try again.',
    causes: [headline, cause, 'rows.json cannot be read. Replace it with an intact copy, then try again.'],
  })
})

test('a failure without a place stands alone only when its file is known', () => {
  const file = formatRestoreFailures(en, [], { files: ['rows.json'], unnamed: 0 }, () => undefined)
  expect(file.causes).toEqual([])
  expect(file.headline).toContain('rows.json')
  // The count is 1 here too, but there is no file to name, so the counted headline stays, in the
  // singular.
  expect(formatRestoreFailures(en, [], { files: [], unnamed: 1 }, () => undefined)).toEqual({
    headline: 'The data has 1 fault. Correct it, then try again.',
    causes: ['A fault was reported without a file name.'],
  })
})

test('a refusal that the caller cannot word is still named', () => {
  const refused: RestoreFailure = {
    frame: { path: [], problem: { kind: 'invalidComposition' } },
    cause: { kind: 'refusal', error: { kind: 'packageNotEditable', packageId: 'quests' } },
  }
  // The empty path stands for the data as a whole. Without words from the caller, the reason shows
  // the kind of the refusal and what it carries.
  expect(formatRestoreFailures(en, [refused], none, () => undefined).causes).toEqual([
    '[]: these contents do not fit together',
    'Reason: packageNotEditable (packageId: quests)',
  ])
  expect(formatRestoreFailures(en, [refused], none, () => ['It is read-only']).causes).toContain('It is read-only')
})
