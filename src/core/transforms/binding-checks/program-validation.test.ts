/*
 * Checks what validation reports for calls of transforms and for programs that name an action
 * directly. Both run against a small catalog; the calls also use a project in which 'game' builds
 * on 'base', with the resource md_Quests as the source that arguments read from. Helpers produce
 * stored forms and restore them through the model, so the checks receive the same kind of value as
 * a loaded project would give. Each table row pairs an input with the errors expected from it.
 */
import { expect, test } from 'vitest'
import { ActionProgram, type ConcreteProgram } from '#core/model/bindings/action-program.ts'
import { TransformInvocation } from '#core/model/bindings/transform-invocation.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { createTransformValidationContext } from '#core/transforms/transform-checks/validation-context.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { collectTransformInvocationValidationIssues } from './invocation-validation.ts'
import { validateConcreteProgram } from './program-validation.ts'

/**
 * Each transform serves a case: 'sell' takes its userId from the key of a resource in its own
 * package, 'gift' has a required count and an optional nested action, 'pay' has the other
 * category, and 'broken' is called only from inside an argument.
 */
const project = buildProject({
  base: {
    masterData: { Far: { model: 'shop/ItemModel' } },
    transforms: {
      sell: {
        outputs: [
          {
            kind: 'direct',
            actionName: 'KvxShop:AcquirePurchaseByUserId',
            resourceRef: { kind: 'local', resourceKind: 'masterData', resourceId: 'md_Far' },
            parameterMappings: [
              { kind: 'resourceKey', parameterName: 'userId' },
              { kind: 'static', parameterName: 'itemName', value: 'sword' },
              { kind: 'static', parameterName: 'namespaceName', value: 'main' },
              { kind: 'static', parameterName: 'count', value: 1 },
            ],
            conditions: [],
          },
        ],
      },
    },
  },
  game: {
    on: ['base'],
    types: { Quest: { properties: { level: 'int32', title: 'string' } } },
    masterData: { Quests: { model: 'shop/ItemModel', mount: 'Quest' } },
    transforms: {
      gift: { parameters: { count: 'int32', next: { type: { kind: 'acquireAction' }, required: false } } },
      pay: { category: 'consume' },
      broken: {
        parameters: { count: 'int32' },
        outputs: [{ action: 'KvxShop:AcquirePurchaseByUserId', request: { price: 'static 1' } }],
      },
    },
  },
})
const { pkg } = requirePackage(project, PackageId.trusted('game'))
const sourceResource = pkg.masterDataResources.get(MasterDataResourceId.trusted('md_Quests'))
// The lookup may give undefined by its type; throwing here narrows it and makes a broken fixture
// fail before any case runs.
if (sourceResource === undefined) throw new Error('The package has the resource')
const context = {
  ...createTransformValidationContext({ catalog: smallCatalog, rootPkg: pkg, project }),
  sourceResource,
}

const fixed = (value: unknown) => ({ kind: 'static', value })
/**
 * Ids follow the fixture's prefixes, so 'level' becomes prop_level on the type dt_Quest. Without
 * scopes the property is read directly; a scope such as farResource leads through another resource
 * first.
 */
const reads = (property: string, ...scopes: readonly object[]) => ({
  kind: 'domainProperty',
  source: {
    scopes,
    terminal: {
      kind: 'direct',
      mountPath: { kind: 'local', typeId: 'dt_Quest' },
      propertyId: `prop_${property}`,
    },
  },
})
/**
 * An empty name stands for a call whose transform is not chosen yet; 'gift' becomes at_gift in the
 * package 'game'. The plain form is returned so that it can also be nested inside an argument.
 */
const stored = (name: string, args: Readonly<Record<string, object>> = {}) => ({
  target:
    name === '' ? { kind: 'unselected' } : { kind: 'selected', transformPackageId: 'game', transformId: `at_${name}` },
  arguments: Object.entries(args).map(([parameterName, source]) => ({ parameterName, source })),
})
const call = (...input: Parameters<typeof stored>) => Result.unwrap(TransformInvocation.restore(stored(...input)))
/**
 * Written out because the helper above can only point to transforms of 'game'.
 */
const callOfBase = Result.unwrap(
  TransformInvocation.restore({
    target: { kind: 'selected', transformPackageId: 'base', transformId: 'at_sell' },
    arguments: [],
  }),
)
const farResource = {
  kind: 'dependencyResource',
  sourcePackageId: 'base',
  resourceKind: 'masterData',
  resourceId: 'md_Far',
}

