/*
 * Checks which texts of a template are taken for credentials, and that event messages then lose
 * them. The template in the first constant serves the first test and the one about quoted
 * messages; the table in between tries other ways of writing YAML, for which writeYaml is no help
 * because it knows just one style.
 */
import { expect, test } from 'vitest'
import { credentialsIn, eventsWithoutCredentials } from './template-credentials.ts'
import { writeYaml } from './template-yaml.ts'

/**
 * Token and the second of the Keys have three characters, below the minimum of four, and
 * UploadToken is the word for no value, so none of them is found. The key in PEM form is found
 * line by line.
 */
const template = writeYaml({
  Resources: {
    Login: {
      Properties: {
        ClientId: 'public-id',
        ClientSecret: 'say "friend"',
        PrivateKeyPem: '-----BEGIN KEY-----\nMIIE\n-----END KEY-----\n',
        Settings: [{ clientSecret: 'second', password: 'third', name: 'main' }],
        Keys: ['k-100', 'k-2'],
        Token: 'abc',
        Action: { request: JSON.stringify({ name: 'main', clientSecret: 'inner' }) },
        UploadToken: null,
      },
    },
  },
})

test('credentials are found wherever a template holds them', () => {
  expect(new Set(credentialsIn(template))).toEqual(
    new Set([
      '-----BEGIN KEY-----',
      '-----END KEY-----',
      'MIIE',
      'say "friend"',
      'say \\"friend\\"',
      'second',
      'third',
      'k-100',
      'inner',
    ]),
  )
})

// The last case does not parse, so its words are all taken. It has no "main" for that reason:
// there the word would be returned too.
test.each([
  ['as JSON', '{"Login":{"ClientSecret":"hunter2","Name":"main"}}'],
  ['on one line', 'Login: { ClientSecret: hunter2, Name: main }'],
  ['with a comment behind it', 'ClientSecret: hunter2 # of the test server'],
  ['in single quotes', "ClientSecret: 'hunter2'"],
  ['below a name in quotes', '"ClientSecret" :\n  hunter2'],
  ['behind a question mark', '? ClientSecret\n: hunter2'],
  ['with escaped letters', 'ClientSecret: "hun\\x74er2"'],
  ['in another place', 'Name: &secret hunter2\nClientSecret: *secret'],
  ['inside a value that holds itself', 'Name: &all { long: hunter2, again: *all }\nKeys: *all'],
  ['in a template that cannot be read', 'Login: { ClientSecret: hunter2'],
])('a credential is found that people have written %s', (_, written) => {
  expect(credentialsIn(written)).toContain('hunter2')
  expect(credentialsIn(written)).not.toContain('main')
})

test('a password of digits is found as it is written', () => {
  // Read as a number it would also yield 12345, and the list would have two entries.
  expect(credentialsIn('Password: 0012345')).toEqual(['0012345'])
})

test('events quote no credential', () => {
  const event = { type: 'CREATE_FAILED', resourceName: 'Login', message: 'public-id: say "friend" is no secret of 16' }
  // The same credential in URL encoding, as a message may quote an address.
  const inUrl = { ...event, message: '?secret=say%20%22friend%22' }
  expect(eventsWithoutCredentials([event, inUrl], template)).toEqual([
    { ...event, message: 'public-id: (hidden) is no secret of 16' },
    { ...event, message: '?secret=(hidden)' },
  ])
})

test('nobody reads on for ever in the name that an event gives a resource, or is misled by it', () => {
  const event = { type: 'CREATE_FAILED', resourceName: `\u202e${'a'.repeat(9e5)}`, message: '' }
  // The sign that reverses the direction of text is shown as an escape. It counts as one of the
  // 1000 characters kept, so 999 letters follow.
  expect(eventsWithoutCredentials([event], template)).toEqual([
    { ...event, resourceName: `\\u202e${'a'.repeat(999)}…` },
  ])
})
