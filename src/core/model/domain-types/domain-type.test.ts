/*
 * Checks two operations on restored domain types: renaming a package id through everything a
 * declaration holds, and listing the properties that its actions read. The inputs are stored
 * fixtures, so each test also passes through the restore step.
 */
import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import {
  FULL_STORED_TYPES,
  inlineListOf,
  STORED_TYPES,
  storedAction,
  storedProperty,
  storedSchema,
} from '#fixtures/stored-types.ts'
import { DomainType, iterateDirectActionReferencedPropertyIds } from './domain-type.ts'
import { restoreDomainType } from './restore-domain-type.ts'

test('a new package id reaches every reference, and a type without one stays the same', () => {
  const type = Result.unwrap(restoreDomainType(FULL_STORED_TYPES.overlay))
  const [base, core] = [PackageId.trusted('base'), PackageId.trusted('core')]
  const renamed = Result.unwrap(DomainType.renamePackageId(type, base, core))
  // The quotes in the pattern limit the replacement to whole strings equal to base, so a longer
  // text that merely contains the word must stay as it was.
  expect(JSON.stringify(DomainType.toSnapshotDto(renamed))).toBe(
    JSON.stringify(DomainType.toSnapshotDto(type)).replaceAll('"base"', '"core"'),
  )
  // `toBe` compares identity: a rename that finds nothing to change has to return the very same
  // object, not an equal copy.
  expect(Result.unwrap(DomainType.renamePackageId(type, core, base))).toBe(type)
})

test('a new package id that gives two actions one key is refused', () => {
  // Renaming core to base changes the package of this target, and from then on both Buy actions
  // have the same key.
  const target = { sourcePackageId: 'core', resourceKind: 'userData', resourceId: 'ud_items' }
  const schema = storedSchema([], {
    delegatedActions: [storedAction('Buy'), storedAction('Buy', { targetResource: target })],
  })
  // The actions sit in the element schema of a list, so the rename has to reach nested schemas and
  // carry their refusal up to the type.
  const declared = [storedProperty('rewards', { type: inlineListOf(schema) })]
  const type = Result.unwrap(restoreDomainType({ ...STORED_TYPES.local, declared }))
  expect(DomainType.renamePackageId(type, PackageId.trusted('core'), PackageId.trusted('base'))).toMatchObject({
    error: { kind: 'duplicate', entity: 'DelegatedAction' },
  })
})

test('what actions read is listed as often as it is read', () => {
  const type = Result.unwrap(restoreDomainType(FULL_STORED_TYPES.overlay))
  // The ids are not deduplicated, so prop_price appears twice. Reads by parameter overrides come
  // first, then those by property transforms.
  expect(iterateDirectActionReferencedPropertyIds(type)).toEqual([
    'prop_price',
    'prop_code',
    'prop_price',
    'prop_count',
  ])
})
