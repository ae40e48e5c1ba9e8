import { projectLabel } from '#cli/frame/project/project-dir.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { errorCode } from '#host/files/error-code.ts'
import { DslImportProblem } from './dsl-import-problem.ts'
import { evaluationRegistry } from './evaluation-registry.ts'
import { parseDslFileAddress } from './resolve-dsl-import.ts'

const MISSING_EXPORT = /^The requested module '(.*)' does not provide an export named '(.*)'$/

/** Nothing for any other failure. */
export function describeMissingExport(failure: Error, generation: string): string | undefined {
  const [, module, name] = MISSING_EXPORT.exec(failure.message) ?? []
  if (module === undefined || name === undefined) return undefined
  const importers = [...(evaluationRegistry().running.get(generation)?.importers.get(module) ?? [])]
  const importing = importers.length === 0 ? 'The DSL' : importers.map(projectLabel).join(', ')
  return (
    `${importing} imports ${name} from "${module}", which exports no value with that name. If ${name} is a type, ` +
    `import it with \`import type { ${name} }\` (and re-export it with \`export type\`): KVX Varn removes types before ` +
    'it runs the DSL, so a type imported as a value does not exist at run time. Otherwise, correct the name and run ' +
    'the build again'
  )
}

/** What people read when a script could not be run to its end. */
export function describeEvaluationFailure(entry: string, failure: unknown, generation = ''): string {
  if (!(failure instanceof Error)) {
    return `Evaluating ${entry} failed: ${errorText(failure)}. Fix the DSL and run the build again`
  }
  if (failure instanceof DslImportProblem) return failure.message
  if (errorCode(failure) === 'ERR_REQUIRE_ASYNC_MODULE') {
    return (
      `${entry} or a module it imports uses top-level await, which a DSL cannot use: build the package without ` +
      'awaiting at the top level of a module'
    )
  }
  const missing = describeMissingExport(failure, generation)
  if (missing !== undefined) return missing
  const location = scriptLocation(failure)
  return location === undefined
    ? `Evaluating ${entry} failed: ${failure.message}. Fix the DSL and run the build again`
    : `Evaluating ${entry} failed at ${location}: ${failure.message}. Fix the DSL there and run the build again`
}

const FRAME = /(file:\S+):(\d+):(\d+)\)?$/

/** The first place of the call stack that lies in a script. */
export function scriptLocation({ stack }: Error): string | undefined {
  // A script can write anything into it.
  for (const frame of String(stack).split('\n')) {
    const [, address, line, column] = FRAME.exec(frame) ?? []
    const file = parseDslFileAddress(address)
    if (file !== undefined) return `${projectLabel(file.path)}:${line}:${column}`
  }
  return undefined
}