// The expected objects are fragments of the errors, in order, and an empty list means that no
// error may appear. For example, 'title' is a string and count an int32, so that call yields one
// argumentTypeMismatch, marked as tolerated on save. Leaving out 'next' is no error because it is
// not required, whereas leaving out count is.
test.each<[string, TransformInvocation, readonly object[]]>([
  ['a call that fits', call('gift', { count: reads('level') }), []],
  [
    'a transform of another package, whose resource there does not have the key',
    callOfBase,
    [{ transformError: { kind: 'resourceKeyNotInModel', resourceRef: { readFromPackageId: 'base' } } }],
  ],
  ['no transform chosen yet', call(''), []],
  [
    'a property of another type',
    call('gift', { count: reads('title') }),
    [{ toleratedOnSave: true, transformError: { kind: 'argumentTypeMismatch', where: { parameter: 'count' } } }],
  ],
  [
    'a property that is gone',
    call('gift', { count: reads('gone') }),
    [{ transformError: { kind: 'argumentSourceUnresolvable', issue: { kind: 'propertyMissing' } } }],
  ],
  ['a missing argument', call('gift'), [{ transformError: { kind: 'requiredArgumentMissing' } }]],
  ['a transform of another category', call('pay'), [{ transformError: { kind: 'transformCategoryMismatch' } }]],
  [
    "a property behind another package's resource, in a call inside an argument",
    call('gift', {
      count: fixed(1),
      next: { kind: 'actionTransformRef', invocation: stored('broken', { count: reads('level', farResource) }) },
    }),
    [
      {
        transformError: {
          kind: 'argumentSourceThroughDependencyResource',
          where: { parameter: 'next', nestedPath: ['count'] },
        },
      },
    ],
  ],
])('%s', (_, invocation, expected) => {
  // The expected category 'acquire' is what makes the call of 'pay' fail.
  const { errors, callErrors } = collectTransformInvocationValidationIssues({
    invocation,
    context,
    expectedCategory: 'acquire',
  })
  expect(errors).toHaveLength(expected.length)
  expect(errors).toMatchObject(expected)
  // In these cases the errors attributed to the call are as many as the errors overall.
  expect(callErrors).toHaveLength(expected.length)
})

// No category is passed here. The lost transform must appear as a warning at '$program' while the
// error list stays empty.
test('a transform that is gone is told, and refuses nothing', () => {
  expect(collectTransformInvocationValidationIssues({ invocation: call('gone'), context })).toMatchObject({
    errors: [],
    warnings: [{ code: 'transformNotFound', parameterName: '$program', transformId: 'at_gone' }],
  })
})

/**
 * Every binding becomes a static one, so the value given is the value checked against the catalog.
 */
function concrete(actionName: string, bindings: Readonly<Record<string, unknown>> = {}): ConcreteProgram {
  const program = Result.unwrap(
    ActionProgram.restore({
      kind: 'concrete',
      actionName,
      requestBindings: Object.entries(bindings).map(([parameterName, value]) => ({
        kind: 'static',
        parameterName,
        value,
      })),
    }),
  )
  // Restoring may yield other kinds of program by type; this narrows the result to the one that
  // the validation accepts.
  if (program.kind !== 'concrete') throw new Error('The program names its action')
  return program
}

const ACQUIRE = 'KvxShop:AcquirePurchaseByUserId'
const CONSUME = 'KvxShop:ConsumePurchaseByUserId'

// Codes are compared as a whole list, so an additional error fails the case too. The blank action
// expects none, and the text 'many' for count expects exactly valueTypeMismatch.
test.each<[string, ConcreteProgram, readonly string[]]>([
  ['without an action', concrete(''), []],
  ['of an action that the catalog lacks', concrete('KvxShop:Gone'), ['unknownAction']],
  ['of another category', concrete(CONSUME), ['actionCategoryMismatch']],
  ['with a value that does not fit', concrete(ACQUIRE, { count: 'many' }), ['valueTypeMismatch']],
])('a program %s', (_, program, codes) => {
  const { errors } = validateConcreteProgram({ program, category: 'acquire', catalog: smallCatalog })
  expect(errors.map(({ code }) => code)).toEqual(codes)
})
