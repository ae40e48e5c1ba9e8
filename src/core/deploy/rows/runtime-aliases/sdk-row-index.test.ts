/*
 * Checks when a built row counts as found by its keys, and how a single level compares with an
 * observed one. The helpers build rows whose levels share one resource and model unless told
 * otherwise, so that only the key values set them apart.
 */
import { expect, test } from 'vitest'
import type { CapturedKeyValue } from '#core/rows/binding-analysis/resource-key-bindings.ts'
import { KvxModelName, KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { catalogModel } from '#fixtures/real-catalog.ts'
import {
  type BuiltTraceRow,
  type CapturedRowScope,
  compareScope,
  type ObservedKeyTuple,
  observedKeyTupleOf,
  rowPathOf,
} from './built-row-trace.ts'
import { ExpectedSdkRowIndex } from './sdk-row-index.ts'

const name = KvxPropertyName.trusted('name')
const { parsedType } = catalogModel('guild/GuildModel').getProperty(name) ?? expect.fail('guilds have names')

const scope = (value: CapturedKeyValue, resourceRef = 'guilds'): CapturedRowScope => ({
  resourceRef,
  serviceName: KvxServiceName.trusted('guild'),
  modelName: KvxModelName.trusted('GuildModel'),
  keys: { kind: 'values', values: [{ externalName: name, fieldName: name, parsedType, value }] },
  origin: { kind: 'unmountedSingleEntry' },
})
const known = (value: string | number): CapturedKeyValue => ({ kind: 'scalar', value })
const UNKNOWN: CapturedKeyValue = { kind: 'unavailable' }

/**
 * The last value is the key of the row itself and those before it are its ancestors: shop, red is
 * a row red below the namespace shop.
 */
const row = (...path: readonly CapturedKeyValue[]): BuiltTraceRow => ({
  ancestors: path.slice(0, -1).map((value) => scope(value)),
  scope: scope(path.at(-1) ?? UNKNOWN),
})
/**
 * A row with an unknown key has no tuple and gives an empty one here, which the index answers with
 * 'unresolved'.
 */
const tupleOf = (built: BuiltTraceRow): ObservedKeyTuple => observedKeyTupleOf(rowPathOf(built)) ?? []

const red = row(known('shop'), known('red'))

// The search is for red each time. The unknown key below other does no harm, because its first
// level already differs from shop; below shop the same unknown key could be red.
test.each<[string, readonly BuiltTraceRow[], boolean, string]>([
  ['the only row with its keys', [red, row(known('shop'), known('blue'))], false, 'unique'],
  ['rows of other keys', [row(known('shop'), known('blue'))], false, 'missing'],
  ['two rows with its keys', [red, row(known('shop'), known('red'))], false, 'ambiguous'],
  ['a row that could have its keys', [red, row(known('shop'), UNKNOWN)], false, 'unresolved'],
  ['a row of unknown key elsewhere', [red, row(known('other'), UNKNOWN)], false, 'unique'],
  ['a namespace that nobody knows', [red], true, 'unresolved'],
])('the game finds a row among %s', (_, rows, rootMissing, kind) => {
  expect(new ExpectedSdkRowIndex({ rows, rootMissing }).match(tupleOf(red)).kind).toBe(kind)
})

// The last case has an unknown key as well, yet is 'different', since the resource is compared
// before the keys.
test.each<[string, CapturedRowScope, string]>([
  ['the same key', scope(known(0)), 'match'],
  ['a negative zero', scope(known(-0)), 'unknown'],
  ['a key that is not known', scope(UNKNOWN), 'unknown'],
  ['another key', scope(known(1)), 'different'],
  ['another resource', scope(UNKNOWN, 'roles'), 'different'],
])('%s compared with zero', (_, captured, comparison) => {
  const [zero] = tupleOf(row(known(0)))
  expect(zero && compareScope(captured, zero)).toBe(comparison)
})
