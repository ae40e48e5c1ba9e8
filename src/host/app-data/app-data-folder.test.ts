/*
 * Checks which folder is chosen per platform and environment, what stands in for an unknown home
 * folder, and that opening a folder takes away the rights of others. Platform, variables and home
 * folder are passed in, so the first cases do not depend on the machine.
 */
import { chmodSync, mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { findAppDataFolder, findHomeFolder, openAppDataFolder } from './app-data-folder.ts'

test.each([
  ['linux', {}, '/home/ann/.local/share/kvx-varn'],
  ['linux', { XDG_DATA_HOME: '/data' }, '/data/kvx-varn'],
  ['linux', { XDG_DATA_HOME: 'data' }, '/home/ann/.local/share/kvx-varn'],
  ['darwin', { XDG_DATA_HOME: '/data' }, '/home/ann/Library/Application Support/KVX Varn'],
  ['win32', { APPDATA: '/roaming' }, '/roaming/KVX Varn'],
  ['linux', { VARN_DATA_HOME: '/elsewhere', XDG_DATA_HOME: '/data' }, '/elsewhere'],
])('on %s with %o the folder is %s', (platform, variables, folder) => {
  expect(findAppDataFolder({ platform, variables, homeFolder: '/home/ann' })).toBe(folder)
})

test('an environment without a home folder does not mean the working directory', () => {
  const home = resolve('/home/ann')
  const unknownUser = () => {
    throw new Error('ENOENT')
  }
  // An empty text is not absolute, so the next candidate is asked.
  expect(findHomeFolder([() => '', () => home])).toBe(home)
  // Neither a relative path nor a throwing candidate counts, which leaves the root.
  expect(findHomeFolder([() => 'home', unknownUser])).toBe(resolve('/'))
})

test.skipIf(process.platform === 'win32')('a folder that others could write into is closed to them', () => {
  const folder = mkdtempSync(join(tmpdir(), 'varn-data-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  // mkdtempSync creates a private folder, so it has to be opened up first.
  chmodSync(folder, 0o777)
  expect(openAppDataFolder(folder)).toBe(folder)
  expect((statSync(folder).mode & 0o777).toString(8)).toBe('700')
  expect(openAppDataFolder(join(folder, 'missing'))).toBe(join(folder, 'missing'))
})
