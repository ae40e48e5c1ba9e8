import { expect, test } from 'vitest'
import { findAppDataFolder } from './app-data-folder.ts'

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
