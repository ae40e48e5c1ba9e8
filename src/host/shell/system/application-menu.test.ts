import { expect, test } from 'vitest'
import { buildApplicationMenu } from './application-menu.ts'

const PROJECT = ['createProject', 'openProject', 'saveProject', 'closeProject']

const entriesOf = (platform: 'darwin' | 'linux' | 'win32', menu: string | undefined) =>
  buildApplicationMenu(platform, { label: 'Install', id: 'installPathCommand' })
    .find(({ role }) => role === menu)
    ?.submenu?.map(({ role, id }) => role ?? id ?? '-')

test.each([
  [
    'darwin',
    undefined,
    ['about', '-', 'installPathCommand', '-', 'services', '-', 'hide', 'hideOthers', 'unhide', '-', 'quit'],
  ],
  ['darwin', 'fileMenu', [...PROJECT, '-', 'close']],
  ['linux', 'fileMenu', [...PROJECT, '-', 'installPathCommand', '-', 'quit']],
  ['win32', 'fileMenu', [...PROJECT, '-', 'quit']],
] as const)('on %s, the menu %s', (platform, menu, entries) => {
  expect(entriesOf(platform, menu)).toEqual(entries)
})
