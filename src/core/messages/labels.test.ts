/*
 * Checks the sentence for a missing resource and the parameters for a repeated value, both through
 * a strict English translator. The sentences are written out, so new wording in the English locale
 * must be repeated here.
 */
import { expect, test } from 'vitest'
import { ApplicationError } from '#core/values/errors/application-error.ts'
import { CoreError } from '#core/values/errors/core-error.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { duplicateParams, notFound } from './labels.ts'

const en = await strictTranslator('en')

// Surprise has no translation context and so falls back to the general sentence.
test.each([
  ['Package', 'quests', 'The package "quests" was not found. It may have been deleted; choose again.'],
  ['DomainType', 'dt_1', 'The domain type was not found. It may have been deleted; choose again.'],
  ['Surprise', 'x', 'This was not found. It may have been deleted; choose again.'],
])('a missing %s is named as people know it', (resourceType, id, text) => {
  expect(notFound(en, ApplicationError.notFound(resourceType, id))).toBe(text)
})

// The text "x (name unknown)" shows that a property id passes through formatUnresolvedId.
test.each([
  ['DomainTypeName', { name: 'x' }],
  ['DependencyPackageId', {}],
  ['TargetPropertyId', { propertyId: 'x (name unknown)' }],
] as const)('a repeated %s gives its parameters', (entity, params) => {
  expect(duplicateParams(en, CoreError.duplicate(entity, 'x'))).toEqual(params)
})
