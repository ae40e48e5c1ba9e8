/*
 * Checks how edits of a component are merged, undone and redone, and the helpers that change its
 * items, conditions and texts. The tests share one built package with a Quest type, and small
 * makers for items and components. Merging is run through the real command, while the helpers are
 * called directly on plain values. The shared values are not changed in place, so the tests need
 * no order among themselves.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { UiComponentDefinition } from '#core/model/ui-components/component-definition.ts'
import {
  emptyUiComponentItem,
  type UiComponentItem,
  type UiComponentItemKind,
} from '#core/model/ui-components/component-item.ts'
import type { UiCondition } from '#core/model/ui-components/condition.ts'
import { UiValueSource } from '#core/model/ui-components/value-source.ts'
import { uiComponentContextsOf } from '#core/validation/ui-components/component-faults.ts'
import {
  DomainTypeId,
  PackageId,
  PropertyId,
  UiComponentDefinitionId,
  UiComponentItemId,
} from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { createUiComponent, editUiComponent } from './component-commands.ts'
import { ComponentHistory } from './component-history.ts'
import { keyedAfter, withAddedCondition, withoutConditionAt, withTest } from './condition-changes.ts'
import { withProposedNames } from './default-class-name.ts'
import { withItemMoved } from './item-changes.ts'
import { withItemKind } from './item-kinds.ts'
import { propertiesOfferedTo } from './property-choices.ts'
import { freeUiComponentTargets, listUiComponentTargets } from './target-candidates.ts'
import { withTemplate } from './template-changes.ts'

const TYPES = {
  Quest: {
    properties: {
      title: 'localizedString',
      cost: 'int32',
      ends: 'timestamp',
      rewards: { elements: { count: 'int32', parts: { elements: { weight: 'int32' } } } },
    },
  },
}
/**
 * The component on `rewards` takes one of the three targets that Quest offers, which the counts of
 * free targets below rely on.
 */
const project = buildProject({ game: { types: TYPES, components: { 'Quest/rewards': [] } } })
const bound = requirePackage(project, PackageId.trusted('game'))

const property = (name: string) => UiValueSource.property(PropertyId.trusted(`prop_${name}`))
const itemOf = (id: string, kind: UiComponentItemKind = 'label', members: object = {}): UiComponentItem => ({
  ...emptyUiComponentItem(kind, UiComponentItemId.trusted(id)),
  ...members,
})

/**
 * All share one id, as `editUiComponent` finds the present component by the id of the base. The
 * order of the arguments becomes the order of the items.
 */
const component = (...items: readonly UiComponentItem[]): UiComponentDefinition => ({
  id: UiComponentDefinitionId.trusted('ui_Quest'),
  target: { hostTypeId: DomainTypeId.trusted('dt_Quest'), propertyPath: [] },
  items: new Map(items.map((item) => [item.id, item])),
})

const [a, b, c] = [itemOf('a'), itemOf('b'), itemOf('c')]
const named = (item: UiComponentItem, name: string) => ({ ...item, name })
const button = (args: Readonly<Record<string, string>>) =>
  itemOf('a', 'buttonAction', {
    arguments: Object.entries(args).map(([parameterName, name]) => ({ parameterName, source: property(name) })),
  })

// `base` is what the edit started from, `edited` what it made of it, and `present` what others
// have made of the same base meanwhile. Only the difference between the first two may be carried
// over to the third.
test.each<[string, Record<'base' | 'edited' | 'present', UiComponentDefinition>, UiComponentDefinition]>([
  [
    'items that others add and rename stay',
    { base: component(a, b), edited: component(named(a, 'x'), b), present: component(a, named(b, 'y'), c) },
    component(named(a, 'x'), named(b, 'y'), c),
  ],
  [
    'members of one item are decided apart',
    {
      base: component(a),
      edited: component({ ...a, source: property('cost') } as UiComponentItem),
      present: component(named(a, 'x')),
    },
    component(named({ ...a, source: property('cost') } as UiComponentItem, 'x')),
  ],
  [
    'so are the values of a button',
    {
      base: component(button({ count: 'cost' })),
      edited: component(button({ count: 'ends' })),
      present: component(button({ count: 'cost', price: 'cost' })),
    },
    component(button({ count: 'ends', price: 'cost' })),
  ],
  [
    'an item that others have deleted comes back with the edit',
    { base: component(a, b), edited: component(a, named(b, 'x')), present: component(a) },
    component(a, named(b, 'x')),
  ],
  [
    'an item that the edit deletes goes, whatever others have changed',
    { base: component(a, b), edited: component(b), present: component(named(a, 'x'), b) },
    component(b),
  ],
])('%s', (_, { base, edited, present }, expected) => {
  // Only this copy of the package holds `present`; the project passed to the command still has the
  // old one. That is enough because `editUiComponent` reads nothing but `pkg`.
  const pkg = Result.unwrap(
    Result.map(bound.pkg.uiComponents.addNew(present), (uiComponents) => bound.pkg.withFields({ uiComponents })),
  )
  const command = editUiComponent({ base, edited })({ project, pkg, catalog: smallCatalog })
  expect(Result.unwrap(command).result.edited).toEqual(expected)
})

