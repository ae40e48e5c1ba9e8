import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { readRegistryAddress } from './registry-address.ts'

let settingsFile = ''

beforeEach(() => {
  settingsFile = join(mkdtempSync(join(tmpdir(), 'varn-settings-')), 'settings.json')
})
afterEach(() => rmSync(join(settingsFile, '..'), { recursive: true }))

const read = (KVX_PACKAGE_REGISTRY?: string) =>
  readRegistryAddress({ environment: { KVX_PACKAGE_REGISTRY }, settingsFile })

test('the environment comes before the settings file', () => {
  writeFileSync(settingsFile, JSON.stringify({ packageRegistry: 'https://packages.studio.example/' }))
  expect(read()).toEqual(Result.success('https://packages.studio.example'))
  expect(read('https://packages.example:8443')).toEqual(Result.success('https://packages.example:8443'))
})

test.each([
  ['no address', '{}'],
  ['plain HTTP', '{"packageRegistry":"http://packages.example"}'],
  ['a path', '{"packageRegistry":"https://packages.example/npm"}'],
  ['a sign-in', '{"packageRegistry":"https://me:word@packages.example"}'],
  ['no JSON', '{'],
])('%s is refused with both places to set it', (_, text) => {
  writeFileSync(settingsFile, text)
  const reason = {
    kind: 'registryNotSet',
    setting: 'packageRegistry',
    settingsFile,
    variable: 'KVX_PACKAGE_REGISTRY',
  }
  const message = expect.stringMatching(/"packageRegistry" in .*settings\.json, or KVX_PACKAGE_REGISTRY, to/)
  expect(read()).toEqual(Result.failure({ message, reason }))
})
