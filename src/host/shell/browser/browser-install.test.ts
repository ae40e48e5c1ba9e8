/*
 * Checks which install command is suggested for a platform, with a list of present programs in
 * place of the disk; null means no suggestion.
 */
import { expect, test } from 'vitest'
import { installCommand } from './browser-install.ts'

test.each([
  ['linux', ['/usr/bin/apt-get'], 'sudo apt-get install chromium'],
  ['linux', ['/usr/bin/dnf'], 'sudo dnf install chromium'],
  ['linux', [], null],
  ['darwin', [], 'brew install --cask google-chrome'],
] as const)('on %s with %j the command for a browser is %s', (platform, programs: readonly string[], command) => {
  expect(installCommand(platform, (path) => programs.includes(path))).toBe(command)
})
