/*
 * Pins down how a manifest is read, which dependencies are raised, and how its text is edited
 * without a fresh layout. The parser's result goes straight into the edits, because they work on
 * the original text it carries along and not on the parsed object. The last test leaves the
 * manifest aside and puts generated JSON through the two editing functions underneath.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { withAddedValue, withValue } from './json-layout.ts'
import { changedManifestText, parseUnityManifest, raiseUnityDependencyMinimums } from './unity-manifest.ts'

const TEXT = `{
    "scopedRegistries": [ { "name": "Studio", "url": "https://packages.studio", "scopes": ["com.studio"] } ],
    "dependencies": {
        "com.sdk.a": "1.2.0",
        "com.sdk.b": "1.4.0",
        "com.sdk.c": "https://example.com/c.git#v1",
        "com.sdk.d": "1.2.0"
    },
    "testables": ["com.sdk.a"]
}
`

test('only what is too old is raised, and no other line of the file changes', () => {
  const manifest = Result.unwrap(parseUnityManifest(TEXT))
  // With 1.3.0 required, "a" at 1.2.0 is raised and "b" at 1.4.0 is new enough. "c" is an address
  // that cannot be compared, "d" is too old but left alone, and "missing" is not listed, so it
  // turns up in neither result.
  const required = ['a', 'b', 'c', 'd', 'missing'].map((name) => ({
    packageName: `com.sdk.${name}`,
    minimumVersion: '1.3.0',
  }))
  const minimums = raiseUnityDependencyMinimums(manifest.dependencies, required, new Set(['com.sdk.d']))
  expect(minimums).toEqual({
    raised: [{ packageName: 'com.sdk.a', from: '1.2.0', to: '1.3.0' }],
    unverified: [{ packageName: 'com.sdk.c', source: 'https://example.com/c.git#v1', minimumVersion: '1.3.0' }],
  })
  const { raised } = minimums
  expect(changedManifestText(manifest, { raised, added: [] })).toBe(TEXT.replace('a": "1.2.0', 'a": "1.3.0'))
  const changed = changedManifestText(manifest, {
    raised: [],
    added: [{ packageName: 'com.sdk.missing', version: '2.0.0' }],
    addedRegistry: { name: 'SDK', url: 'https://packages.sdk', scopes: ['com.sdk'] },
  })
  // Keeps the lines that the old text does not contain. Two old entries show up as well: the
  // registry line loses its closing bracket to the new entry, and "d" gains a comma.
  const lines = TEXT.split('\n')
  expect(changed.split('\n').filter((line) => !lines.includes(line))).toEqual([
    expect.stringContaining('"https://packages.studio"'),
    '        {',
    '            "name": "SDK",',
    '            "url": "https://packages.sdk",',
    '            "scopes": [',
    '                "com.sdk"',
    '            ]',
    '        } ],',
    '        "com.sdk.d": "1.2.0",',
    '        "com.sdk.missing": "2.0.0"',
  ])
})

test('the byte order mark of some editors stays', () => {
  // The mark is cut off only for parsing. The edits start from the untouched text, so it is still
  // in front afterwards.
  const manifest = Result.unwrap(parseUnityManifest('\uFEFF{ "dependencies": { "a": "1.0.0" } }'))
  const raised = [{ packageName: 'a', from: '1.0.0', to: '1.1.0' }]
  expect(changedManifestText(manifest, { raised, added: [] })).toBe('\uFEFF{ "dependencies": { "a": "1.1.0" } }')
})

test.each([
  ['{', { kind: 'notJson' }],
  ['[]', { kind: 'notObject' }],
  ['{}', { kind: 'dependenciesNotObject' }],
  ['{ "dependencies": { "a": 1 } }', { kind: 'dependencySourceInvalid', packageName: 'a' }],
  ['{ "dependencies": {}, "scopedRegistries": {} }', { kind: 'scopedRegistriesNotArray' }],
  [
    '{ "dependencies": {}, "scopedRegistries": [{ "name": "a", "url": "b" }] }',
    { kind: 'scopedRegistryInvalid', index: 0 },
  ],
])('%s is refused', (text, error) => {
  expect(parseUnityManifest(text)).toEqual({ kind: 'failure', error })
})

test('whatever else a text holds, one value changes and another one is added', () => {
  // A text has no negative zero.
  const json = fc.jsonValue().map((value) => JSON.parse(JSON.stringify(value)))
  fc.assert(
    fc.property(
      fc.dictionary(fc.string(), json),
      json,
      fc.constantFrom(undefined, 1, 3, '\t'),
      (others, value, indentation) => {
        // The fixed keys come after the generated ones, so a generated "list" or "changed" cannot
        // displace the values that the edits aim at.
        const content = { ...others, list: [1], changed: { old: 1 } }
        const text = JSON.stringify(content, null, indentation)
        expect(JSON.parse(withValue(text, ['changed'], value))).toEqual({
          ...content,
          changed: value,
        })
        // With a name, the value becomes a member of an object; with undefined in its place it is
        // appended to an array, so [1] becomes [1, 2].
        const added = withAddedValue(withAddedValue(text, ['changed'], 'new', value), ['list'], undefined, 2)
        expect(JSON.parse(added)).toEqual({
          ...content,
          list: [1, 2],
          changed: { old: 1, new: value },
        })
      },
    ),
  )
})