test('each step can be taken back and made again, and what others change stays', () => {
  const history = new ComponentHistory()
  // Three edits come of these four states: b moves above a, b is renamed to x, b is deleted. Each
  // state is the base of the next edit.
  const steps = [component(a, b), withItemMoved(component(a, b), b.id, -1), component(named(b, 'x'), a), component(a)]
  for (const [index, edited] of steps.slice(1).entries()) history.add({ base: steps[index] ?? edited, edited })
  const present = component(named(a, 'y'), c)
  // Each undo works on the outcome of the one before, and the first on `present`, where a has been
  // renamed and c added by others.
  const undone = [1, 2, 3].reduce<UiComponentDefinition[]>(
    (seen) => [...seen, history.step('undo', seen.at(-1) ?? present) ?? present],
    [],
  )
  // Joined to text so that the order counts too. The deleted b returns with its name x, then loses
  // the name, then goes back below a. The name y and item c stay throughout.
  expect(undone.map(({ items }) => [...items.values()].map(({ id, name }) => `${id}${name}`).join())).toEqual([
    'bx,ay,c',
    'b,ay,c',
    'ay,c,b',
  ])
  // Three undos have emptied the list, so the step ends before it looks at the component it is
  // given.
  expect(history.step('undo', component())).toBeUndefined()
  // Undo puts its steps on the redo list in reverse, so redo moves, renames and deletes in the
  // first order and ends at `present`.
  const again = [1, 2, 3].reduce((last) => history.step('redo', last) ?? last, undone.at(-1) ?? present)
  expect(again).toEqual(present)
  expect(withItemMoved(component(a, b), a.id, -1)).toEqual(component(a, b))
})

test('a step that others have undone is passed over', () => {
  const history = new ComponentHistory()
  history.add({ base: component(a), edited: component(a, b) })
  history.add({ base: component(a, b), edited: component(named(a, 'x'), b) })
  // Taking back the rename changes nothing here, as a has no name x any more. That edit is
  // dropped, and the same call goes on to take back the adding of b.
  expect(history.step('undo', component(a, b))).toEqual(component(a))
})

test('lists inside types can be shown, and each target needs but one component', () => {
  const paths = listUiComponentTargets(bound).map(({ propertyPath }) => propertyPath.join())
  expect(paths).toEqual(['', 'prop_rewards', 'prop_rewards,prop_parts'])
  expect(freeUiComponentTargets(bound)).toHaveLength(2)
  const own = bound.pkg.uiComponents.toArray()[0]?.target
  // With its own target passed along, a component that is being edited can still choose the place
  // it already has, so 2 becomes 3.
  expect(freeUiComponentTargets(bound, own)).toHaveLength(3)
  const { hostTypeId } = component().target
  const id = UiComponentDefinitionId.trusted('ui_new')
  const made = createUiComponent({ id, target: { hostTypeId, propertyPath: [] } })({
    project,
    pkg: bound.pkg,
    catalog: smallCatalog,
  })
  expect(made).toMatchObject({ kind: 'success', value: { result: id } })
})

const owner = Result.unwrap(
  uiComponentContextsOf({ bound, catalog: smallCatalog }).ownerOf({ ...component().target, propertyPath: [] }),
)

// `rewards` is offered to none of these kinds, as it is a list. Only the number suits a gauge and
// only the timestamp a countdown.
test.each<[UiComponentItemKind, string]>([
  ['label', 'id title cost ends'],
  ['image', 'id cost ends'],
  ['value', 'id cost ends'],
  ['gauge', 'cost'],
  ['countdown', 'ends'],
])('what "%s" can show', (kind, names) => {
  expect(
    propertiesOfferedTo(kind, owner.properties.ordered)
      .map(({ name }) => name)
      .join(' '),
  ).toBe(names)
})

/**
 * Forces the second case below off its first choice: `CostText` is taken, so `CostText2` is
 * proposed.
 */
const isTaken = (name: string) => name === 'CostText'

