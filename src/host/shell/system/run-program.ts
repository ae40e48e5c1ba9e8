/*
 * Runs a program to its end and collects what it writes, as text. A code other than 0 is a normal
 * outcome that callers must check themselves. An abort signal kills the program, and the promise
 * then resolves with what was written until then.
 */
import { spawn } from 'node:child_process'

export type ProgramRun = {
  readonly program: string
  readonly args: readonly string[]
  /** Added to the host's own. */
  readonly variables?: Readonly<Record<string, string>>
  /** Ends the program. */
  readonly signal?: AbortSignal
}

export type ProgramOutcome = { readonly code: number | null; readonly output: string; readonly errors: string }

export type RunProgram = (run: ProgramRun) => Promise<ProgramOutcome>

/** Rejects only when the program cannot be started. */
export const runProgram: RunProgram = ({ program, args, variables, signal }) =>
  new Promise((resolve, reject) => {
    const child = spawn(program, args, { stdio: ['ignore', 'pipe', 'pipe'], env: { ...process.env, ...variables } })
    let output = ''
    let errors = ''
    child.stdout.setEncoding('utf8').on('data', (text: string) => {
      output += text
    })
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      errors += text
    })
    const end = () => child.kill()
    // A signal that was aborted earlier sends no further event, so it is checked by hand.
    if (signal?.aborted) end()
    signal?.addEventListener('abort', end)
    child.on('error', reject)
    // Unlike `exit`, `close` waits until both streams have ended, so no output is missing. The
    // code is null when a signal ended the program.
    child.on('close', (code) => {
      signal?.removeEventListener('abort', end)
      resolve({ code, output, errors })
    })
  })
