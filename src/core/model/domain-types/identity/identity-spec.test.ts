/*
 * Follows the identity of a type through chains of overlays and checks both the key and where it
 * came from. Each chain starts with a local type, and every overlay is resolved against the result
 * for the type before it. Conflicts between a single entry and a key are tested on resolved and on
 * authored identities, since the two can differ.
 */
import { expect, test } from 'vitest'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import { restoreDomainType } from '#core/model/domain-types/restore-domain-type.ts'
import { Result } from '#core/values/result.ts'
import { STORED_TYPES } from '#fixtures/stored-types.ts'
import { IdentitySpec, ResolvedIdentity } from './identity-spec.ts'

/**
 * Fails the test at once when a fixture cannot be restored, instead of passing a failure on to the
 * assertions.
 */
const typeOf = (stored: object): DomainType => Result.unwrap(restoreDomainType(stored))
const local = (fields: object) => typeOf({ ...STORED_TYPES.local, ...fields })
const overlay = (fields: object) => typeOf({ ...STORED_TYPES.overlay, ...fields })

/** The identity of the last of several types, each an overlay of the one before. */
const resolve = (...lineage: readonly DomainType[]): ResolvedIdentity =>
  lineage.reduce<ResolvedIdentity>(
    (source, type) =>
      type.kind === 'local' ? ResolvedIdentity.fromLocal(type) : ResolvedIdentity.fromOverlay(type, source),
    { singleEntry: false, singleEntryOrigin: 'none', compositeKeyOrigin: 'none' },
  )

/**
 * The types from here on are shared by several tests, each of which puts them into chains of its
 * own.
 */
const keyed = local({ compositeKey: ['a', 'b'] })
const overriding = overlay({ compositeKeyMode: { kind: 'override', members: ['c'] } })
const suppressing = overlay({ compositeKeyMode: { kind: 'suppress' } })
const plain = overlay({})

// Rows differ in origin even where the key is the same. After keyed and suppressing the origin is
// `suppressed`, but one plain overlay further it is `none`, because that overlay inherits a
// missing key and decides nothing itself.
test.each([
  ['a type without a key', [local({}), plain], 'none', undefined],
  ['a key without members', [local({ compositeKey: [] })], 'none', undefined],
  ['its own key', [keyed], 'authored', ['a', 'b']],
  ['the key of its source', [keyed, plain, plain], 'inherited', ['a', 'b']],
  ['a key in place of the inherited one', [keyed, overriding], 'authored', ['c']],
  ['no key, by its own decision', [keyed, suppressing], 'suppressed', undefined],
  ['no key, by the decision of its source', [keyed, suppressing, plain], 'none', undefined],
])('%s', (_, lineage, compositeKeyOrigin, compositeKey) => {
  expect(resolve(...lineage)).toMatchObject({ compositeKeyOrigin, compositeKey })
})

test('a single entry stays one in every overlay', () => {
  const single = local({ singleEntry: true })
  // The overlay does not set the flag itself, so its origin is `inherited` and not `authored`.
  expect(resolve(single, plain)).toMatchObject({ singleEntry: true, singleEntryOrigin: 'inherited' })
  // The source has no single entry, so the overlay's own flag decides.
  expect(resolve(keyed, overlay({ singleEntry: true }))).toMatchObject({ singleEntryOrigin: 'authored' })
})

test('a single entry cannot have a key as well', () => {
  // The flag comes from the source and the key c from the overlay; neither declaration is in
  // conflict by itself.
  expect(IdentitySpec.hasConflict(resolve(local({ singleEntry: true }), overriding))).toBe(true)
  // Suppressing leaves no members, so the inherited flag has nothing to clash with.
  expect(IdentitySpec.hasConflict(resolve(local({ singleEntry: true }), suppressing))).toBe(false)
  // The authored identity leaves out the source, so the same overlay shows no conflict until it is
  // resolved.
  expect(IdentitySpec.hasConflict(IdentitySpec.authored(overriding))).toBe(false)
})
