import { stripTypeScriptTypes } from 'node:module'
import { projectLabel } from '#cli/frame/project/project-dir.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { errorCode } from '#host/files/error-code.ts'

/** The text without its type annotations; each of them leaves blanks, so that all positions stay. */
export const stripDslTypes = (text: string): string =>
  withoutWarningOf(stripTypeScriptTypes.name, () => stripTypeScriptTypes(text, { mode: 'strip' }))

/** The runtime calls the operation experimental each time a process begins to use it. */
function withoutWarningOf<Value>(operation: string, run: () => Value): Value {
  const own = Object.getOwnPropertyDescriptor(process, 'emitWarning')
  const emit = process.emitWarning
  const isAboutOperation = (warning: unknown, type: unknown): boolean =>
    (typeof type === 'string' ? type : warning instanceof Error ? warning.name : '') === 'ExperimentalWarning' &&
    errorText(warning).includes(operation)
  Object.defineProperty(process, 'emitWarning', {
    configurable: true,
    writable: true,
    value: (warning: unknown, type: unknown, ...others: unknown[]) => {
      if (!isAboutOperation(warning, type)) Reflect.apply(emit, process, [warning, type, ...others])
    },
  })
  try {
    return run()
  } finally {
    if (own === undefined) Reflect.deleteProperty(process, 'emitWarning')
    else Object.defineProperty(process, 'emitWarning', own)
  }
}

const REASONS = new Map([
  [
    'ERR_UNSUPPORTED_TYPESCRIPT_SYNTAX',
    'KVX Varn reads a DSL by removing its type annotations, and so accepts only TypeScript that is plain JavaScript ' +
      'once the types are removed: replace enum, namespace and parameter properties with plain objects and functions',
  ],
  [
    'ERR_INVALID_TYPESCRIPT_SYNTAX',
    'The file is not valid TypeScript there; correct the syntax and run the build again',
  ],
])

export function describeStripFailure(path: string, failure: unknown): string {
  const file = projectLabel(path)
  if (!(failure instanceof Error)) return `${file}: ${failure}`
  // The first line of the stack holds the line of the file behind a file name, which is empty here.
  const line = /^[^\n]*:(\d+)\n/.exec(failure.stack ?? '')?.[1]
  const told = `${line === undefined ? file : `${file}:${line}`}: ${failure.message.replace(/\.$/, '')}`
  const reason = REASONS.get(errorCode(failure) ?? '')
  return reason === undefined ? told : `${told}. ${reason}`
}
