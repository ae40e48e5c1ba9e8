import type { CompositeKeyUpdate } from '#core/editing/domain-type/commands/composite-key.ts'
import type { ResolvedIdentity } from '#core/model/domain-types/identity/identity-spec.ts'
import type { IdentityModeAvailability, IdentityModeReason } from '#core/validation/types/identity-modes.ts'

export type IdentityMode = 'singleEntry' | 'compositeKey'

export type ModeNote =
  | { readonly kind: 'blocked'; readonly reason: IdentityModeReason }
  | { readonly kind: 'conflicting' }
  | { readonly kind: 'readOnly' }

type ModeControl = {
  readonly isSwitchDisabled: boolean
  readonly areMembersLocked: boolean
  readonly note?: ModeNote
}

type ModeState = {
  readonly availability: IdentityModeAvailability
  readonly isEditable: boolean
  readonly isOn: boolean
}

/** What can be done about a mode, and why the rest cannot. */
export function modeControlOf({ availability, isEditable, isOn }: ModeState): ModeControl {
  const readOnly = { isSwitchDisabled: !isEditable, areMembersLocked: !isEditable }
  switch (availability.kind) {
    case 'conflicting':
      return { isSwitchDisabled: !isEditable, areMembersLocked: true, note: { kind: 'conflicting' } }
    case 'blocked': {
      const { reason } = availability
      // What the source decides can't be turned off here either.
      if (reason === 'inheritedFromSource' || !isOn) {
        return { isSwitchDisabled: true, areMembersLocked: true, note: { kind: 'blocked', reason } }
      }
      return readOnly
    }
    case 'available':
      return isEditable ? readOnly : { ...readOnly, note: { kind: 'readOnly' } }
  }
}

type KeyState = { readonly isMade: boolean; readonly origin: ResolvedIdentity['compositeKeyOrigin'] }

/** What becomes of a key whose switch is pressed: that of the source comes back; without one members are chosen first. */
export function keyUpdateOf(isOn: boolean, { isMade, origin }: KeyState): CompositeKeyUpdate | undefined {
  if (isOn) return origin === 'suppressed' ? { kind: 'inherit' } : undefined
  return isMade ? { kind: 'suppress' } : undefined
}
