import { createInterface, type Key } from 'node:readline'
import { type Readable, Writable } from 'node:stream'

type Terminal = {
  readonly input?: Readable
  readonly output?: Writable
  /** Takes the question back. */
  readonly signal?: AbortSignal
}

/**
 * Asks one question on the error stream, which leaves standard output to the result. Each question gets an interface
 * of its own, because one that lives on could bring a password back at a later question (history, undo, yank).
 */
export function askAtTerminal(
  question: string,
  echo: boolean,
  { input = process.stdin, output = process.stderr, signal }: Terminal = {},
): Promise<string> {
  const { promise, resolve, reject } = Promise.withResolvers<string>()
  const returnTypedAhead = collectTypedAhead(input)
  const terminal = createInterface({
    input,
    output: echo ? output : silence(),
    terminal: true,
    historySize: 0,
    prompt: question,
    signal,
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
    returnTypedAhead()
  })
  return promise
}

/**
 * Answers that are pasted or typed ahead arrive in one piece, of which an interface takes the first line. Gives the
 * function that hands the rest to the next question; it is called when that line has ended.
 */
function collectTypedAhead(input: Readable): () => void {
  const rest: string[] = []
  let isEnded = false
  let lastKey: string | undefined
  const collect = (_: string | undefined, { sequence = '' }: Key): void => {
    // A carriage return and a line feed end one line, not two.
    if (isEnded && !(rest.length === 0 && lastKey === '\r' && sequence === '\n')) rest.push(sequence)
    lastKey = sequence
  }
  // Before the interface's own listener, so that the key that ends the line is not taken for the next.
  input.on('keypress', collect)
  return () => {
    isEnded = true
    // The keys of one piece come without a pause.
    queueMicrotask(() => {
      input.off('keypress', collect)
      if (rest.length > 0) input.unshift(rest.join(''))
    })
  }
}

const silence = (): Writable => new Writable({ write: (_chunk, _encoding, done) => done() })
