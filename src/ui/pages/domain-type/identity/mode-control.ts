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