test.each<[string, UiComponentItem, object]>([
  [
    'of the property',
    itemOf('a', 'label', { source: property('title') }),
    { name: 'title', componentClassName: 'TitleText' },
  ],
  [
    'that is free',
    itemOf('a', 'label', { source: property('cost') }),
    { name: 'cost', componentClassName: 'CostText2' },
  ],
  ['but none for nothing', itemOf('a', 'gauge'), { name: '', componentClassName: '' }],
  [
    'of the first property that decides',
    itemOf('a', 'interactable', {
      condition: {
        kind: 'and',
        children: [
          { kind: 'rowElement', list: UiValueSource.unset },
          { kind: 'truthy', source: property('cost') },
        ],
      },
    }),
    { componentClassName: 'CostInteractable' },
  ],
  [
    'and never another one',
    itemOf('a', 'label', { source: property('title'), name: 'x', componentClassName: 'My' }),
    { name: 'x', componentClassName: 'My' },
  ],
])('a new item gets the name %s', (_, item, expected) => {
  expect(withProposedNames(item, owner, isTaken)).toMatchObject(expected)
})

const is = (name: string): UiCondition => ({ kind: 'truthy', source: property(name) })

test('a second condition makes the group, and goes with it', () => {
  const both = withAddedCondition(is('cost'))
  expect(both).toMatchObject({ kind: 'and', children: [is('cost'), { kind: 'truthy' }] })
  // Taking out position 1 leaves one child in the outermost group, so that child is returned
  // without the group.
  expect(withoutConditionAt(both, [1])).toEqual(is('cost'))
  const nested: UiCondition = {
    kind: 'and',
    children: [is('cost'), { kind: 'or', children: [is('ends'), { kind: 'not', child: is('title') }] }],
  }
  // The path leads through the "or" and its "not" to `title`. The holder is a "not", so the
  // removal moves up to [1, 1] and takes the "not" as well. The "or" keeps its single child, since
  // only the outermost group is dissolved.
  expect(withoutConditionAt(nested, [1, 1, 0])).toEqual({
    kind: 'and',
    children: [is('cost'), { kind: 'or', children: [is('ends')] }],
  })
})

// Keys start at 0 in the order before. In the first case cost and ends are found by their text and
// keep 0 and 1, and title gets the new key 2. In the second, the cost that has not moved must
// claim key 1 first; searched by text alone it would take 0, and the changed line would lose its
// key.
test.each<[string, readonly string[], readonly string[], string]>([
  ['one above it', ['cost', 'ends'], ['title', 'cost', 'ends'], '2 0 1'],
  ['another one changed', ['cost', 'cost'], ['title', 'cost'], '0 1'],
  ['one deleted', ['cost', 'title', 'ends'], ['cost', 'ends'], '0 2'],
])('a condition is known again with %s', (_, before, after, keys) => {
  const known = keyedAfter({ children: [], keys: [] }, before.map(is))
  expect(keyedAfter(known, after.map(is)).keys.join(' ')).toBe(keys)
})

test('a condition that is asked otherwise keeps what it asks about', () => {
  const compared = withTest({ kind: 'truthy', source: property('cost') }, 'lt')
  expect(compared).toMatchObject({ kind: 'comparison', operator: 'lt', lhs: property('cost') })
  // The operator and the right side are dropped and `lhs` becomes the source again. The check of
  // the kind narrows the type, and would fail the test with `false` for another kind.
  expect(compared.kind === 'comparison' && withTest(compared, 'isNotSet')).toEqual({ kind: 'not', child: is('cost') })
})

test('the values of a text follow it', () => {
  const item = emptyUiComponentItem('templateLabel')
  if (item.kind !== 'templateLabel') throw new Error('expected a text')
  const typed = (from: typeof item, text: string) => withTemplate(from, text, owner.properties.ordered)
  const first = typed(item, 'For {cost} and {other}')
  // A placeholder with the name of a property is bound to it at once; `other` matches none and
  // stays unset.
  expect(first.sources).toEqual([
    { key: 'cost', source: property('cost') },
    { key: 'other', source: UiValueSource.unset },
  ])
  // Both changes start from `first`. No property is called price, so the new placeholder takes
  // over the source of the one it replaces. In the next line `ends` is a property, and that match
  // goes before the inherited cost.
  expect(typed(first, 'For {price} and {other}').sources[0]).toEqual({ key: 'price', source: property('cost') })
  expect(typed(first, 'Until {ends} and {other}').sources[0]).toEqual({ key: 'ends', source: property('ends') })
  expect(typed(first, 'Free').sources).toEqual([])
})

test('an item of another kind keeps what it shows and its names', () => {
  const gauge = withItemKind(itemOf('a', 'label', { name: 'cost', source: property('cost') }), 'gauge')
  // A gauge holds its value in `current` where a label has `source`, so the operand has to be
  // carried across, and back again for the kind `value`.
  expect(gauge).toMatchObject({ kind: 'gauge', id: 'a', name: 'cost', current: property('cost') })
  expect(withItemKind(gauge, 'value')).toMatchObject({ source: property('cost') })
})
