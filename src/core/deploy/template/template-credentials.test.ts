import { expect, test } from 'vitest'
import { credentialsIn, eventsWithoutCredentials } from './template-credentials.ts'
import { writeYaml } from './template-yaml.ts'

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
        UploadToken: null,
      },
    },
  },
})

test('credentials are found wherever a template holds them', () => {
  expect(new Set(credentialsIn(template))).toEqual(
    new Set(['-----BEGIN KEY-----', '-----END KEY-----', 'MIIE', 'say "friend"', 'second', 'third', 'k-100']),
  )
})

test('a template that people have written can have single quotes', () => {
  expect(credentialsIn("Properties:\n  ClientSecret: 'it''s me'\n")).toEqual(["it's me"])
})

test('events quote no credential', () => {
  const event = { type: 'CREATE_FAILED', resourceName: 'Login', message: 'public-id: say "friend" is no secret of 16' }
  expect(eventsWithoutCredentials([event], template)).toEqual([
    { ...event, message: 'public-id: (hidden) is no secret of 16' },
  ])
})
