import type { PackageRef } from '#core/model/packages/package.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'

/** Why the switch of a mode cannot be used, or should not stay as it is. */
export type IdentityModeReason =
  /** The type that an overlay extends decides it. */
  'inheritedFromSource' | 'otherModeOn'

/** Whether the type page may offer to turn a mode on or off. */
export type IdentityModeAvailability =
  | { readonly kind: 'available' }
  | { readonly kind: 'blocked'; readonly reason: IdentityModeReason }
  /** Both modes are on; either can be turned off. */
  | { readonly kind: 'conflicting'; readonly reason: 'otherModeOn' }

export type IdentityModeAvailabilities = {
  readonly singleEntry: IdentityModeAvailability
  readonly compositeKey: IdentityModeAvailability
}

/** A package that gives a type one of its modes. */
export type IdentityModeHolder = PackageRef & { readonly typeName: DomainTypeName; readonly isEditable: boolean }

export type IdentityModeConflictHolders = {
  readonly singleEntryPackages: readonly IdentityModeHolder[]
  readonly compositeKeyPackages: readonly IdentityModeHolder[]
}
