/*
 * Checks what the walk through a transform's arguments reports, where, and in which order. A
 * project with two packages is built once and shared: `game` sees the transforms of `base`, and
 * the lookup resolves from `game`. The builders write calls in stored form, which are restored
 * before the walk, and `textOf` shortens each event to one line. Further tests cover properties
 * handed over by domain types and the list of calls inside a call.
 */
import { expect, test } from 'vitest'
import { TransformInvocation } from '#core/model/bindings/transform-invocation.ts'
import { createVisibleTransformLookup, type VisibleTransform } from '#core/model/project/visible-transforms.ts'
import { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import {
  type ArgumentValidationEvent,
  bindingArgumentNode,
  collectTransformArgumentValidationEvents,
  domainTypeArgumentNode,
  visitNestedInvocations,
} from './argument-walk.ts'

const acquire = { type: { kind: 'acquireAction' } }
/**
 * `gift` can take another action in `next`, which allows deeper calls and a circle back to
 * `grant`. `pay` has the category that `reward` does not accept.
 */
const project = buildProject({
  base: {
    transforms: {
      pay: { category: 'consume', parameters: { price: 'int32' } },
      gift: { parameters: { count: 'int32', next: { ...acquire, required: false } } },
    },
  },
  game: { on: ['base'], transforms: { grant: { parameters: { reward: acquire, level: { required: false } } } } },
})

const game = project.getPackage(PackageId.trusted('game'))
if (game === undefined) throw new Error('The project has the package')
const transformLookup = createVisibleTransformLookup(project, game)

/**
 * Resolves through the same lookup as the walk, so the tests start from the very kind of target
 * that the walk compares.
 */
function transformOf(packageId: string, name: string): VisibleTransform {
  const found = transformLookup.resolveCrossPackageRef(
    PackageId.trusted(packageId),
    ActionTransformId.trusted(`at_${name}`),
  )
  if (found.kind === 'failure') throw new Error(`There is no transform ${name}`)
  return found.target
}

type Arguments = Readonly<Record<string, object>> | readonly (readonly [string, object])[]

const fixed = (value: unknown) => ({ kind: 'static', value })

/**
 * `base.gift` becomes the package `base` and the id `at_gift`; an empty text becomes a call
 * without a chosen transform. Arguments may be given as pairs, because an object cannot hold the
 * same name twice.
 */
const call = (target: string, args: Arguments = {}) => {
  const [transformPackageId, name] = target.split('.')
  const pairs = Array.isArray(args) ? args : Object.entries(args)
  return {
    target:
      target === '' ? { kind: 'unselected' } : { kind: 'selected', transformPackageId, transformId: `at_${name}` },
    arguments: pairs.map(([parameterName, source]) => ({ parameterName, source })),
  }
}

const ref = (...input: Parameters<typeof call>) => ({ kind: 'actionTransformRef', invocation: call(...input) })

/**
 * The method is bound because the walk calls it as a plain function, without the catalog in front
 * of it.
 */
const walk = {
  transformLookup,
  resolveActionLiteralCategory: smallCatalog.getActionCategory.bind(smallCatalog),
  inspectsUndeclaredParameters: false,
}

/** The event, the names that lead to it, and the positions; "*" stands for the arguments together. */
function textOf(event: ArgumentValidationEvent): string {
  // A bad `price` in the call at position 1 reads `literalIssue reward.price 1.0`: names from the
  // outermost argument inwards, then the positions in the lists of arguments.
  const { anchor, argumentIndexPath, isArgumentSet } = event
  const names = [anchor.parameterName, ...(anchor.nestedArgumentPath ?? [])].join('.')
  const kind = event.kind === 'argumentSetIssue' ? event.issue : event.kind
  return `${kind} ${names} ${[...argumentIndexPath, ...(isArgumentSet ? ['*'] : [])].join('.')}`
}

/**
 * `unwrap` makes a call that cannot be restored fail here, so an empty list means that the walk
 * found nothing.
 */
const eventsOf = (args: Arguments) =>
  collectTransformArgumentValidationEvents(
    transformOf('game', 'grant'),
    Result.unwrap(TransformInvocation.restore(call('game.grant', args))).arguments.map(bindingArgumentNode),
    walk,
  ).map(textOf)

// Issues of the arguments together come before those of single ones: with `level` given twice, the
// duplicate is told first and then the text at index 2, while the number at index 1 is fine. A
// wrong category does not stop the walk, so `price` is still judged. A circle does stop it, so the
// `x` for `level` inside the second `grant` gives no event.
test.each<[string, Arguments, readonly string[]]>([
  ['all is well', { reward: ref('base.gift', { count: fixed(1) }), level: fixed(5) }, []],
  ['a missing argument', { level: fixed(5) }, ['requiredArgumentMissing reward *']],
  ['an argument for nothing', { reward: ref(''), size: ref('base.lost') }, ['argumentWithoutParameter size *']],
  [
    'two arguments for one parameter',
    [
      ['reward', ref('')],
      ['level', fixed(1)],
      ['level', fixed('one')],
    ],
    ['duplicateArgument level *', 'literalIssue level 2'],
  ],
  [
    'an action that takes something away',
    { reward: fixed('KvxShop:ConsumePurchaseByUserId') },
    ['literalIssue reward 0'],
  ],
  ['a transform that is gone', { reward: ref('base.lost') }, ['referenceMissing reward 0']],
  [
    'a transform of another category, and what it is called with',
    { level: fixed(5), reward: ref('base.pay', { price: fixed('much') }) },
    ['referenceCategoryMismatch reward 1', 'literalIssue reward.price 1.0'],
  ],
  [
    'a transform for a number',
    { reward: ref(''), level: ref('base.gift') },
    ['referenceCategoryMismatch level 1', 'requiredArgumentMissing level.count 1.*'],
  ],
  [
    'a transform that is called by itself, whose arguments are not looked at again',
    { reward: ref('base.gift', { count: fixed(1), next: ref('game.grant', { level: fixed('x') }) }) },
    ['referenceCircular reward.next 0.1'],
  ],
])('the arguments of a call: %s', (_, args, expected) => {
  expect(eventsOf(args)).toEqual(expected)
})

test('properties that a domain type hands over are judged by the package of the transform that takes them', () => {
  const property = { kind: 'domainProperty', propertyId: 'prop_count' }
  // The same property is handed over three times. `count` is required inside the required
  // `reward`, so it is needed throughout, and its consumer is `base`. `level` is optional, and
  // `size` is no parameter of `grant`, so it has no type.
  const stored = call('game.grant', { reward: ref('base.gift', { count: property }), level: property, size: property })
  const invocation = Result.unwrap(TransformInvocation.restoreOfDomainType(stored))
  const events = collectTransformArgumentValidationEvents(
    transformOf('game', 'grant'),
    invocation.arguments.map(domainTypeArgumentNode),
    { ...walk, inspectsUndeclaredParameters: true },
  )
  const properties = events.filter((event) => event.kind === 'propertyArgument')
  expect(
    properties.map(({ parameterName, consumerPackageId, requiredThroughout, parameterType }) => [
      parameterName,
      consumerPackageId,
      requiredThroughout,
      parameterType?.kind,
    ]),
  ).toEqual([
    ['count', 'base', true, 'primitive'],
    ['level', 'game', false, 'primitive'],
    ['size', 'game', false, undefined],
  ])
})

test('the calls inside a call come in the order of their arguments, each before those inside it', () => {
  const gift = ref('base.gift', { count: fixed(1), next: ref('base.pay') })
  const stored = call('game.grant', { level: ref('base.lost'), reward: gift, size: gift })
  const { arguments: args } = Result.unwrap(TransformInvocation.restore(stored))
  const nested = visitNestedInvocations(transformOf('game', 'grant'), args, transformLookup)
  expect(
    nested.map(({ target, anchorName, nestedPrefix, argumentIndexPath }) => [
      target.transform.name,
      [anchorName, ...nestedPrefix].join('.'),
      argumentIndexPath,
    ]),
  ).toEqual([
    ['gift', 'reward', [1]],
    ['pay', 'reward.next', [1, 1]],
  ])
})
