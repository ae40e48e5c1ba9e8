/*
 * Compares two spellings of a path under each platform by replacing `process.platform` until the
 * test ends.
 */
import { expect, onTestFinished, test } from 'vitest'
import { isSamePath } from './directory-identity.ts'

test.each([
  ['linux', 'another folder'],
  ['darwin', 'the same folder'],
  ['win32', 'the same folder'],
])('on %s a path in another letter case leads to %s', (platform, folder) => {
  const own = Object.getOwnPropertyDescriptor(process, 'platform') ?? {}
  onTestFinished(() => void Object.defineProperty(process, 'platform', own))
  Object.defineProperty(process, 'platform', { ...own, value: platform })
  // `D` and `d` differ in case; `u` with U+0308 and `ü` differ only in composition, which counts
  // on none of the three.
  expect(isSamePath('/games/Du\u0308ell', '/games/düell')).toBe(folder === 'the same folder')
  expect(isSamePath('/games/Du\u0308ell', '/games/Düell')).toBe(true)
})
