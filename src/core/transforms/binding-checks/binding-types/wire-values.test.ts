/*
 * Tests which values of the wrong type are reported once an entry is built, and which earlier
 * issues still concern it. The first tests run a small project through `sentBindingSlotIssues`,
 * with the sent JSON and the emitted values given by hand, so that each can differ from what was
 * written. The last table calls `carriesBindingValue` directly on one fixed entry.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { BindingSlotIssue } from '#core/transforms/binding-checks/binding-slot-issue.ts'
import type { StaticObject, StaticValue } from '#core/values/json/static-value.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import type { ShortBindings } from '#fixtures/short-form/resources.ts'
import { smallCatalog as catalog } from '#fixtures/small-catalog.ts'
import { carriesBindingValue, sentBindingSlotIssues } from './wire-values.ts'

/** An item whose size is fixed to the text "five", or bound otherwise. */
function sentWith(
  json: StaticObject,
  emitted: Readonly<Record<string, StaticValue>>,
  size: ShortBindings[string] = 'static five',
) {
  const bindings = { name: 'static sword', kind: 'static bundle', bundleSize: size }
  const project = buildProject({ game: { masterData: { Items: { model: 'shop/ItemModel', bindings } } } })
  const { pkg } = requirePackage(project, PackageId.trusted('game'))
  const resource = pkg.masterDataResources.get(MasterDataResourceId.trusted('md_Items'))
  if (resource === undefined) throw new Error('the fixture has the resource')
  const emittedStaticBindings = new Map(
    Object.entries(emitted).map(([name, value]) => [BindingParameterPath.trusted(name), value]),
  )
  // No earlier issues are passed in, so whatever comes back was found in the entry itself.
  return sentBindingSlotIssues([], { json, emittedStaticBindings }, { catalog, pkg, project, resource })
}

/**
 * Matches loosely: other fields of the cause may change without breaking these tests.
 */
const atSize = { cause: expect.objectContaining({ code: 'valueTypeMismatch', parameterName: 'bundleSize' }) }

// Only the first row keeps the written text in `emitted`, so only there is the authored error
// reused. With `true` the value is still wrong but no longer the written one, which makes a fresh
// error. A number fits, and a missing or null value is not judged.
test.each<[string, StaticObject, Readonly<Record<string, StaticValue>>, readonly object[]]>([
  ['as it was written', { bundleSize: 'five' }, { bundleSize: 'five' }, [{ ...atSize, reusesAuthoredCause: true }]],
  ['in another form', { bundleSize: true }, { bundleSize: true }, [atSize]],
  ['as a number after all', { bundleSize: 5 }, { bundleSize: 5 }, []],
  ['not at all', { name: 'sword' }, {}, []],
  ['as null', { bundleSize: null }, { bundleSize: null }, []],
])('a fixed value of the wrong type that is sent %s', (_, json, emitted, expected) => {
  expect(sentWith(json, emitted)).toEqual(expected.map((issue) => ({ kind: 'bindingSlotIssue', ...issue })))
})

test('a calculation shows only in the entry that its result does not fit', () => {
  const size = { kind: 'expression', expression: '"five" + 1', inlineElements: [] }
  // Nothing is emitted for a calculation, so its error never counts as an authored one.
  expect(sentWith({ bundleSize: 'five1' }, {}, size)).toEqual([{ kind: 'bindingSlotIssue', ...atSize }])
  expect(sentWith({ bundleSize: 5 }, {}, size)).toEqual([])
})

/**
 * `place` adds what sets an issue apart from one in the model's own fields: an action property or
 * the root request.
 */
const issueAt = (parameterName: string, place: object = {}): BindingSlotIssue => ({
  kind: 'bindingSlotIssue',
  cause: {
    kind: 'perParameter',
    code: 'bindingTypeIncompatible',
    parameterName,
    incompatibility: { kind: 'innerModelRequiresNestedBindings' },
  },
  ...place,
})

test.each<[string, BindingSlotIssue, boolean]>([
  ['of an element', issueAt('prices[0].amount'), true],
  ['of an element that is not sent', issueAt('prices[1].amount'), false],
  ['that is null', issueAt('metadata'), false],
  ['of an action that a property holds', issueAt('count', { actionProperty: 'acquireActions' }), true],
  ['of an action that is not sent', issueAt('count', { actionProperty: 'consumeActions' }), false],
  ['of the resource’s own action', issueAt('count', { inRootRequest: true }), true],
  ['of a whole program', issueAt('$program'), true],
])('whether an entry carries the value %s', (_, issue, expected) => {
  // `prices` has one element, so index 1 leads nowhere. `count` is no member at all: its issues
  // are decided by whether the action property or the request around it is present.
  const json = { prices: [{ amount: 5 }], metadata: null, acquireActions: [{ action: 'a' }], request: '{}' }
  expect(carriesBindingValue(json, issue)).toBe(expected)
})
