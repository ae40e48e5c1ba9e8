import { expect, test } from 'vitest'
import { unityFactOf } from './unity-fact.ts'

const at = '2027-01-03T10:00:00Z'
const whole = {
  unityProject: 'linked',
  record: { at, revision: 'now' },
  isRefused: false,
  revision: 'now',
  canSignIn: true,
} as const

test.each([
  ['has all there is', {}, { kind: 'updated', at }],
  ['cannot sign in', { canSignIn: false }, { kind: 'cannotSignIn' }],
  ['has older files', { revision: 'later' }, { kind: 'unityChangedSince', at }],
  ['has older files and cannot sign in', { revision: 'later', canSignIn: false }, { kind: 'unityChangedSince', at }],
  ['is compared', { revision: undefined }, { kind: 'checking' }],
  ['gets no files that cannot be made', { isRefused: true, revision: undefined }, { kind: 'codeRefused' }],
  ['has never been updated', { record: undefined, isRefused: true }, { kind: 'neverUpdated' }],
  ['cannot be written', { unityProject: 'unusable' } as const, { kind: 'codeRefused' }],
  ['is none', { unityProject: 'unlinked' } as const, { kind: 'noUnityProject' }],
  ['is looked for', { unityProject: undefined }, { kind: 'checking' }],
])('a Unity project that %s', (_, folder, fact) => {
  expect(unityFactOf({ ...whole, ...folder })).toEqual(fact)
})
