import { scriptFrame } from '#cli/dsl/script/evaluation-failure.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'

/** By what a maker has given to the script: the call stack, which costs little until somebody reads it. */
const calls = new WeakMap<object, Error>()
/** The definition behind an error, or behind a record that was made of it. */
const definitions = new WeakMap<object, object>()

/** How much of the stack lies in the makers, and one call of the script. */
const DEPTH = 4

/** Remembers where the script has made the definition. */
export function withPlace<Definition extends object>(definition: Definition): Definition {
  const { stackTraceLimit } = Error
  Error.stackTraceLimit = DEPTH
  calls.set(definition, new Error())
  Error.stackTraceLimit = stackTraceLimit
  return definition
}

/** Says of what the work finds wrong that it is about the definition. What stands inside it has said so before. */
export function about<Value>(errors: readonly object[], definition: unknown, work: () => Value): Value {
  const known = errors.length
  const value = work()
  if (isPlainObject(definition) && calls.has(definition)) {
    for (const error of errors.slice(known)) tellDefinition(error, definition)
  }
  return value
}

/** Gives back the error or record, of which the first definition stays that somebody has told. */
export function tellDefinition<Thing extends object>(thing: Thing, definition: object | undefined): Thing {
  if (definition !== undefined && !definitions.has(thing)) definitions.set(thing, definitionOf(definition))
  return thing
}

const definitionOf = (thing: object): object => definitions.get(thing) ?? thing

type PlaceInScript = {
  readonly file: string
  readonly line: string
  readonly kind?: string | undefined
  /** As far as the definition has one. */
  readonly name?: string | undefined
}

/** Where the definition behind an error was made; nothing for what no script has made. */
export function placeInScript(error: object): PlaceInScript | undefined {
  const definition = definitionOf(error)
  const call = calls.get(definition)
  const frame = call && scriptFrame(call)
  return frame && { file: frame.file, line: frame.line, ...nameOf(definition) }
}

const KINDS: Readonly<Record<string, string>> = {
  localDomainType: 'type',
  overlayDomainType: 'type',
  row: 'row',
  overlayRow: 'row',
  actionTransform: 'transform',
  masterData: 'master data',
  userData: 'player data',
  uiComponent: 'UI component',
}

/** A script may have written anything where a name belongs. */
function nameOf(definition: object): Pick<PlaceInScript, 'kind' | 'name'> {
  const { kind, name, id, sourceInstanceId, spec, target } = Object.fromEntries(Object.entries(definition))
  const model = isPlainObject(spec) && isPlainObject(spec.model) ? spec.model.modelName : undefined
  const shown = isPlainObject(target) ? target.name : undefined
  const [own] = [name, id, sourceInstanceId, model, shown].filter((text) => typeof text === 'string')
  return { kind: KINDS[String(kind)], name: own }
}
