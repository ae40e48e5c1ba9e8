import { createInterface } from 'node:readline'
import { type Readable, Writable } from 'node:stream'

type TerminalStreams = { readonly input: Readable; readonly output: Writable }

/**
 * Asks one question on the error stream, which leaves standard output to the result. Each question gets an interface
 * of its own, because one that lives on could bring a password back at a later question (history, undo, yank).
 */
export function askAtTerminal(
  question: string,
  echo: boolean,
  { input, output }: TerminalStreams = { input: process.stdin, output: process.stderr },
): Promise<string> {
  const { promise, resolve, reject } = Promise.withResolvers<string>()
  const terminal = createInterface({
    input,
    output: echo ? output : silence(),
    terminal: true,
    historySize: 0,
    prompt: question,
  })
  if (echo) terminal.prompt()
  else output.write(question)
  let isAnswered = false
  terminal.once('line', (line) => {
    isAnswered = true
    terminal.close()
    resolve(line)
  })
  terminal.once('close', () => {
    // The line's end is echoed like the line itself.
    if (!echo || !isAnswered) output.write('\n')
    // By Ctrl+C or Ctrl+D.
    if (!isAnswered) reject(new Error('it was closed before it was answered'))
  })
  return promise
}

const silence = (): Writable => new Writable({ write: (_chunk, _encoding, done) => done() })
