/*
 * Compares the field and parameter names of the real catalog with the credential list, so that a
 * new secret-like name fails here until it is listed.
 */
import { expect, test } from 'vitest'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { CREDENTIAL_FIELDS } from './credential-fields.ts'

const SECRET_TEXT = /secret|password$|token$|pem$|credential|encryption/i

test('every text of the catalog that is named like a secret is a credential', () => {
  const fields = [...realCatalog].flatMap(({ models, operations, transactions }) => [
    ...models.toArray().flatMap((model) => model.getPropertyEntries()),
    ...[...operations, ...transactions].flatMap(({ parameters }) => [...parameters]),
  ])
  // The type must be exactly 'string', so lists and other types with such names are passed over.
  const missed = fields.filter(
    ([name, { parsedType }]) =>
      parsedType.typeString === 'string' && SECRET_TEXT.test(name) && !CREDENTIAL_FIELDS.has(name),
  )
  expect(missed.map(([name]) => name)).toEqual([])
})
