import { expect, test } from 'vitest'
import { optionText, shellWord } from './shell-word.ts'

test.each([
  ['games/duel', 'linux', 'games/duel'],
  ["my 'duel'", 'linux', "'my '\\''duel'\\'''"],
  ['$HOME', 'darwin', "'$HOME'"],
  ['', 'linux', "''"],
  ['C:\\games\\duel', 'win32', 'C:\\games\\duel'],
  ['C:\\my games', 'win32', '"C:\\my games"'],
  ['@acme/items', 'win32', '"@acme/items"'],
] as const)('%s is one word on %s', (text, platform, word) => {
  expect(shellWord(text, platform)).toBe(word)
})

test('a value that looks like an option stays with its own', () => {
  expect(optionText('dir', '--duel')).toBe('--dir=--duel')
})
