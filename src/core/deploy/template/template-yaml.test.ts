/*
 * Checks the YAML writer from two sides: random documents must survive being written and read by
 * the yaml library, and a table fixes the exact text where several spellings would read alike. The
 * later tests go through serializeDeployTemplate, which puts resources into such a document. They
 * cover the order of resources, finding their types again in the text, and the copy that hides
 * credentials.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { parse } from 'yaml'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { resourceTypesIn, serializeDeployTemplate, writeYaml, type YamlNode } from './template-yaml.ts'

/** Signs that mean something to YAML, or that a block cannot hold. */
const SIGNS = [
  ...' \t\n\r#:-?|>&*!%@`"\'{}[],~0123.eé🎉',
  '\0',
  '\x85',
  '\u2028',
  '\ufeff',
  '\ufffe',
  '\ud800',
  'true',
  '---',
]
const text = fc.oneof(
  fc.array(fc.constantFrom(...SIGNS, 'a', 'b'), { maxLength: 8 }).map((signs) => signs.join('')),
  fc.string({ unit: 'binary' }),
)
/**
 * Adding 0 turns -0 into 0, since the writer prints both as "0" and toEqual tells them apart.
 * Objects are generated as maps, which keep the order of keys such as "1" as well.
 */
const { document } = fc.letrec<{ document: YamlNode }>((tie) => ({
  document: fc.oneof(
    { maxDepth: 4 },
    text,
    fc.oneof(
      fc.integer(),
      fc.double({ noNaN: true, noDefaultInfinity: true }).map((n) => n + 0),
      fc.boolean(),
      fc.constant(null),
    ),
    fc.array(tie('document'), { maxLength: 3 }),
    fc.array(fc.tuple(text, tie('document')), { maxLength: 3 }).map((entries) => new Map(entries)),
  ),
}))

/**
 * Maps come back as maps, to be compared with the generated ones. With an alias count of 0 the
 * reader refuses any alias, so a writer that used anchors would fail here.
 */
const read = (yaml: string): unknown => parse(yaml, { mapAsMap: true, maxAliasCount: 0 })

test('what is read back equals what was written', () => {
  fc.assert(
    fc.property(document, (value) => {
      // The list around the value is needed because writeYaml takes no bare text. The fixed
      // example ends in a line of one blank, which a block would lose, so it has to be quoted.
      expect(read(writeYaml([value]))).toEqual([value])
    }),
    { numRuns: 2000, examples: [[' #\n ']] },
  )
})

test('a key of any length can be read', () => {
  // The key has 6 * 300 = 1800 characters, more than the 1024 of LONGEST_KEY, and is therefore
  // written behind a question mark.
  const value = new Map([['a_002d'.repeat(300), new Map([['Type', 'x']])]])
  expect(read(writeYaml(value))).toEqual(value)
})

const shared = { name: 'red', memo: null }

// In "|2-" the 2 states the indentation, which a reader could not tell from a first line that
// begins with a tab, and the "-" says that no line feed ends the text. 1e-7 becomes 1.0e-7, while
// -1.5e-9 has its point already.
test.each<[string, Exclude<YamlNode, string>, string]>([
  ['lines as a block', { text: 'line one\nline two' }, 'text: |-\n  line one\n  line two\n'],
  ['one line in quotes, whatever its length', { text: 'a'.repeat(200) }, `text: "${'a'.repeat(200)}"\n`],
  ['carriage returns in quotes', { text: 'a\r\nb' }, 'text: "a\\r\\nb"\n'],
  ['keys that would be read as something else', { true: 1, NO: 2, '1e3': 3 }, '"true": 1\n"NO": 2\n"1e3": 3\n'],
  ['a value that stands twice', [shared, shared], '- name: "red"\n  memo: null\n- name: "red"\n  memo: null\n'],
  ['very small and large numbers with a point', [1e-7, -1.5e-9, 1e21, 100], '- 1.0e-7\n- -1.5e-9\n- 1.0e+21\n- 100\n'],
  ['lines that begin with a tab', { text: '\ta\nb' }, 'text: |2-\n  \ta\n  b\n'],
  ['empty containers', { list: [], map: {} }, 'list: []\nmap: {}\n'],
])('writes %s', (_, value, expected) => {
  expect(writeYaml(value)).toBe(expected)
})

const declaredBy = MasterDataResourceId.trusted('r')

test('sorts only the resources, by code unit', () => {
  const resource = {
    type: 'KVX::Guild::Namespace',
    properties: new Map([
      ['Name', 'b'],
      ['Description', 'a'],
    ]),
    declaredBy,
  }
  // Capitals come before small letters by code unit, so b, a, B is written as B, a, b. The
  // properties keep Name before Description.
  const resources = new Map(['b', 'a', 'B'].map((name) => [name, { resource }]))
  const { yaml, resourceCount } = serializeDeployTemplate(resources, [])
  expect(resourceCount).toBe(3)
  expect(yaml.split('\n').slice(0, 7)).toEqual([
    'KVXTemplateFormatVersion: "2019-05-01"',
    'Resources:',
    '  B:',
    '    Type: "KVX::Guild::Namespace"',
    '    Properties:',
    '      Name: "b"',
    '      Description: "a"',
  ])
  expect(serializeDeployTemplate(new Map(), []).yaml).toBe('KVXTemplateFormatVersion: "2019-05-01"\nResources: {}\n')
})

test('resources are found in the text of a template, and nothing that only looks like one', () => {
  const types = new Map([
    ['Guild__Namespace__guilds', 'KVX::Guild::Namespace'],
    [`Script__Script__${'a_002d'.repeat(300)}__b`, 'KVX::Script::Script'],
  ])
  // A text that looks like the head of a resource. As a block inside Properties it moves eight
  // blanks to the right, and the pattern wants exactly two before a name.
  const properties = new Map([['Description', '  Quest__Namespace__q:\n    Type: "KVX::Quest::Namespace"']])
  const resources = new Map(Array.from(types, ([name, type]) => [name, { resource: { type, properties, declaredBy } }]))
  expect(resourceTypesIn(serializeDeployTemplate(resources, []).yaml)).toEqual(types)
})

test('a template is shown without its credentials, also those inside requests, and sent with them', () => {
  const request = JSON.stringify({ name: 'a', clientSecret: 's3cret' })
  const properties = new Map<string, StaticValue>([
    ['Name', 'login'],
    ['AwsSecretAccessKey', 's3cret'],
    ['GoogleSecret', null],
    ['Settings', { actions: [{ request }], password: ['s3cret'] }],
    ['Description', '{ "a": 1 }'],
  ])
  const { yaml, shownYaml } = serializeDeployTemplate(
    new Map([['A', { resource: { type: 'T', properties, declaredBy } }]]),
    [],
  )
  // The template to be sent keeps all three: the plain member, the one inside the JSON request and
  // the one in the password list.
  expect(yaml.match(/s3cret/g)).toHaveLength(3)
  expect(shownYaml).not.toContain('s3cret')
  const { Properties: shown } = parse(shownYaml).Resources.A
  // A list under a secret name is replaced as a whole, and a member without a value stays null.
  // The description keeps its blanks because a JSON text is replaced only when something in it was
  // hidden.
  expect(shown).toEqual({
    Name: 'login',
    AwsSecretAccessKey: '(hidden)',
    GoogleSecret: null,
    Settings: { actions: [{ request: '{"name":"a","clientSecret":"(hidden)"}' }], password: '(hidden)' },
    Description: '{ "a": 1 }',
  })
})
