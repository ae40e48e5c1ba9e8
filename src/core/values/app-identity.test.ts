/*
 * Fails when `APP_VERSION` and the version in package.json differ, so both must be changed
 * together.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { APP_VERSION } from './app-identity.ts'

test('the application states the version of its package', () => {
  const packageFile = new URL('../../../package.json', import.meta.url)
  expect(JSON.parse(readFileSync(packageFile, 'utf8'))).toMatchObject({ version: APP_VERSION })
})
