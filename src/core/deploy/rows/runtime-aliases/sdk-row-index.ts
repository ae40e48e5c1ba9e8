/*
 * Groups the rows of a trace by their full keys, and those whose keys cannot be written down by
 * their route alone. A match is unique only if one row has the keys and no row of the second group
 * on the same route could have them too.
 */
import { entryOf } from '#core/values/collections/identity-cache.ts'
import {
  type BuiltRowTrace,
  type BuiltTraceRow,
  compareScope,
  type ObservedKeyTuple,
  observedKeyTupleOf,
  rowPathOf,
} from './built-row-trace.ts'

type SdkRowMatch =
  { readonly kind: 'unique'; readonly row: BuiltTraceRow } | { readonly kind: 'missing' | 'ambiguous' | 'unresolved' }

type Route = readonly Pick<ObservedKeyTuple[number], 'resourceRef' | 'serviceName' | 'modelName'>[]

/** Finds built rows as the game does, by the keys from the namespace down to the row. */
export class ExpectedSdkRowIndex {
  readonly #rootMissing: boolean
  readonly #byTuple: ReadonlyMap<string, readonly BuiltTraceRow[]>
  /** Rows with keys that are not known, by the way to them. */
  readonly #openByRoute: ReadonlyMap<string, readonly BuiltTraceRow[]>

  constructor({ rows, rootMissing }: BuiltRowTrace) {
    this.#rootMissing = rootMissing
    const byTuple = new Map<string, BuiltTraceRow[]>()
    const openByRoute = new Map<string, BuiltTraceRow[]>()
    for (const row of rows) {
      const path = rowPathOf(row)
      const tuple = observedKeyTupleOf(path)
      const key = tuple && tupleKey(tuple)
      // A row lands in exactly one of the two maps, so match has to consult both.
      const group = key === undefined ? entryOf(openByRoute, routeKey(path), () => []) : entryOf(byTuple, key, () => [])
      group.push(row)
    }
    this.#byTuple = byTuple
    this.#openByRoute = openByRoute
  }

  match(tuple: ObservedKeyTuple): SdkRowMatch {
    const key = this.#rootMissing || tuple.length === 0 ? undefined : tupleKey(tuple)
    const open = this.#openByRoute.size === 0 ? [] : (this.#openByRoute.get(routeKey(tuple)) ?? [])
    // This comes before the lookup by keys, because even an exact hit is uncertain while an open
    // row might carry the same keys.
    if (key === undefined || open.some((row) => couldMatch(row, tuple))) return { kind: 'unresolved' }
    const [row, ...others] = this.#byTuple.get(key) ?? []
    if (row === undefined) return { kind: 'missing' }
    return others.length === 0 ? { kind: 'unique', row } : { kind: 'ambiguous' }
  }
}

const couldMatch = (row: BuiltTraceRow, tuple: ObservedKeyTuple): boolean =>
  rowPathOf(row).every((captured, level) => {
    // Levels of the tuple beyond those of the row would go unnoticed here; the shared route, under
    // which match finds the row, rules them out.
    const observed = tuple[level]
    return observed !== undefined && compareScope(captured, observed) !== 'different'
  })

const routeKey = (path: Route): string =>
  JSON.stringify(path.map(({ resourceRef, serviceName, modelName }) => [resourceRef, serviceName, modelName]))

/** Nothing for a key that JSON cannot write. */
function tupleKey(tuple: ObservedKeyTuple): string | undefined {
  // JSON writes NaN and the infinities as null and a negative zero as 0, so different keys would
  // end up with the same text.
  const isWritable = (value: unknown) => typeof value !== 'number' || (Number.isFinite(value) && !Object.is(value, -0))
  if (!tuple.every(({ keys }) => keys.every(({ value }) => isWritable(value)))) return undefined
  const levels = tuple.map(({ keys }) =>
    keys.map(({ externalName, fieldName, parsedType, value }) => [
      externalName,
      fieldName,
      parsedType.typeString,
      value,
    ]),
  )
  return `${routeKey(tuple)}${JSON.stringify(levels)}`
}
