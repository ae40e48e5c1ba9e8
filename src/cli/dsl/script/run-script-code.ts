import { setImmediate } from 'node:timers/promises'
import { ReplacedBuiltIn, rememberBuiltIns, restoreBuiltIns } from './built-ins.ts'

/**
 * Runs code that a script has written. What it prints goes to the error stream, because the output belongs to the
 * command, and it cannot end the process: the command would have succeeded without a package. A timer would hold the
 * command, or fail while the project is saved. Throws a `ReplacedBuiltIn` for code that changes the language.
 */
export function runScriptCode<Value>(run: () => Value): Value {
  rememberBuiltIns()
  const leave = enterScripts()
  const own = TIMERS.map((name) => [name, globalThis[name]] as const)
  for (const name of TIMERS) Object.assign(globalThis, { [name]: refusedCall(name) })
  let replaced: string | undefined
  let value: Value
  try {
    value = run()
  } finally {
    replaced = restoreBuiltIns()
    Object.assign(globalThis, Object.fromEntries(own))
    leave()
  }
  if (replaced !== undefined) throw new ReplacedBuiltIn(replaced)
  return value
}

/** What a promise of a script was rejected with, when nobody takes care of it. */
export type LateFailure = { readonly failure: unknown }

/**
 * Runs a command that evaluates scripts. What these do later, in functions that await something, does not reach its
 * output either. `lateFailure` waits for all that needs no further waiting and tells what has failed by then.
 */
export async function besideScripts<Value>(
  work: (lateFailure: () => Promise<LateFailure | undefined>) => Promise<Value>,
): Promise<Value> {
  const failures: LateFailure[] = []
  const note = (failure: unknown): void => {
    failures.push({ failure })
  }
  const leave = enterScripts()
  process.on('unhandledRejection', note)
  try {
    return await work(async () => {
      await setImmediate()
      const replaced = restoreBuiltIns()
      return replaced === undefined ? failures[0] : { failure: new ReplacedBuiltIn(replaced) }
    })
  } finally {
    process.off('unhandledRejection', note)
    leave()
  }
}

const TIMERS = ['setTimeout', 'setInterval', 'setImmediate'] as const

const refusedCall = (name: string) => (): never => {
  throw new Error(`${name} was called, which a DSL cannot do`)
}

/** The second one is what the first one calls. */
const ENDS = ['exit', 'reallyExit'] as const

let entered = 0
let restoreProcess = (): void => {}

/** Gives the way back. Commands can run at the same time in one process: the last one to leave restores it. */
function enterScripts(): () => void {
  if (entered === 0) restoreProcess = replaceProcessMembers()
  entered += 1
  return () => {
    entered -= 1
    if (entered === 0) restoreProcess()
  }
}

function replaceProcessMembers(): () => void {
  const own = ENDS.map((name) => [name, Reflect.get(process, name)] as const)
  const write = Object.getOwnPropertyDescriptor(process.stdout, 'write')
  for (const name of ENDS) Object.assign(process, { [name]: refusedCall(`process.${name}`) })
  process.stdout.write = process.stderr.write.bind(process.stderr)
  return () => {
    Object.assign(process, Object.fromEntries(own))
    if (write === undefined) Reflect.deleteProperty(process.stdout, 'write')
    else Object.defineProperty(process.stdout, 'write', write)
  }
}
