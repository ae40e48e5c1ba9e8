/*
 * Runs `componentFaults` on small built projects and pins which faults a stored component item
 * yields, at which slot and in which tier. Items are assembled by the short helpers at the top,
 * placed into the project made by `game`, and passed through `faultsOf`, which flattens each fault
 * for comparison. The table covers one item on the type `Item`. The tests after it need more than
 * that: a second package, several items of one class, or components on targets that have no rows
 * to show.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { emptyUiComponentItem, type UiComponentItemKind } from '#core/model/ui-components/component-item.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { componentFaults } from './component-faults.ts'

/**
 * The id is the one property whose stored id has no `prop_` prefix, so `property('id')` gives `id`
 * while `property('code')` gives `prop_code`.
 */
const property = (name: string) => ({ kind: 'property', propertyId: name === 'id' ? 'id' : `prop_${name}` })
const literal = (value: unknown) => ({ kind: 'literal', value })
const rowOf = (type: string, name: string) => ({
  kind: 'foreignRow',
  sourceDomainTypeId: `dt_${type}`,
  rowId: 'one',
  propertyId: `prop_${name}`,
})
const truthy = (source: object) => ({ kind: 'truthy', source })
const comparison = (lhs: object, operator: string, rhs: object) => ({ kind: 'comparison', operator, lhs, rhs })
/**
 * Both the type and the property take short names: `band('Level', 'steps', …)` reads `prop_steps`
 * of `dt_Level`. A band needs a type with a single row, which is why the same call with `Item`
 * ends in `severalRows`.
 */
const band = (type: string, table: string, position: object) => ({
  kind: 'tableBand',
  sourceDomainTypeId: `dt_${type}`,
  table: property(table),
  position,
  edge: 'upper',
})

/**
 * The members are spread last, so a case can replace the class name too. Without an override every
 * item has the valid class `ShownPart`, which keeps class name faults out of cases that are about
 * something else.
 */
const item = (kind: UiComponentItemKind, members: object = {}) => ({
  ...emptyUiComponentItem(kind),
  componentClassName: 'ShownPart',
  ...members,
})

const when = (condition: object) => item('activeToggle', { condition })
const ofTemplate = (template: unknown, sources: object[] = []) => item('templateLabel', { template, sources })

/**
 * The action goes into the key alone, while the resource stays the same. `buyWith({}, 'Sell')`
 * therefore asks for `KvxShop:ItemModel:Sell`, which `Item` does not delegate, and `buyWith({})`
 * finds the key of `BUY`.
 */
const buyWith = (values: Readonly<Record<string, object>>, action = 'Buy') =>
  item('buttonAction', {
    targetResource: { sourcePackageId: 'game', resourceKind: 'masterData', resourceId: 'md_Items' },
    targetActionKey: `KvxShop:ItemModel:${action}`,
    arguments: Object.entries(values).map(([parameterName, source]) => ({ parameterName, source })),
  })

/**
 * Key and resource must stay equal to what `buyWith` writes by default, or the button cases would
 * end in `delegatedActionUnavailable` before their arguments are looked at.
 */
const BUY = {
  methodName: 'Buy',
  targetActionKey: 'KvxShop:ItemModel:Buy',
  targetResource: { sourcePackageId: 'game', resourceKind: 'masterData', resourceId: 'md_Items' },
  parameterOverrides: [],
}

/**
 * The two types differ on purpose. `Item` is the type whose rows are shown, with one list that has
 * a key (`parts`) and one without (`notes`), while `Level` is a single entry that offers number
 * and text lists for bands and a flag for foreign rows. Changing a property's type or requirement
 * here changes what several table rows prove.
 */
const game = (components: ShortPackage['components']): ShortPackage => ({
  types: {
    Item: {
      properties: {
        code: 'string',
        title: 'localizedString',
        power: 'int32',
        ends: 'timestamp',
        parts: {
          elements: { side: { type: 'string', requirement: { kind: 'always' } }, weight: 'float32' },
          key: ['side'],
        },
        notes: { elements: { text: 'string' } },
        count: { type: 'int32', requirement: { kind: 'always' } },
      },
      delegatedActions: [BUY],
    },
    Level: { singleEntry: true, properties: { steps: 'int32[]', names: 'string[]', open: 'bool' } },
  },
  masterData: {
    Shop: { model: 'shop/Namespace', bindings: { name: 'static main' } },
    Items: { model: 'shop/ItemModel', parent: 'Shop', mount: 'Item', bindings: { name: 'Item.code' } },
  },
  components,
})

/**
 * The faults are those of the package `game`, even when other packages are given. The others
 * matter through what they change for it, as the package `event` does further down.
 */
