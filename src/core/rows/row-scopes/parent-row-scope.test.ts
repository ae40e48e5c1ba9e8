/*
 * Puts the same small hierarchies to `ancestorRowRule` and `planParentRowScope` and compares both
 * answers, each shortened to one string. `questionOf` builds a project from two or three short
 * resources, and the helpers after it ask and describe. Two further tests cover the namespace of a
 * service and the key of a plan.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import type { ShortMasterData } from '#fixtures/short-form/resources.ts'
import { smallCatalog as catalog } from '#fixtures/small-catalog.ts'
import { ancestorRowRule } from './ancestor-row-rule.ts'
import { type ParentRowScope, planParentRowScope, rowScopeKey } from './parent-row-scope.ts'

/**
 * `Shop` and `Item` refer to each other, so a pair of them has a reference in both directions.
 * `Pair` has two that compete, `Gone` is not defined on purpose, and `Plain` refers to nothing.
 */
const TYPES: ShortPackage['types'] = {
  Shop: { properties: { best: 'ref Item', parts: { elements: { inner: { elements: { count: 'int32' } } } } } },
  Item: { properties: { shop: 'ref Shop', extras: { elements: { shop: 'ref Shop' } } } },
  Pair: { properties: { left: 'ref Shop', right: 'ref Shop' } },
  Broken: { properties: { lost: 'ref Gone' } },
  Plain: { properties: { name: 'string' } },
}

/**
 * Without a mount the key is left out altogether, which makes the resource take over the mount
 * from above.
 */
const resource = (mount: string | undefined, more: Partial<ShortMasterData> = {}): ShortMasterData => ({
  model: 'shop/ItemModel',
  ...(mount === undefined ? {} : { mount }),
  ...more,
})

const matched = (ancestor: string, direction: string, property: string) => ({
  rowSelection: {
    kind: 'matched',
    ancestorResourceId: `md_${ancestor}`,
    direction,
    propertyId: `prop_${property}`,
  },
})

const fanout = { rowSelection: { kind: 'fkFanout', childDomainTypeId: 'dt_Item', fkPropertyId: 'prop_shop' } }

/** The resources are named Top, Middle and Child; each but the first stands below the one before it. */
function questionOf(resources: readonly ShortMasterData[]) {
  // The lists have two or three entries. With two there is no `Middle`, so a selection may name it
  // just where three are given.
  const names = resources.length === 2 ? ['Top', 'Child'] : ['Top', 'Middle', 'Child']
  const masterData = Object.fromEntries(
    resources.map((short, index) => [names[index], index === 0 ? short : { ...short, parent: names[index - 1] }]),
  )
  const bound = requirePackage(buildProject({ game: { types: TYPES, masterData } }), PackageId.trusted('game'))
  // The question is about `Child` and `Top` even if `Middle` stands between them; that is how the
  // cases with a nearer ancestor arise.
  return {
    bound,
    catalog,
    childId: MasterDataResourceId.trusted('md_Child'),
    ancestorId: MasterDataResourceId.trusted('md_Top'),
  }
}

function planOf(resources: readonly ShortMasterData[]): ParentRowScope {
  const { bound, childId, ancestorId } = questionOf(resources)
  const child = bound.pkg.masterDataResources.get(childId)
  const ancestor = bound.pkg.masterDataResources.get(ancestorId)
  // The rule takes ids and reports a missing resource itself, but the plan takes the resources, so
  // they must be found first.
  if (child === undefined || ancestor === undefined) throw new Error('The project lacks a resource')
  return planParentRowScope({ resource: child, ancestor, bound, catalog })
}

/**
 * The description leaves out some details: a reference shows its property but not whether it was
 * inferred, and an element host does not show its `otherwise`.
 */
function describeRule(resources: readonly ShortMasterData[]): string {
  const rule = ancestorRowRule(questionOf(resources))
  switch (rule.kind) {
    case 'refused':
      return rule.issue.kind
    case 'unconstrained':
      return rule.reason
    case 'reference':
      return rule.selection.property.name
    default:
      return rule.kind
  }
}

const describePlan = (plan: ParentRowScope): string => {
  if (plan.kind === 'failure') return plan.error.kind
  // An explicit plan carries a reason, which is added so that `allRows` and `otherAncestor` can be
  // told apart.
  return plan.value.kind === 'explicit' ? `explicit ${plan.value.reason}` : plan.value.kind
}

