import { createInterface } from 'node:readline'
import { Writable } from 'node:stream'

/**
 * Asks one question on the error stream, which leaves standard output to the result. Each question gets an interface
 * of its own, because one that lives on could bring a password back at a later question (history, undo, yank).
 */
export function askAtTerminal(question: string, echo: boolean): Promise<string> {
  const { promise, resolve, reject } = Promise.withResolvers<string>()
  const terminal = createInterface({
    input: process.stdin,
    output: echo ? process.stderr : silence(),
    terminal: true,
    historySize: 0,
    prompt: question,
  })
  if (echo) terminal.prompt()
  else process.stderr.write(question)
  terminal.once('line', (line) => {
    resolve(line)
    terminal.close()
  })
  // Also what Ctrl+C and Ctrl+D lead to; after a line it changes nothing.
  terminal.once('close', () => {
    if (!echo) process.stderr.write('\n')
    reject(new Error('it was closed before it was answered'))
  })
  return promise
}

const silence = (): Writable => new Writable({ write: (_chunk, _encoding, done) => done() })
