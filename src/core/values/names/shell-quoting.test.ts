/*
 * Has a real `/bin/sh` print the quoted words and compares them with the originals.
 */
import { execFileSync } from 'node:child_process'
import { expect, test } from 'vitest'
import { quoteForShell } from './shell-quoting.ts'

test.skipIf(process.platform === 'win32')('a shell reads back every quoted word', () => {
  const words = ['plain/path', '', 'two words', "it's", '$HOME `id` "x" \\', 'a\nb', '*']
  const command = `for word in ${words.map(quoteForShell).join(' ')}; do printf '%s\\0' "$word"; done`
  // A NUL, which no shell word can hold, ends each word, so the split leaves one empty text at the
  // end to drop.
  expect(execFileSync('/bin/sh', ['-c', command], { encoding: 'utf8' }).split('\0').slice(0, -1)).toEqual(words)
})
