/*
 * Checks the definitions of UI components from two sides: what restoring refuses outright, such as
 * duplicate ids, and what it lets in but reports later as a defect. Most tests build one stored
 * item, restore it inside a definition and compare the full list of defects, so the order of the
 * reports matters as well as their content. Paths in the expected defects start at the item, not
 * at the definition.
 */
import { expect, test } from 'vitest'
import { UiComponentItemId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import {
  STORED_UI_COMPONENT,
  STORED_UI_ITEMS,
  STORED_UI_SOURCES,
  storedUiItem,
} from '#fixtures/stored-ui-components.ts'
import { UiComponentCollection, UiComponentDefinition } from './component-definition.ts'
import { UiCondition } from './condition.ts'

/**
 * Every definition read here has the id "ui_item", the same as the stored fixture. Unwrapping also
 * asserts that restoring accepts the items, however incomplete they are.
 */
const read = (items: readonly unknown[], target = STORED_UI_COMPONENT.target) =>
  Result.unwrap(UiComponentDefinition.restore({ id: 'ui_item', target, items }))

/**
 * Asks for the defects of a single item by its id, so neither clashes between items nor the item's
 * name and class appear in the result.
 */
const defectsOf = (item: Readonly<Record<string, unknown>>) =>
  UiComponentDefinition.itemDefects(read([item]), UiComponentItemId.trusted(String(item.id)))

/**
 * The arguments after the reason form the path to the faulty field, with numbers for places in a
 * list.
 */
const incomplete = (reason: string, ...path: readonly (string | number)[]) => ({
  code: 'uiIncompleteComponentItem',
  reason,
  path,
})

const { unset, property, tableBand } = STORED_UI_SOURCES
const literal = (value: unknown) => ({ kind: 'literal', value })

test('the components of a package read back as they were written', () => {
  // The second definition has no items, which is allowed and must survive as an empty list.
  const stored = [STORED_UI_COMPONENT, { ...STORED_UI_COMPONENT, id: 'ui_other', items: [] }]
  const components = Result.unwrap(UiComponentCollection.restore(stored))
  expect(JSON.stringify(components.toSnapshotDto())).toBe(JSON.stringify(stored))
  expect(components.collectStructuralErrors()).toEqual([])
})

test('two items with one id are refused, and so are two definitions', () => {
  const { label } = STORED_UI_ITEMS
  // The label stands at index 0 and again at index 2, with another item between them, so both
  // indexes in the error are put to the test.
  const twins = { ...STORED_UI_COMPONENT, items: [label, STORED_UI_ITEMS.value, label] }
  expect(UiComponentDefinition.restore(twins)).toMatchObject({
    error: { path: ['items'], problem: { kind: 'duplicateKey', key: 'ui_Name', firstIndex: 0, duplicateIndex: 2 } },
  })
  expect(UiComponentCollection.restore([STORED_UI_COMPONENT, STORED_UI_COMPONENT])).toMatchObject({
    error: { cause: { kind: 'duplicate', entity: 'UiComponentDefinitionId', value: 'ui_item' } },
  })
})

test('definitions are replaced and removed by their id', () => {
  // Both have the id "ui_item" and differ in their items, so the second can take the place of the
  // first.
  const [definition, other] = [read([]), read([STORED_UI_ITEMS.label])]
  const components = Result.unwrap(UiComponentCollection.empty().addNew(definition))
  expect(Result.unwrap(components.replace(other)).toArray()).toEqual([other])
  // Removing the last definition must lead back to the one shared empty collection, hence the
  // comparison by identity.
  expect(Result.unwrap(components.remove(definition.id))).toBe(UiComponentCollection.empty())
  expect(UiComponentCollection.empty().replace(other)).toMatchObject({ error: { kind: 'notFound' } })
})

test('a class name that several items have is reported once for all', () => {
  // New ids keep restoring from refusing the pair, while the class name "Name" stays the same in
  // both. The value item has another class name and is not counted, which leaves 2.
  const [first, second] = ['a', 'b'].map((id) => ({ ...STORED_UI_ITEMS.label, id }))
  expect(UiComponentDefinition.collectStructuralErrors(read([first, second, STORED_UI_ITEMS.value]))).toEqual([
    { code: 'duplicateUiComponentClassNameInDefinition', componentClassName: 'Name', occupantCount: 2 },
  ])
})

test('a defect names its item and its class', () => {
  // The item keeps the id "ui_Hp" made from its name, and only the class name is replaced by one
  // that is refused. An unset source adds a second defect, to show that both carry the same
  // anchor.
  const item = { ...storedUiItem('value', 'Hp', { source: unset }), componentClassName: 'hpText' }
  const anchor = { itemId: 'ui_Hp', componentClassName: 'hpText' }
  expect(UiComponentDefinition.collectStructuralErrors(read([item]))).toEqual([
    { code: 'uiInvalidComponentClassName', value: 'hpText', ...anchor },
    { ...incomplete('sourceEmpty', 'source'), ...anchor },
  ])
})

// A gauge needs its current and max values, while a missing min is no defect. A literal must be a
// number or numeric text: "5" passes, "low" and true do not. A band without type, table and
// position gives three defects, and the path names a field even where the stored band lacks it.
test.each([
  [
    'nothing chosen',
    { current: unset, max: unset },
    [incomplete('currentSourceEmpty', 'current'), incomplete('maxSourceEmpty', 'max')],
  ],
  [
    'fixed texts that are no numbers',
    { current: literal('low'), max: literal('high'), min: literal(true) },
    [
      incomplete('currentLiteralNotNumeric', 'current'),
      incomplete('maxLiteralNotNumeric', 'max'),
      incomplete('minLiteralNotNumeric', 'min'),
    ],
  ],
  [
    'an empty band',
    { current: property, max: { kind: 'tableBand', table: unset, position: unset, edge: 'lower' } },
    [
      incomplete('gaugeBandSourceEmpty', 'max', 'sourceDomainTypeId'),
      incomplete('gaugeBandTableEmpty', 'max', 'table'),
      incomplete('gaugeBandPositionEmpty', 'max', 'position'),
    ],
  ],
  ['bounds from a band', { current: literal('5'), max: tableBand }, []],
])('a gauge with %s', (_, fields, expected) => {
  expect(defectsOf(storedUiItem('gauge', 'Bar', fields))).toEqual(expected)
})

test('a button lacks its action, and parameters are named once', () => {
  const argument = (parameterName: string, source: unknown = property) => ({ parameterName, source })
  // "count" at index 0 and 4 makes one duplicate. "Count" is invalid at 1 and 2 and is reported
  // for each place, but not as a duplicate. The blank name at 3 counts as empty, and only index 4
  // has no source.
  const args = [argument('count'), argument('Count'), argument('Count'), argument(' '), argument('count', unset)]
  expect(defectsOf(storedUiItem('buttonAction', 'Buy', { arguments: args }))).toEqual([
    { code: 'duplicateUiButtonActionParameter', parameterName: 'count' },
    incomplete('delegatedActionKeyEmpty', 'targetResource'),
    incomplete('argumentParameterNameInvalid', 'arguments', 1, 'parameterName'),
    incomplete('argumentParameterNameInvalid', 'arguments', 2, 'parameterName'),
    incomplete('argumentParameterNameEmpty', 'arguments', 3, 'parameterName'),
    incomplete('argumentSourceEmpty', 'arguments', 4, 'source'),
  ])
})

test('the defects of a condition are found wherever they stand', () => {
  // The empty group sits inside a "not", so its path runs through "child" before it reaches
  // "children". The other two each lack two parts and give two defects apiece, in the order of the
  // list.
  const children = [
    { kind: 'not', child: UiCondition.empty('and') },
    UiCondition.empty('comparison'),
    UiCondition.empty('rowElement'),
  ]
  expect(defectsOf(storedUiItem('activeToggle', 'Shown', { condition: { kind: 'or', children } }))).toEqual([
    incomplete('conditionEmptyGroup', 'condition', 'children', 0, 'child', 'children'),
    incomplete('conditionOperandEmpty', 'condition', 'children', 1, 'lhs'),
    incomplete('conditionOperandEmpty', 'condition', 'children', 1, 'rhs'),
    incomplete('conditionRowElementSourceEmpty', 'condition', 'children', 2, 'source'),
    incomplete('conditionRowElementListEmpty', 'condition', 'children', 2, 'list'),
  ])
})

test('a condition that nests too deep is reported beside its other defects', () => {
  // Wraps the innermost test 33 times, one level beyond the limit of 32. Restoring still accepts
  // this depth; it is the search for defects that objects.
  const condition = Array.from({ length: 33 }).reduce<unknown>(
    (child) => ({ kind: 'not', child }),
    UiCondition.empty('truthy'),
  )
  const [tooDeep, empty] = defectsOf(storedUiItem('interactable', 'Usable', { condition }))
  expect(tooDeep).toEqual({ code: 'uiConditionTooDeep', depth: 33, maxDepth: 32 })
  // The search still gets to the innermost test, although it lies below the limit.
  expect(empty).toMatchObject({ reason: 'conditionSourceEmpty' })
})

const sourcesOf = (...keys: readonly string[]) => keys.map((key) => ({ key, source: property }))
const mismatch = (reason: string, key: string) => ({ code: 'uiTemplateLabelKeyMismatch', reason, key })

// The first template needs "hp" and "max" but is given "hp" twice, "mp" and an empty key: "max" is
// missing, "mp" unused, "hp" double, and the empty key is incomplete rather than unused. Among the
// locales, "EN" repeats "en" in other case, and "ja" lacks the placeholder that "en" has. The
// empty "ko" is reported as empty only, not also as differing.
test.each([
  [
    'other placeholders than sources',
    { template: '{hp} of {max}', sources: sourcesOf('hp', 'hp', 'mp', '') },
    [
      mismatch('missingSource', 'max'),
      mismatch('unusedSource', 'mp'),
      mismatch('duplicateSource', 'hp'),
      incomplete('templateSourceKeyEmpty', 'sources', 3, 'key'),
    ],
  ],
  ['a blank text', { template: ' ', sources: [] }, [incomplete('templateEmpty', 'template')]],
  ['no locale', { template: {}, sources: [] }, [incomplete('templateEmpty', 'template')]],
  [
    'locales that do not fit',
    { template: { en: '{hp}', EN: '{hp}', 'not a tag': '{hp}', ja: 'HP', ko: '' }, sources: sourcesOf('hp') },
    [
      incomplete('templateLocaleDuplicate', 'template', 'EN'),
      incomplete('templateLocaleInvalid', 'template', 'not a tag'),
      incomplete('templateLocalePlaceholdersDiffer', 'template', 'ja'),
      incomplete('templateEmpty', 'template', 'ko'),
    ],
  ],
])('a template label with %s', (_, fields, expected) => {
  expect(defectsOf(storedUiItem('templateLabel', 'Summary', fields))).toEqual(expected)
})
