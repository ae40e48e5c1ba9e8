import { expect, test } from 'vitest'
import { keyUpdateOf, modeControlOf } from './mode-control.ts'

const other = { kind: 'blocked', reason: 'otherModeOn' } as const
const source = { kind: 'blocked', reason: 'inheritedFromSource' } as const
const both = { kind: 'conflicting', reason: 'otherModeOn' } as const

test.each([
  ['free', { kind: 'available' } as const, true, false, { isSwitchDisabled: false, areMembersLocked: false }],
  ['read only', { kind: 'available' } as const, false, true, { isSwitchDisabled: true, note: { kind: 'readOnly' } }],
  ['the other one is on', other, true, false, { isSwitchDisabled: true, note: other }],
  ['decided by the source', source, true, true, { isSwitchDisabled: true, areMembersLocked: true, note: source }],
  ['both are on', both, true, true, { isSwitchDisabled: false, areMembersLocked: true, note: { kind: 'conflicting' } }],
])('a mode that is %s', (_, availability, isEditable, isOn, expected) => {
  expect(modeControlOf({ availability, isEditable, isOn })).toMatchObject(expected)
})

test.each([
  ['turned off', false, { isMade: true, origin: 'inherited' } as const, { kind: 'suppress' }],
  ['turned off without members', false, { isMade: false, origin: 'none' } as const, undefined],
  ['turned on again in an extension', true, { isMade: false, origin: 'suppressed' } as const, { kind: 'inherit' }],
  ['turned on without members', true, { isMade: false, origin: 'none' } as const, undefined],
])('a key is %s', (_, isOn, key, expected) => {
  expect(keyUpdateOf(isOn, key)).toEqual(expected)
})
