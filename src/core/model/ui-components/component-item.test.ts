/*
 * Checks single UI items with their value sources and conditions: that stored forms survive a
 * round trip, that bad input is refused at the right path, and that the places taking values are
 * found in order. Many tests run over all entries of a fixture record, so a kind added there is
 * covered without a new test. Those that need a fault copy a valid item and spoil one field.
 */
import { expect, test } from 'vitest'
import { MAX_NESTING_DEPTH } from '#core/values/json/nested-traversal.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import {
  STORED_UI_CONDITIONS,
  STORED_UI_ITEMS,
  STORED_UI_SOURCES,
  storedUiItem,
} from '#fixtures/stored-ui-components.ts'
import { emptyUiComponentItem, UiButtonActionItem, UiComponentItem, uiComponentItemSources } from './component-item.ts'
import { UiCondition, uiConditionFacts } from './condition.ts'
import { UiValueSource } from './value-source.ts'

/**
 * The clone keeps restored items from sharing objects with the fixtures. It also keeps a key whose
 * value is undefined, which a copy through JSON would lose.
 */
const read = (stored: unknown) => Result.unwrap(UiComponentItem.restore(structuredClone(stored)))

test.each(Object.entries(STORED_UI_ITEMS))('an item of the kind "%s" reads back as it was written', (_, stored) => {
  expect(JSON.stringify(UiComponentItem.toSnapshotDto(read(stored)))).toBe(JSON.stringify(stored))
})

test.each(Object.entries(STORED_UI_SOURCES))('a source of the kind "%s" is read in any place', (_, source) => {
  const item = read(storedUiItem('label', 'Name', { source }))
  expect(item).toMatchObject({ source })
})

test.each(Object.entries(STORED_UI_CONDITIONS))('a condition of the kind "%s" reads back', (_, stored) => {
  const condition = Result.unwrap(UiCondition.restore(stored))
  expect(JSON.stringify(UiCondition.toSnapshotDto(condition))).toBe(JSON.stringify(stored))
})

test.each(Object.values(STORED_UI_ITEMS))(
  'a new item of the kind "$kind" can be stored before it is filled',
  (stored) => {
    // The fixture supplies nothing but the kind; the item itself starts out blank and has to pass
    // restoring in that state.
    const item = emptyUiComponentItem(read(stored).kind)
    expect(read(UiComponentItem.toSnapshotDto(item))).toEqual(item)
  },
)

test('only an empty description and an unset lower bound are dropped', () => {
  // Current and max are unset as well, yet they must stay in the stored form; only min and the
  // description may disappear.
  const empty = { description: '', current: { kind: 'unset' }, max: { kind: 'unset' }, min: { kind: 'unset' } }
  // Takes the two droppable fields out, so that "kept" is both the base of the input and the
  // expected output.
  const { description, min, ...kept } = storedUiItem('gauge', 'Bar', empty)
  expect(JSON.stringify(read({ ...kept, description, min }))).toBe(JSON.stringify(kept))
})

const { gauge, buttonAction, templateLabel, activeToggle, image } = STORED_UI_ITEMS

// Each row gives the spoiled item, the path where the error must point and what was expected
// there. The path is empty when the item as a whole is wrong. It ends at the list index for an
// argument that is no record, but goes on to "source" when a record lacks only that.
test.each([
  ['text', 'text', [], 'UI component item'],
  ['another kind', { ...gauge, kind: 'slider' }, ['kind'], 'UI component item kind'],
  ['a field of another kind', { ...gauge, source: {} }, ['source'], 'no such field'],
  ['another image mode', { ...image, imageMode: 'url' }, ['imageMode'], 'image mode'],
  [
    'another edge of a band',
    { ...gauge, max: { ...STORED_UI_SOURCES.tableBand, edge: 'middle' } },
    ['max', 'edge'],
    'lower or upper',
  ],
  [
    'an argument without a source',
    { ...buttonAction, arguments: [{ parameterName: 'count' }] },
    ['arguments', 0, 'source'],
    'UI value source',
  ],
  ['an argument that is text', { ...buttonAction, arguments: ['count'] }, ['arguments', 0], 'record'],
  ['a number in a template', { ...templateLabel, template: { en: 5 } }, ['template', 'en'], 'text'],
  [
    'another operator inside a group',
    { ...activeToggle, condition: { kind: 'and', children: [{ ...STORED_UI_CONDITIONS.comparison, operator: '>' }] } },
    ['condition', 'children', 0, 'operator'],
    'comparison operator',
  ],
])('restoring refuses %s', (_, stored, path, expected) => {
  expect(UiComponentItem.restore(stored)).toMatchObject({ error: { path, problem: { expected } } })
})

