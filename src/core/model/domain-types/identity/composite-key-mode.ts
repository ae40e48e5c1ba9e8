/*
 * Represents the three ways in which an overlay can treat its source's key and restores them, or a
 * key's member list, from stored JSON. Restoring checks the tag and its fields before any member
 * is parsed, and failures are returned as results with the path to the field.
 */
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/** How an overlay treats the composite key of its source. */
export type OverlayCompositeKeyMode =
  | { readonly kind: 'inherit' }
  | { readonly kind: 'suppress' }
  | { readonly kind: 'override'; readonly members: readonly PropertyId[] }

/**
 * One shared object serves all uses of this mode, so it must never be changed in place.
 */
const INHERIT: OverlayCompositeKeyMode = { kind: 'inherit' }
const SUPPRESS: OverlayCompositeKeyMode = { kind: 'suppress' }
/**
 * The fields that each tag carries besides `kind`; a new mode needs an entry here as well as a
 * branch in the restore function.
 */
const FIELDS = { inherit: [], suppress: [], override: ['members'] }

export const OverlayCompositeKeyMode = {
  inherit: (): OverlayCompositeKeyMode => INHERIT,
  suppress: (): OverlayCompositeKeyMode => SUPPRESS,
  // Keeps the given array. `sortedCompositeKeyOrder` caches its order by array identity, so a
  // changed key needs a new array, not an edit of this one.
  override: (members: readonly PropertyId[]): OverlayCompositeKeyMode => ({ kind: 'override', members }),
}

export function restoreCompositeKeyMode(json: unknown): Result<OverlayCompositeKeyMode, RestoreError> {
  const refusal = RestoreError.unlessTaggedObject(json, 'composite key mode', FIELDS, 'inherit, suppress or override')
  if (refusal) return refusal
  const { kind, members } = RestoreError.fieldsOf(json)
  if (kind === 'inherit') return Result.success(INHERIT)
  if (kind === 'suppress') return Result.success(SUPPRESS)
  // Only override is left here, which relies on the check above refusing tags that `FIELDS` does
  // not list. A bad member is reported under the path `members`.
  return Result.map(RestoreError.at(['members'], restoreKeyMembers(members)), OverlayCompositeKeyMode.override)
}

/** The members of a composite key or an element key. */
const restoreKeyMembers = (json: unknown): Result<readonly PropertyId[], RestoreError> =>
  RestoreError.traverseArray([], json, (member) => RestoreError.parseAt([], member, PropertyId))

/** Null, and for a local type also a missing field, states no key. */
export const restoreOptionalKey = (json: unknown): Result<readonly PropertyId[] | undefined, RestoreError> =>
  json === null ? Result.success(undefined) : restoreKeyMembers(json)