// Each case gives the resources from top to bottom, then the expected rule and the expected plan.
// The two may differ. With three `Shop` resources the rule says `decidedElsewhere`, because
// `Middle` decides, while the plan still finds `sameRow`; once `Middle` shows all rows by choice,
// the plan becomes `unrelated`. A fan-out likewise leaves the rule at `sameSource` or `shop` but
// makes the plan `unrelated`, unless the author chose the reference.
test.each<[string, readonly ShortMasterData[], rule: string, plan: string]>([
  ['the same type', [resource('Shop'), resource('Shop')], 'sameSource', 'sameRow'],
  ['a mount taken over', [resource('Shop'), resource(undefined)], 'sameSource', 'sameRow'],
  ['a list in the rows above', [resource('Shop'), resource('Shop/parts')], 'elementHost', 'elementHost'],
  ['a list in a list above', [resource('Shop/parts'), resource('Shop/parts/inner')], 'elementHost', 'elementHost'],
  ['the rows that hold the list above', [resource('Shop/parts'), resource('Shop')], 'elementHost', 'unrelated'],
  ['a list in other rows', [resource('Plain'), resource('Shop/parts')], 'walkUndecided', 'unrelated'],
  ['a reference to the rows above', [resource('Shop'), resource('Item')], 'shop', 'childReference'],
  ['a reference in a list', [resource('Shop'), resource('Item/extras')], 'shop', 'childReference'],
  ['two references', [resource('Shop'), resource('Pair')], 'walkUndecided', 'unrelated'],
  ['a reference to nothing', [resource('Plain'), resource('Broken')], 'targetUnresolvable', 'targetUnresolvable'],
  ['a reference from above', [resource('Pair'), resource('Shop')], 'walkUndecided', 'unrelated'],
  [
    'a reference from above that the author chose',
    [resource('Pair'), resource('Shop', matched('Top', 'ancestorRefToChild', 'left'))],
    'left',
    'parentReference',
  ],
  ['the same type twice', [resource('Shop'), resource('Shop'), resource('Shop')], 'decidedElsewhere', 'sameRow'],
  [
    'the same type behind other rows of it',
    [resource('Shop'), resource('Shop', { rowSelection: { kind: 'allRows' } }), resource('Shop')],
    'decidedElsewhere',
    'unrelated',
  ],
  ['a nearer ancestor', [resource('Shop'), resource('Item'), resource('Item')], 'decidedElsewhere', 'unrelated'],
  [
    'an ancestor that takes its mount over',
    [resource(undefined), resource('Item')],
    'noAncestorMount',
    'ancestorMountUnavailable',
  ],
  ['no rows', [resource('Gone'), resource(undefined)], 'childMountUnavailable', 'childMountUnavailable'],
  [
    'an unknown mount above',
    [resource('Gone'), resource('Item')],
    'ancestorMountUnavailable',
    'ancestorMountUnavailable',
  ],
  [
    'all rows by choice',
    [resource('Shop'), resource('Item', { rowSelection: { kind: 'allRows' } })],
    'authoredAllRows',
    'explicit allRows',
  ],
  [
    'another ancestor by choice',
    [resource('Shop'), resource('Shop'), resource('Item', matched('Middle', 'childRefToAncestor', 'shop'))],
    'authoredOtherAncestor',
    'explicit otherAncestor',
  ],
  [
    'a choice without its property',
    [resource('Shop'), resource('Item', matched('Top', 'childRefToAncestor', 'gone'))],
    'propertyMissing',
    'propertyMissing',
  ],
  ['a row for each reference', [resource('Shop'), resource('Shop', fanout)], 'sameSource', 'unrelated'],
  ['below a row for each reference', [resource('Shop', fanout), resource('Item')], 'shop', 'unrelated'],
  [
    'a choice below a row for each reference',
    [resource('Shop', fanout), resource('Item', matched('Top', 'childRefToAncestor', 'shop'))],
    'shop',
    'childReference',
  ],
])('%s', (_, resources, rule, plan) => {
  // Both answers are compared at once, so a failing case shows the two side by side.
  expect([describeRule(resources), describePlan(planOf(resources))]).toEqual([rule, plan])
})

test('the one namespace of a service does not decide for the ancestors above and below it', () => {
  const namespace = resource('Shop', { model: 'shop/Namespace' })
  // The namespace in the middle shows `Shop` as well and is nearer, yet the answer for `Top` is
  // its reference and not `decidedElsewhere`.
  expect(describeRule([resource('Shop'), namespace, resource('Item')])).toBe('shop')
  // Asked about directly, the namespace still counts as an ancestor. This is the case for which
  // `ancestorRowRule` hands the id of the ancestor to `scopingAncestorsOf`.
  expect(describeRule([namespace, resource('Item')])).toBe('shop')
})

test('a plan is known by its relation, and by the two row sources', () => {
  const plans = [
    planOf([resource('Shop'), resource('Shop/parts')]),
    planOf([resource('Shop'), resource('Item')]),
    planOf([resource('Shop'), resource('Item', { rowSelection: { kind: 'allRows' } })]),
  ].map((plan) => {
    // A failure has no key, so it ends the test with the kind of its issue.
    if (plan.kind === 'failure') throw new Error(plan.error.kind)
    return plan.value
  })
  // The first two entries of each key are cut off and not checked here. The rest are the ancestor,
  // the two row sources, the kind of the relation and its detail: a property for a reference, the
  // reason for an explicit plan, `null` for an element host. The last two plans have the same
  // ancestor and sources, so just the kind and the detail keep their keys apart.
  expect(plans.map((plan) => rowScopeKey(plan).slice(2))).toEqual([
    ['md_Top', 'ordinary/game/dt_Shop', 'inlineElement/game/dt_Shop/game/dt_Shop/prop_parts', 'elementHost', null],
    ['md_Top', 'ordinary/game/dt_Shop', 'ordinary/game/dt_Item', 'childReference', 'prop_shop'],
    ['md_Top', 'ordinary/game/dt_Shop', 'ordinary/game/dt_Item', 'explicit', 'allRows'],
  ])
})
