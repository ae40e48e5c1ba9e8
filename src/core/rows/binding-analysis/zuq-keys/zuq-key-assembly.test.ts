/*
 * Runs the assembly of resource names over a table of cases, each with its values, the key paths
 * that parents give, and the bindings and issues to expect. The format, the field lookup and the
 * helpers above the table are shared by the cases. An unrelated count binding joins each case to
 * show that other bindings pass through, and a last test covers input without keys.
 */
import { expect, test } from 'vitest'
import { ZuqKeyPath } from '#core/catalog/values/auto-resolvable-zuq-keys.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { parseZuqFormat } from '#core/values/names/zuq-format.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { assembleZuqKeyBindings } from './zuq-key-assembly.ts'

/**
 * The cases fill only ns and id; {region} stays a placeholder in the finished name and is not
 * reported as missing.
 */
const zuqFormat = Result.unwrap(parseZuqFormat('zuq:kvx:{region}:shop:{ns}:item:{id}'))
const fields = { getProperty: (name: string) => (name === 'itemId' ? { zuqFormat } : undefined) }
const parentKeys = new Set([ZuqKeyPath.fromParts('itemId', 'ns')].filter((path) => path !== undefined))

const bound = (values: Readonly<Record<string, StaticValue>>) =>
  Object.entries(values).map(([name, value]) => ({ parameterName: BindingParameterPath.trusted(name), value }))

const missing = (...keyNames: string[]) => ({ propertyName: 'itemId', reason: 'zuqKeysMissing', keyNames })
const count = { count: 3 }

test.each([
  ['only what parents give', { 'itemId.{ns}': 'main' }, parentKeys, {}, []],
  ['an authored key without the other', { 'itemId.{ns}': 'main' }, new Set<ZuqKeyPath>(), {}, [missing('id')]],
  ['a key of spaces', { 'itemId.{ns}': 'main', 'itemId.{id}': '  ' }, parentKeys, {}, [missing('id')]],
  [
    'all keys',
    { 'itemId.{id}': 'sword', 'itemId.{ns}': 'main' },
    parentKeys,
    { itemId: 'zuq:kvx:{region}:shop:main:item:sword' },
    [],
  ],
  [
    'a key that would reach into the next one',
    { 'itemId.{ns}': 'main:item:old', 'itemId.{id}': 'sword' },
    parentKeys,
    {},
    [{ propertyName: 'itemId', reason: 'zuqKeyWithColon', keyName: 'ns' }],
  ],
  [
    'a number among the keys',
    { 'itemId.{ns}': 'main', 'itemId.{id}': 5 },
    new Set<ZuqKeyPath>(),
    {},
    [{ propertyName: 'itemId', reason: 'zuqKeyNotString', keyName: 'id' }, missing('id')],
  ],
  [
    'the key of a field without a format',
    { 'other.{id}': 'x' },
    parentKeys,
    { 'other.{id}': 'x' },
    [{ propertyName: 'other', reason: 'zuqFormatMissing' }],
  ],
])('a resource name of %s', (_, values, parentKeyPaths, expected, issues) => {
  // count goes in last but is expected first, because regular bindings are put before assembled
  // names and preserved keys.
  const bindings = bound({ ...values, ...count })
  expect(assembleZuqKeyBindings(bindings, parentKeyPaths, fields)).toEqual({
    bindings: bound({ ...count, ...expected }),
    issues,
  })
})

test('bindings without keys of resource names stay the same list', () => {
  const bindings = bound(count)
  // toBe asks for the same array, so a copy with equal content would fail here.
  expect(assembleZuqKeyBindings(bindings, parentKeys, fields).bindings).toBe(bindings)
})
