import { projectLabel } from '#cli/frame/project/project-dir.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { errorCode } from '#host/files/error-code.ts'
import { DslImportProblem } from './dsl-import-problem.ts'
import { evaluationRegistry } from './evaluation-registry.ts'
import { parseDslFileAddress } from './resolve-dsl-import.ts'

const MISSING_EXPORT = /^The requested module '(.*)' does not provide an export named '(.*)'$/

/** Nothing for any other failure. */
function describeMissingExport(failure: Error, generation: string): string | undefined {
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
    const place = placeOfThrow(failure, generation)
    return place === undefined
      ? `Evaluating ${entry} failed: ${errorText(failure)}. Fix the DSL and run the build again`
      : `Evaluating ${entry} failed at ${place}: ${errorText(failure)}. Fix the DSL there and run the build again`
  }
  if (failure instanceof DslImportProblem) return failure.message
  if (errorCode(failure) === 'ERR_REQUIRE_ASYNC_MODULE') {
    return (
      `${entry} or a module it imports uses top-level await, which a DSL cannot use: build the package without ` +
      'awaiting at the top level of a module'
    )
  }
  const known = describeMissingExport(failure, generation) ?? describeSecondDeclaration(failure, generation)
  if (known !== undefined) return known
  const location = scriptLocation(failure)
  return location === undefined
    ? `Evaluating ${entry} failed: ${failure.message}. Fix the DSL and run the build again`
    : `Evaluating ${entry} failed at ${location}: ${failure.message}. Fix the DSL there and run the build again`
}

const DEFAULT_EXPORT = /^\s*export\s+default\b/
const DECLARATION = /^(?:export\s+)?(?:const|let|var|class|(?:async\s+)?function)\s+([\w$]+)/
const DECLARED_TWICE = /^Identifier '(.*)' has already been declared$/

/** The runtime keeps the line of such a mistake to itself. */
function describeSecondDeclaration(failure: Error, generation: string): string | undefined {
  const [, name] = DECLARED_TWICE.exec(failure.message) ?? []
  if (name === undefined) return undefined
  const places = linesThat(
    (line) => (name === '.default' ? DEFAULT_EXPORT.test(line) : DECLARATION.exec(line)?.[1] === name),
    generation,
  )
  const [path, ofFile = []] =
    [...Map.groupBy(places, (place) => place.path)].find(([, found]) => found.length > 1) ?? []
  const second = path && ofFile[1]
  if (!second) return undefined
  const fact = name === '.default' ? 'exports a second default' : `declares ${name} a second time`
  return `${projectLabel(path)}:${second.number} ${fact}. Remove one of the two and run the build again`
}

/** Of all scripts that were loaded. */
const linesThat = (isMeant: (line: string) => boolean, generation: string) =>
  Array.from(evaluationRegistry().running.get(generation)?.files ?? []).flatMap(([path, text]) =>
    text.split('\n').flatMap((line, index) => (isMeant(line) ? [{ path, line, number: index + 1 }] : [])),
  )

const THROW = /(?<![\w$.])throw\s+(?!new\b)\S/

/** What is no error has no call stack: the one line that can have thrown it, if only one can. */
function placeOfThrow(thrown: unknown, generation: string): string | undefined {
  const places = linesThat((line) => THROW.test(line), generation)
  const telling = typeof thrown === 'string' ? places.filter(({ line }) => line.includes(thrown)) : []
  const [place, ...others] = telling.length > 0 ? telling : places
  return place === undefined || others.length > 0 ? undefined : `${projectLabel(place.path)}:${place.number}`
}

const FRAME = /(file:\S+?):(\d+)(?::(\d+))?\)?$/

type ScriptFrame = { readonly file: string; readonly line: string; readonly column: string | undefined }

/** The first place of the call stack that lies in a script. A file that cannot be read stands there without a column. */
export function scriptFrame({ stack }: Error): ScriptFrame | undefined {
  // A script can write anything into it.
  for (const frame of String(stack).split('\n')) {
    const [, address, line, column] = FRAME.exec(frame) ?? []
    const file = parseDslFileAddress(address)
    if (file !== undefined && line !== undefined) return { file: projectLabel(file.path), line, column }
  }
  return undefined
}

export function scriptLocation(failure: Error): string | undefined {
  const { file, line, column } = scriptFrame(failure) ?? {}
  return file === undefined ? undefined : [file, line, column].filter((part) => part !== undefined).join(':')
}
