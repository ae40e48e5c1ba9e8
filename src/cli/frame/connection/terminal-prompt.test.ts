/*
 * Drives the terminal question through in-memory streams, writing raw key sequences as a terminal
 * would send them. The tests ask several questions in a row on the same streams, because what one
 * question leaves behind for the next is the point: no trace of a password, but all the input that
 * was pasted ahead.
 */
import { PassThrough } from 'node:stream'
import { expect, test } from 'vitest'
import { askAtTerminal } from './terminal-prompt.ts'

function createTerminal() {
  const input = new PassThrough()
  const output = new PassThrough()
  let shown = ''
  output.setEncoding('utf8').on('data', (text) => {
    shown += text
  })
  // A function, because the text still grows; the plain string would stay empty.
  return { input, output, shown: () => shown }
}

test('a password is not shown, and no key brings it back at the next question', async () => {
  const terminal = createTerminal()
  const password = askAtTerminal('Password: ', false, terminal)
  // Ctrl+U keeps what it deletes.
  terminal.input.write('secret\x15secret\r')
  expect(await password).toBe('secret')
  const code = askAtTerminal('Code: ', true, terminal)
  // Up, Ctrl+Y and Ctrl+_: history, yank and undo.
  terminal.input.write('\x1b[A\x19\x1f123\r')
  expect(await code).toBe('123')
  expect(terminal.shown()).toContain('Password: ')
  expect(terminal.shown()).toContain('123')
  expect(terminal.shown()).not.toContain('secret')
})

test.each([
  ['\r', 'ann@example.com\rsecret\r\r'],
  ['\r\n', 'ann@example.com\r\nsecret\r\n\r\n'],
  ['\n', 'ann@example.com\nsecret\n\n'],
])('answers that were pasted with %j each reach their question', async (_, pasted) => {
  const terminal = createTerminal()
  const email = askAtTerminal('Email: ', true, terminal)
  // All three answers arrive in one piece while only the first question is open, so the other two
  // must be handed on.
  terminal.input.write(pasted)
  const answers = [await email]
  // One at a time: each question receives the input that the one before it gave back.
  for (const question of ['Password: ', 'Code: ']) answers.push(await askAtTerminal(question, false, terminal))
  expect(answers).toEqual(['ann@example.com', 'secret', ''])
  expect(terminal.shown()).not.toContain('secret')
})

test.each([
  ['Ctrl+C', '\x03'],
  ['Ctrl+D', '\x04'],
])('%s ends a question without an answer', async (_, key) => {
  const terminal = createTerminal()
  const answer = askAtTerminal('Email: ', true, terminal)
  terminal.input.write(key)
  await expect(answer).rejects.toThrow('it was closed before it was answered')
})
