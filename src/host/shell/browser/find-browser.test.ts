/*
 * Runs the search on made-up machines, which `findBrowser` takes as its parameter, so the outcome
 * doesn't depend on what is installed where the tests run. The table covers the order of the
 * sources, the last test a setting that leads nowhere.
 */
import { expect, test } from 'vitest'
import { findBrowser } from './find-browser.ts'

test.each([
  [
    'the setting before all others',
    { CHROME_PATH: '/opt/mine', PATH: '/usr/bin' },
    ['/opt/mine', '/usr/bin/chromium'],
    '/opt/mine',
  ],
  ['a command on the PATH', { PATH: '/bin:/usr/bin' }, ['/usr/bin/chromium'], '/usr/bin/chromium'],
  ['what an installer has registered', { PATH: '/usr/bin' }, [], '/registered/chrome'],
])('finds %s', async (_, variables, programs, found) => {
  const machine = {
    platform: 'linux',
    variables,
    isProgram: (path: string) => programs.includes(path),
    // Has an answer in every row, so the first two also show that the setting and the PATH win
    // over it.
    findRegistered: async () => ['/registered/chrome'],
  } as const
  expect(await findBrowser(machine)).toEqual({ kind: 'success', value: found })
})

test('a setting that names no program is not replaced by another browser', async () => {
  const machine = {
    platform: 'linux',
    variables: { CHROME_PATH: '/opt/gone', PATH: '/usr/bin' },
    // Chromium is within reach on the PATH, so a failure that names only `/opt/gone` proves that
    // the search ended at the setting.
    isProgram: (path: string) => path === '/usr/bin/chromium',
    findRegistered: async () => [],
  } as const
  expect(await findBrowser(machine)).toEqual({ kind: 'failure', error: { kind: 'noBrowser', searched: ['/opt/gone'] } })
})
