/*
 * Checks the diagnostics for overlay transforms against a small project of two packages. `base`
 * declares the types, while `event` overlays `Quest` with one replacing transform and declares the
 * transforms that can be called. The table pairs a target property and a call with the issues
 * expected, and a separate test covers an overlay whose source does not exist. The project is
 * built anew for each case, so cases share no state.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { collectOverlayActionTransformIssues } from './overlay-transform-diagnostics.ts'

/**
 * `call('gift', { count: reads('level') })` targets `at_gift` in `event` and passes `prop_level`
 * for `count`. Without `args` the argument list is empty, which `gift` allows because its
 * parameters are optional.
 */
const call = (transformId: string, args: Readonly<Record<string, object>> = {}) => ({
  target: { kind: 'selected', transformPackageId: 'event', transformId: `at_${transformId}` },
  arguments: Object.entries(args).map(([parameterName, source]) => ({ parameterName, source })),
})
const reads = (property: string) => ({ kind: 'domainProperty', propertyId: `prop_${property}` })

/**
 * `of` names the type that the overlay builds on; pointing it at a type that `base` lacks makes
 * the source unreadable.
 */
function issuesOf(targetPropertyId: string, invocation: object, of = 'base.Quest') {
  const project = buildProject({
    base: {
      types: {
        Item: {},
        Shop: {},
        Quest: {
          properties: {
            reward: 'acquireAction',
            rewards: 'acquireAction[]',
            level: 'int32',
            item: 'ref Item',
            shop: 'ref Shop',
          },
        },
      },
    },
    event: {
      on: ['base'],
      overlays: { Quest: { of, actionPropertyTransforms: [{ targetPropertyId, mode: 'replace', invocation }] } },
      transforms: {
        gift: {
          parameters: {
            count: { required: false },
            item: { type: { kind: 'ref', targetTypeId: 'dt_Item' }, required: false },
            next: { type: { kind: 'acquireAction' }, required: false },
          },
        },
        pay: { category: 'consume' },
      },
    },
  })
  const { pkg } = requirePackage(project, PackageId.trusted('event'))
  // Looked up from `event`, so that the overlay is examined and not the type that `base` declares.
  const resolution = project.typeIndex.resolvedTypeInPackage(pkg, DomainTypeId.trusted('dt_Quest'))
  // Narrows the type and makes a broken setup fail here, before any expectation is compared.
  if (resolution === undefined) throw new Error('The package has the type')
  return collectOverlayActionTransformIssues({
    project,
    pkg,
    resolution,
    resolveActionLiteralCategory: (name) => smallCatalog.getActionCategory(name),
  })
}

// The order of the expected issues counts, since arrays are compared position by position. Some
// rows pin down precedence: `level` with the missing transform `gone` yields just
// `targetNotActionType`, because the target is judged before the call. In the row for unfit
// arguments, `shop` refers to `Shop` while the parameter `item` wants `dt_Item`.
test.each<[string, string, object, readonly object[]]>([
  ['a call that fits', 'reward', call('gift', { count: reads('level'), item: reads('item') }), []],
  ['a list of actions', 'rewards', call('gift'), []],
  [
    'no transform chosen yet',
    'reward',
    { target: { kind: 'unselected' }, arguments: [] },
    [{ kind: 'transformUnselected' }],
  ],
  [
    'none chosen yet for an argument',
    'reward',
    call('gift', {
      next: { kind: 'actionTransformRef', invocation: { target: { kind: 'unselected' }, arguments: [] } },
    }),
    [{ kind: 'transformUnselected', argumentPath: ['next'] }],
  ],
  ['a property that is gone', 'bonus', call('gift'), [{ kind: 'orphanedTarget' }]],
  ['no action property, whatever is called', 'level', call('gone'), [{ kind: 'targetNotActionType' }]],
  ['a transform that is gone', 'reward', call('gone'), [{ kind: 'transformNotFound', transformId: 'at_gone' }]],
  [
    'a transform of another category',
    'reward',
    call('pay'),
    [{ kind: 'transformCategoryMismatch', actualCategory: 'consume', expectedCategory: 'acquire' }],
  ],
  [
    'arguments that do not fit',
    'reward',
    call('gift', { count: reads('reward'), item: reads('shop'), next: reads('gone') }),
    [
      { kind: 'argumentTypeMismatch', anchor: { parameterName: 'count' } },
      { kind: 'argumentTypeMismatch', anchor: { parameterName: 'item' } },
      { kind: 'argumentPropertyNotFound', propertyId: 'prop_gone' },
    ],
  ],
  [
    'a transform in an argument that is gone',
    'reward',
    call('gift', { next: { kind: 'actionTransformRef', invocation: call('gone') } }),
    [{ kind: 'argumentInvalid', error: { kind: 'argumentTransformNotFound', transformId: 'at_gone' } }],
  ],
])('%s', (_, property, invocation, expected) => {
  const issues = issuesOf(`prop_${property}`, invocation)
  expect(issues).toHaveLength(expected.length)
  // Issues may carry more fields than a row lists, such as `targetPropertyId`, so a row names just
  // what it is about.
  expect(issues).toMatchObject(expected)
})

test('nothing is known behind a source that is gone', () => {
  // `toEqual` compares the whole issue, so a `targetPropertyName` would fail the test: with the
  // source gone, no property list supplies a name for `prop_reward`.
  expect(issuesOf('prop_reward', call('gift'), 'base.Gone')).toEqual([
    { kind: 'sourceUnreadable', targetPropertyId: 'prop_reward' },
  ])
})
