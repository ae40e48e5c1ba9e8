import { expect, test } from 'vitest'
import { analyzeTypeInstanceIdentity } from '#core/rows/identity/findings/identity-analysis.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { DomainTypeName, PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import {
  type CompositionMode,
  composeCompositeKeyId,
  composeInstanceIdNamingMember,
  type KeyReferenceResult,
  recomposeInstanceIds,
} from './composite-key-id.ts'
import { ReferenceFailure } from './reference-failures.ts'

const a = PropertyId.trusted('prop_a')
const b = PropertyId.trusted('prop_b')
const shop = PropertyId.trusted('prop_shop')
const shopLabel = { kind: 'resolved', name: DomainTypeName.trusted('Shop') } as const
const missing = ReferenceFailure.of({ reason: 'refTargetMissing', value: 's1', targetType: shopLabel })

/** Rows by id, of a type with the given key. */
function goods(key: readonly string[], rows: Readonly<Record<string, Readonly<Record<string, unknown>>>> = {}) {
  const properties = { a: 'string', b: 'string', shop: 'ref Shop' }
  const project = buildProject({ base: { types: { Shop: {}, Goods: { key, properties } }, rows: { Goods: rows } } })
  const [pkg] = project
  const resolution = pkg && project.typeIndex.resolvedTypeInPackage(pkg, DomainTypeId.trusted('dt_Goods'))
  if (pkg === undefined || resolution === undefined) throw new Error('the type does not resolve')
  return { type: resolution.resolved, instances: [...pkg.authoredInstances] }
}

/** Answers every reference alike. */
function compose(
  [first = null, second = null, third = null]: readonly StaticValue[],
  mode: CompositionMode,
  answer: KeyReferenceResult,
) {
  const { type } = goods([])
  const stored = new Map([
    [a, first],
    [b, second],
    [shop, third],
  ])
  const composition = composeCompositeKeyId(type, [a, b, shop], stored, mode)
  const requested: string[] = []
  let step = composition.next()
  while (!step.done) {
    requested.push(step.value.rawValue)
    step = composition.next(answer)
  }
  return { outcome: step.value, requested }
}

const resolved: KeyReferenceResult = Result.success('east.7')
const unresolved: KeyReferenceResult = Result.failure(missing)
const composed = (id: string) => ({ kind: 'success', value: { kind: 'composed', id } })
const incomplete = { kind: 'success', value: { kind: 'incomplete' } }
const failed = (reason: string, message: string) => ({ kind: 'failure', error: { reason, message } })

test.each<[string, readonly StaticValue[], CompositionMode, KeyReferenceResult, object]>([
  ['texts, numbers and booleans', [7, true, 's1'], 'strict', resolved, composed('7.true.east.7')],
  ['an empty text', ['', 'y', 's1'], 'strict', resolved, failed('empty', 'Composite key part "a" of "Goods" is empty')],
  ['an empty text while it is filled in', ['', 'y', 's1'], 'tolerant', resolved, incomplete],
  ['no value', ['x', null, 's1'], 'strict', resolved, failed('empty', 'Composite key part "b" of "Goods" is empty')],
  [
    'a fraction while it is filled in',
    ['x', 1.5, 's1'],
    'tolerant',
    resolved,
    failed('missingOrUnsupportedType', 'Composite key part "b" of "Goods" is not text, an integer or a boolean'),
  ],
  [
    'the separator in a plain value',
    ['x.y', '', 's1'],
    'tolerant',
    resolved,
    failed('delimiterNotAllowed', 'Composite key part "a" of "Goods" contains the "." separator'),
  ],
  [
    'a reference to no row',
    ['x', 'y', 's1'],
    'strict',
    unresolved,
    failed('refTargetMissing', 'Composite key part "shop" of "Goods" did not resolve to any "Shop" instance'),
  ],
  ['a reference to no row while it is filled in', ['x', 'y', 's1'], 'tolerant', unresolved, incomplete],
  [
    'a sign that no id may hold',
    ['x y', 'y', 's1'],
    'strict',
    resolved,
    failed('invalidIdGrammar', 'Composed composite-key id for "Goods" is invalid: "x y.y.east.7"'),
  ],
])('a key with %s', (_, values, mode, answer, expected) => {
  const { outcome, requested } = compose(values, mode, answer)
  expect(outcome).toMatchObject(expected)
  expect(requested).toEqual(['s1'])
})

test('a row that the deployment does not send is named with those that keep it back', () => {
  const notSent = ReferenceFailure.of({
    reason: 'refTargetNotSent',
    value: 'r1',
    targetType: { kind: 'resolved', name: DomainTypeName.trusted('Item') },
    targetRowType: { packageId: PackageId.trusted('base'), domainTypeId: DomainTypeId.trusted('dt_Item') },
    withheldBy: [
      { packageId: PackageId.trusted('event'), packageName: PackageName.trusted('Event'), withholds: ['hides'] },
    ],
  })
  const message =
    'Composite-key ref value "r1" names a "Item" row of this package or its dependencies that this project\'s deploy does not send under it, because "Event" hides or rewrites it'
  const { type } = goods(['shop'])
  const id = composeInstanceIdNamingMember(type, [shop], new Map([[shop, 'r1']]), () => Result.failure(notSent))
  expect(id).toMatchObject({ error: { reason: 'refTargetNotSent', member: { propertyId: shop }, message } })
})

test('a chain of references keeps the fault at its end', () => {
  const { type } = goods(['a'])
  const broken = composeInstanceIdNamingMember(type, [a], new Map([[a, 'x.y']]), () => resolved)
  if (broken.kind === 'success') throw new Error('the key must not compose')
  const next = ReferenceFailure.ofStoredRow('c1', broken.error)
  const last = ReferenceFailure.ofStoredRow('b1', { ...next, typeName: type.name })
  expect(last).toMatchObject({
    reason: 'refTargetKeyInvalid',
    targetFailure: { reason: 'delimiterNotAllowed', value: 'x.y' },
  })
})

const rows = { one: { a: 'x' }, two: { a: '' }, three: { a: 'x' }, y: { a: 'y' } }

test('new ids are given to all rows or to none', () => {
  const { type, instances } = goods(['a'], rows)
  expect(recomposeInstanceIds(type, [a], instances, () => resolved)).toMatchObject({
    error: {
      first: { kind: 'composition', failure: { reason: 'empty' } },
      uncomposed: ['two'],
      collisions: new Map([['x', ['one', 'three']]]),
    },
  })
  const whole = instances.filter(({ id }) => id === 'one' || id === 'y')
  expect(Result.unwrap(recomposeInstanceIds(type, [a], whole, () => resolved)).map(({ newId }) => newId)).toEqual([
    'x',
    'y',
  ])
})

test('rows are counted under the ids that their keys give', () => {
  const { type, instances } = goods(['a'], rows)
  const { rows: analyzed, rowCountByEffectiveId } = analyzeTypeInstanceIdentity({
    resolved: type,
    instances,
    refResolverOf: () => () => resolved,
  })
  expect(analyzed.map(({ effectiveId, issues }) => [effectiveId, ...issues.map(({ kind }) => kind)])).toEqual([
    ['x', 'compositeKeyIdDrift'],
    [undefined, 'compositeKeyValueInvalid'],
    ['x', 'compositeKeyIdDrift'],
    ['y'],
  ])
  expect(rowCountByEffectiveId).toEqual(
    new Map([
      ['x', 2],
      ['y', 1],
    ]),
  )
})