const faultsOf = (pkg: ShortPackage, others: Readonly<Record<string, ShortPackage>> = {}) => {
  const bound = requirePackage(buildProject({ game: pkg, ...others }), PackageId.trusted('game'))
  return componentFaults({ bound, catalog: smallCatalog }).map(({ tier, source }) => {
    // Faults of a whole component have no issue, so they are handed on with their source
    // untouched. The last test compares them in that form.
    if (!('issue' in source) || !('slot' in (source.issue as object))) return { tier, source }
    // The slot is lifted out of the issue so that an expectation can name it next to the tier. The
    // item's id, name and kind are dropped here, so the table says nothing about them.
    const { slot, ...issue } = source.issue as { slot: string }
    return { tier, slot, issue }
  })
}

/**
 * Each helper returns a list with one fault, because the expectations are lists. Cases with two
 * faults join two such lists, by spreading or by `concat`.
 */
const warning = (slot: string, issue: object) => [{ tier: 'warning', slot, issue }]
const error = (slot: string, issue: object) => [{ tier: 'error', slot, issue }]
/**
 * A defect is matched by its reason alone. Rows that expect just `{ kind: 'defect' }` leave the
 * reason open.
 */
const incomplete = (reason: string) => ({ kind: 'defect', defect: { reason } })

// Each row gives a title, the one stored item and its faults in order. In the row with the same
// fault twice, `power eq 'x'` is a wrong value and is hidden by the wrong types. `code gt power`
// and `code gt 1` share kind, operator, side and operand, so they count as one fault, and the
// later replaces the earlier: the slot is `condition.children.2.child.lhs` and the name is `1`.
test.each<[string, object, readonly object[]]>([
  ['a text in several languages', item('label', { source: property('title') }), []],
  [
    'a list as a text',
    item('label', { source: property('parts') }),
    warning('source', { kind: 'nonScalarSource', name: 'parts' }),
  ],
  [
    'a list that equals a text',
    when(comparison(property('parts'), 'eq', literal('a'))),
    warning('condition.lhs', { kind: 'incomparableValue', value: 'parts', name: 'a' }),
  ],
  [
    'a time that equals no time',
    when(comparison(literal('noon'), 'eq', property('ends'))),
    warning('condition.lhs', { kind: 'incomparableValue', value: 'noon', name: 'ends' }),
  ],
  ['a list that is missing', when(comparison(literal(null), 'eq', property('parts'))), []],
  ['nothing chosen', item('label'), warning('source', incomplete('sourceEmpty'))],
  [
    'neither a class nor anything chosen',
    item('label', { componentClassName: '' }),
    warning('source', incomplete('sourceEmpty')),
  ],
  [
    'no class',
    item('label', { componentClassName: '', source: property('title') }),
    warning('componentClassName', { kind: 'defect' }),
  ],
  [
    'a property that is gone',
    item('label', { source: property('gone') }),
    error('source', { kind: 'unresolvedPropertySource' }),
  ],
  ['the id as a value', item('value', { source: property('id') }), []],
  [
    'a list as a value',
    item('value', { source: property('parts') }),
    warning('source', { kind: 'nonScalarSource', name: 'parts' }),
  ],
  [
    'a fixed value that changes nothing',
    item('value', { source: literal(3) }),
    warning('source', { kind: 'sourceUnfit' }),
  ],
  [
    'a countdown to a number',
    item('countdown', { source: property('power') }),
    warning('source', { kind: 'nonTimestampSource' }),
  ],
  ['a gauge', item('gauge', { current: property('power'), max: band('Level', 'steps', property('power')) }), []],
  [
    'a gauge up to a word',
    item('gauge', { current: property('power'), max: literal('x') }),
    warning('max', { kind: 'nonNumericSource', name: 'x' }),
  ],
  [
    'a band among words',
    item('gauge', { current: property('power'), max: band('Level', 'names', property('power')) }),
    warning('max', { kind: 'tableUnusable', issue: { kind: 'propertyUnfit', propertyName: 'names' } }),
  ],
  [
    'a band of many rows',
    item('gauge', { current: property('power'), max: band('Item', 'steps', property('power')) }),
    warning('max', { kind: 'tableUnusable', issue: { kind: 'severalRows', typeName: 'Item' } }),
  ],
  [
    'texts with values',
    ofTemplate({ en: 'For {cost}', ja: '{cost}' }, [{ key: 'cost', source: property('power') }]),
    [],
  ],
  [
    'a placeholder without a value',
    ofTemplate('For {cost}'),
    warning('sources.cost', { kind: 'defect', defect: { reason: 'missingSource' } }),
  ],
  ['a row of another type', when(truthy(rowOf('Level', 'open'))), []],
  [
    'a row of a type that is gone',
    when(truthy(rowOf('Gone', 'open'))),
    error('condition.source', { kind: 'foreignRowUnreachable', issue: { kind: 'typeGone' } }),
  ],
  [
    'a text of such a row',
    when(comparison(rowOf('Item', 'code'), 'eq', literal('a'))),
    warning('condition.lhs', { kind: 'foreignRowUnreachable', issue: { kind: 'propertyUnfit' } }),
  ],
  [
    'an order of texts',
    when(comparison(property('title'), 'lt', literal(5))),
    warning('condition.lhs', { kind: 'incomparableLocalizedText', value: 'title', name: '5' }),
  ],
  [
    'an order of which neither side is a number',
    when(comparison(property('code'), 'lt', literal('a'))),
    warning('condition.lhs', { kind: 'incompatibleRelationalOperand', value: 'code', name: 'a' }),
  ],
  [
    'the same fault twice, and wrong values behind a wrong type',
    when({
      kind: 'or',
      children: [
        comparison(property('power'), 'eq', literal('x')),
        comparison(property('code'), 'gt', property('power')),
        { kind: 'not', child: comparison(property('code'), 'gt', literal(1)) },
      ],
    }),
    warning('condition.children.2.child.lhs', { kind: 'incompatibleRelationalOperand', value: 'code', name: '1' }),
  ],
  [
    'a row above that is not there',
    when({ kind: 'rowElement', source: { hostTypeId: 'dt_Level', propertyPath: [] }, list: property('steps') }),
    warning('condition', { kind: 'rowElementUnreachable', issue: { kind: 'noParentRow', typeName: 'Item' } }),
  ],
  ['a button', buyWith({ quantity: property('count') }), []],
  ['a button without an optional value', buyWith({}), []],
  [
    'a button of an action that is gone',
    buyWith({}, 'Sell'),
    error('targetActionKey', { kind: 'delegatedActionUnavailable' }),
  ],
  [
    'a button without an action',
    item('buttonAction'),
    warning('targetActionKey', incomplete('delegatedActionKeyEmpty')),
  ],
  [
    'a button with values of its own',
    buyWith({ quantity: property('code'), price: literal(1) }),
    [
      ...warning('arguments.price', { kind: 'buttonParameter', issue: 'unknown' }),
      ...warning('arguments.quantity', { kind: 'buttonParameter', issue: 'incompatible' }),
    ],
  ],
  [
    'a class without a name',
    item('label', { componentClassName: 'my text' }),
    warning('componentClassName', { kind: 'defect' }).concat(warning('source', incomplete('sourceEmpty'))),
  ],
])('%s', (_, stored, expected) => {
  // `toMatchObject` ignores extra fields of an object but demands lists of equal length and order.
  // An empty list thus proves that there is no fault, and in the row with `price` and `quantity`
  // the unknown argument has to come first although it is stored second.
  expect(faultsOf(game({ Item: [{ ...stored }] }))).toMatchObject(expected)
})

