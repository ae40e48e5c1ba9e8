/*
 * Runs the function on a real temporary profile folder and reads the written file back: the
 * password setting must be false, and other preferences must survive where the stored text can be
 * parsed.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { preventStoredPasswords } from './browser-preferences.ts'

test.each([
  ['a new profile', undefined, {}],
  [
    'one with other preferences',
    '{"browser":{"theme":1},"credentials_enable_service":true}',
    { browser: { theme: 1 } },
  ],
  ['one that was cut off', '{"browser":', {}],
])('%s stores no passwords', async (_, stored, kept) => {
  const profile = mkdtempSync(join(tmpdir(), 'varn-profile-'))
  onTestFinished(() => rmSync(profile, { recursive: true }))
  const file = join(profile, 'Default/Preferences')
  // A new profile lacks even its "Default" folder, which the function then has to create.
  if (stored !== undefined) {
    mkdirSync(join(profile, 'Default'))
    writeFileSync(file, stored)
  }
  await preventStoredPasswords(profile)
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({ ...kept, credentials_enable_service: false })
})