test.each([
  ['conditions', (inner: unknown) => ({ kind: 'not', child: inner }), UiCondition.restore, STORED_UI_CONDITIONS.truthy],
  [
    'bands',
    (inner: unknown) => ({ ...STORED_UI_SOURCES.tableBand, position: inner }),
    UiValueSource.restore,
    STORED_UI_SOURCES.unset,
  ],
])('%s nest to a limit', (_, wrap, restore, innermost) => {
  // Wraps the innermost value one time more than the limit allows. Conditions and bands are tried
  // separately, as each can contain its own kind.
  const nested = Array.from({ length: MAX_NESTING_DEPTH + 1 }).reduce<unknown>(wrap, innermost)
  expect(restore(nested)).toMatchObject({ error: { problem: { reason: 'depthLimitExceeded' } } })
})

test('a button names its action by two fields', () => {
  const button = read(buttonAction)
  // The undefined key is accepted on restoring; the gap shows only when the target is asked for.
  const incomplete = read({ ...buttonAction, targetActionKey: undefined })
  // Narrows both items to buttons for the type checker, and stops the test if the fixture ever has
  // another kind.
  if (button.kind !== 'buttonAction' || incomplete.kind !== 'buttonAction') throw new Error('no buttons')
  expect(UiButtonActionItem.target(button)).toMatchObject({ value: { targetActionKey: 'KvxShop:Item:Buy' } })
  expect(UiButtonActionItem.target(incomplete)).toMatchObject({ error: { field: 'targetActionKey' } })
})

test('a new package id reaches the resource of a button', () => {
  const [base, core] = [PackageId.trusted('base'), PackageId.trusted('core')]
  const button = read(buttonAction)
  expect(UiComponentItem.renamePackageId(button, base, core)).toMatchObject({
    targetResource: { sourcePackageId: 'core' },
  })
  // The button belongs to "base", so renaming "core" finds nothing and must return the same
  // object. Definitions count on this to notice that none of their items changed.
  expect(UiComponentItem.renamePackageId(button, core, base)).toBe(button)
})

test('an item tells the places that take values', () => {
  const kindsOf = (stored: unknown) => uiComponentItemSources(read(stored)).map(({ kind }) => kind)
  expect(kindsOf(gauge)).toEqual(['gaugeCurrent', 'gaugeMax', 'gaugeMin'])
  expect(uiComponentItemSources(read(buttonAction))).toMatchObject([{ index: 0, parameterName: 'count' }])
  expect(uiComponentItemSources(read(templateLabel))).toMatchObject([{ kind: 'templateSource', key: 'hp' }])
  // A toggle takes its values through its condition, and those are not listed here;
  // uiConditionFacts finds them.
  expect(kindsOf(activeToggle)).toEqual([])
})

test('the tests of a condition are found from left to right', () => {
  const { truthy, comparison, rowElement } = STORED_UI_CONDITIONS
  // The comparison is hidden inside the "not", so the search has to go down into it before it
  // moves on to its neighbours.
  const condition = UiCondition.restore({ kind: 'or', children: [STORED_UI_CONDITIONS.not, rowElement, truthy] })
  // Both sides of the comparison come first, then the source of the last test. The row element is
  // listed whole under its own heading, and its source does not appear among the others.
  expect(uiConditionFacts(Result.unwrap(condition))).toEqual({
    sources: [comparison.lhs, comparison.rhs, truthy.source],
    comparisons: [comparison],
    rowElements: [rowElement],
  })
})

// Converting with Number would not be enough: it turns the empty text and null into 0, true into 1
// and "0x10" into 16, and all four must be refused.
test.each([
  [5, true],
  ['5', true],
  ['-0.5', true],
  ['five', false],
  ['', false],
  ['0x10', false],
  [true, false],
  [null, false],
])('%j stands where a number is needed: %s', (value, expected) => {
  expect(UiValueSource.literalIsNumeric(value)).toBe(expected)
})