// The table shows that `quantity` is accepted as long as `game` stands alone. Here an overlay in
// `event` sets it to 1, and the button's own value 2 is then reported, although the checked
// package is still `game`.
test('an argument that another package fixes is not asked for', () => {
  const overrides = [{ parameterName: 'quantity', source: { kind: 'static', value: 1 } }]
  // The overlay repeats the delegated action with the same key, so it is matched to the one of
  // `game`, and differs in its overrides alone.
  const event = {
    on: ['game'],
    overlays: { Item: { of: 'game.Item', delegatedActions: [{ ...BUY, parameterOverrides: overrides }] } },
  }
  const pkg = game({ Item: [buyWith({ quantity: literal(2) })] })
  expect(faultsOf(pkg, { event })).toMatchObject(
    warning('arguments.quantity', { kind: 'buttonParameter', issue: 'fixedByPackage' }),
  )
})

test('of items with one class the last one is generated', () => {
  const label = (id: string) => item('label', { id, source: property('code') })
  // Three items share the class `ShownPart`, but just one fault is expected. The class is looked
  // up per target, so the label on `Item/parts` does not compete with the two on `Item`.
  const pkg = game({
    Item: [label('ui_a'), label('ui_b')],
    'Item/parts': [item('label', { source: property('weight') })],
  })
  expect(faultsOf(pkg)).toMatchObject(warning('componentClassName', { kind: 'classNameTaken' }))
})

test('a component without rows to show says so once', () => {
  const label = item('label', { source: property('code') })
  // The same label stands on a type that does not exist, on a property that is no list and on a
  // list without a key. Each gives one fault for the component and none for its item. `toEqual` is
  // used so that an additional field, such as an item's name, would fail the test.
  expect(faultsOf(game({ Gone: [label], 'Item/power': [label], 'Item/notes': [label] }))).toEqual([
    { tier: 'error', source: { kind: 'target', failure: 'typeGone' } },
    { tier: 'error', source: { kind: 'target', failure: 'listGone' } },
    { tier: 'warning', source: { kind: 'target', failure: 'elementsWithoutKey' } },
  ])
})
