import { expect, test } from 'vitest'
import { buildApplicationMenu } from './application-menu.ts'

test.each([
  ['darwin', ['about', '-', 'install', '-', 'services', '-', 'hide', 'hideOthers', 'unhide', '-', 'quit']],
  ['linux', ['install', '-', 'quit']],
  ['win32', undefined],
] as const)('the first menu on %s', (platform, entries) => {
  const menu = buildApplicationMenu(platform, { label: 'Install', id: 'install' })
  expect(menu?.[0]?.submenu?.map(({ role, id }) => role ?? id ?? '-')).toEqual(entries)
})
