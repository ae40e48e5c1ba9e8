/*
 * Tests the removal of a domain type and of an action transform from an editable package. The type
 * tests follow what goes along with a type: its rows, the changes laid over rows, and the bindings
 * that read it. The transform tests check which remaining use is reported when a removal is
 * refused. Packages are built from short declarations, and rowTypeOf stands in for the lookup that
 * tells under which type rows are stored.
 */
import { expect, test } from 'vitest'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { ActionTransformId, DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildPackages, type ShortPackage } from '#fixtures/project-builder.ts'
import { type EditablePackage, editablePackageFromPackage } from './editable-package.ts'
import { removeActionTransform, removeDomainType } from './package-edits.ts'

const base = { types: { Item: {}, Shop: {} } }

/**
 * Only the second package is returned, since base is there just to be built upon. The declaration
 * is spread last, so an on of its own would replace the dependency on base.
 */
function editable(event: ShortPackage): EditablePackage {
  const [, pkg] = buildPackages({ base, event: { on: ['base'], ...event } })
  if (pkg === undefined) throw new Error('two packages were built')
  return Result.unwrap(editablePackageFromPackage(pkg))
}

/** Every declaration here builds on the item of the base, but for the quest. */
const rowTypeOf = (declaration: PackageTypeKey): PackageTypeKey =>
  declaration.domainTypeId === 'dt_Quest'
    ? declaration
    : { packageId: PackageId.trusted('base'), domainTypeId: DomainTypeId.trusted('dt_Item') }

/**
 * Quest is a type of the package's own with the row first, while EventItem shows the rows of the
 * base item: the new row sword and the hidden axe. The resource has one binding that reads Quest
 * and one that doesn't.
 */
const withRows = {
  types: { Quest: { properties: { name: 'string' } } },
  overlays: { EventItem: { of: 'base.Item' } },
  rows: { Quest: { first: {} }, EventItem: { sword: {} } },
  changes: { 'base.Item': { axe: 'hidden' } },
  masterData: {
    Quests: { model: 'shop/ItemModel', mount: 'Quest', bindings: { name: 'Quest.name', price: 'static 5' } },
  },
} as const satisfies ShortPackage

const rowIds = (pkg: EditablePackage) => pkg.authoredInstances.toArray().map(({ id }) => id)

test('a removed type takes its rows and what resources read of it along', () => {
  const pkg = editable(withRows)
  const edited = Result.unwrap(removeDomainType(pkg, DomainTypeId.trusted('dt_Quest'), rowTypeOf))
  expect(edited.domainTypes.toArray().map(({ id }) => id)).toEqual(['dt_EventItem'])
  expect(rowIds(edited)).toEqual(['sword'])
  // The change to axe is stored under the base item, so removing Quest must leave the very same
  // collection.
  expect(edited.overlayInstances).toBe(pkg.overlayInstances)
  const [resource] = edited.masterDataResources
  expect(resource?.declaredBindings.toArray().map(({ parameterName }) => parameterName)).toEqual(['price'])
})

test('a removed overlay takes the rows of its root along, unless another one shows them', () => {
  const overlay = DomainTypeId.trusted('dt_EventItem')
  const single = Result.unwrap(removeDomainType(editable(withRows), overlay, rowTypeOf))
  // EventItem was the only declaration showing the base item, so sword and axe both go, and only
  // the row of Quest stays.
  expect(rowIds(single)).toEqual(['first'])
  expect(single.overlayInstances.isEmpty).toBe(true)
  // RareItem leads to the same row type as EventItem, so the rows are still shown and both
  // collections stay untouched.
  const pkg = editable({ ...withRows, overlays: { ...withRows.overlays, RareItem: { of: 'base.Item' } } })
  const doubled = Result.unwrap(removeDomainType(pkg, overlay, rowTypeOf))
  expect(doubled.authoredInstances).toBe(pkg.authoredInstances)
  expect(doubled.overlayInstances).toBe(pkg.overlayInstances)
})

test('an absent type cannot be removed', () => {
  expect(removeDomainType(editable({}), DomainTypeId.trusted('dt_Quest'), rowTypeOf)).toEqual(
    Result.failure({ kind: 'notFound', entity: 'DomainType', key: 'dt_Quest' }),
  )
})

const pay = { outputs: [{ transform: 'pay' }] }
/**
 * The transform twice hands on to the package's own pay two times and to the one of base once.
 * Only the first two count, which gives the 2 below.
 */
const delegating = { pay, twice: { outputs: [...pay.outputs, ...pay.outputs, { transform: 'base.pay' }] } }
const program = { transform: 'event.pay' }
/**
 * A call from a domain type, aimed at the package's own at_pay, that counts as one use.
 */
const calling = {
  of: 'base.Item',
  actionPropertyTransforms: [
    {
      targetPropertyId: 'prop_rewards',
      invocation: {
        target: { kind: 'selected', transformPackageId: 'event', transformId: 'at_pay' },
        arguments: [],
      },
      mode: 'append',
    },
  ],
}

// With several kinds of use only the first is reported, in the order resource, delegation, type,
// and the count covers that kind alone. In the last case the program and its group make 2, and the
// delegations go unmentioned. A transform's calls to itself don't hinder its removal.
test.each([
  ['its own outputs', { transforms: { pay } }, undefined],
  ['a type', { transforms: { pay }, overlays: { Item: calling } }, { usage: 'domainType', count: 1 }],
  [
    'a transform and a type',
    { transforms: delegating, overlays: { Item: calling } },
    { usage: 'delegation', count: 2 },
  ],
  [
    'a resource and a transform',
    { transforms: delegating, masterData: { Items: { model: 'shop/ItemModel', program, groups: { a: program } } } },
    { usage: 'resourceBinding', count: 2 },
  ],
])('a transform that is used by %s', (_, event: ShortPackage, refusal) => {
  const removed = removeActionTransform(editable(event), ActionTransformId.trusted('at_pay'))
  expect(removed).toMatchObject(
    refusal === undefined
      ? { kind: 'success' }
      : { error: { kind: 'actionTransformInUse', packageId: 'event', transformId: 'at_pay', ...refusal } },
  )
})
