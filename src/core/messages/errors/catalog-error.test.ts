/*
 * Follows a catalog schema error along its whole way to the user: it is mapped to an application
 * error, worded in English and joined into one line.
 */
import { expect, test } from 'vitest'
import { CatalogSchemaError } from '#core/catalog/schema/schema-type.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { errorWordingIn } from './error-wording.ts'

test('a model that the catalog lacks is named with its service', async () => {
  const { errorLine } = errorWordingIn({ translations: await strictTranslator('en') })
  const missing = { service: KvxServiceName.trusted('shop'), model: KvxModelName.trusted('Price') }
  // The first argument of missingModel, innerModel, does not appear in the expected line; model
  // and service do.
  expect(errorLine(toApplicationError(CatalogSchemaError.missingModel('innerModel', missing)))).toBe(
    'The backend catalog lacks the model Price of the service shop. Install the newest version of KVX Varn.',
  )
})
