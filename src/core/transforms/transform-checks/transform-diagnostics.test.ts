/*
 * Checks which findings and gaps come out when one transform is compiled, and whether it then
 * counts as complete, incomplete or invalid. Each test goes through compile, which puts the
 * transform under the name "start" into the package "game", judges the whole package and reduces
 * the result to state, errors and gaps. The tables cover errors that diagnostics report, then gaps
 * that only make a transform incomplete; the tests after them cover the places where both meet.
 */
import { expect, test } from 'vitest'
import { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import type { ShortTransform } from '#fixtures/short-form/resources.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { compilePackageActionTransforms, isCompilationSourceErrorBlocking } from './transform-compilation.ts'

/**
 * An action of the category acquire; the row about a consume transform relies on that.
 */
const BUY = 'KvxShop:AcquirePurchaseByUserId'
/** All that the action requires. */
const request = { namespaceName: 'static main', userId: 'static {userId}', itemName: 'static sword', count: 'static 1' }

/** What is found for the transform "start" of the package "game". */
function compile(
  start: ShortTransform,
  game: ShortPackage = {},
  others: Readonly<Record<string, ShortPackage>> = {},
  catalog = smallCatalog,
) {
  // The package game comes last, so an entry of the same name in others cannot displace it. Within
  // its transforms, however, a "start" given in game would win over the argument.
  const project = buildProject({ ...others, game: { ...game, transforms: { start, ...game.transforms } } })
  const pkg = project.getPackage(PackageId.trusted('game'))
  if (pkg === undefined) throw new Error('The project has the package')
  const { diagnosticsById, generationBlockers } = compilePackageActionTransforms({ pkg, project, catalog })
  const id = ActionTransformId.trusted('at_start')
  const blocker = generationBlockers.get(id)
  // Without a blocker gaps is undefined, while a blocker made of issues alone gives an empty list.
  // The tests use this difference to tell whether there was a blocker at all.
  return {
    state: blocker === undefined ? 'complete' : isCompilationSourceErrorBlocking(blocker) ? 'invalid' : 'incomplete',
    errors: diagnosticsById.get(id)?.map(({ error }) => error),
    gaps: blocker?.gaps,
  }
}

/**
 * The changes are spread last: they can override a required field such as count or add one that
 * the action lacks, such as price.
 */
const output = (changes: Readonly<Record<string, string | object>>) => ({
  action: BUY,
  request: { ...request, ...changes },
})
/**
 * The long form of an output, for mappings such as resource keys. Since more is spread last, it
 * can even take the action name away by setting it to undefined.
 */
const direct = (parameterMappings: readonly object[], more: object = {}) => ({
  kind: 'direct',
  actionName: BUY,
  parameterMappings,
  conditions: [],
  ...more,
})

test('a transform that fits the catalog has no findings', () => {
  // The parameter is an int32 while count expects an int64, so a smaller integer type has to be
  // accepted without a finding.
  const start = { parameters: { amount: 'int32' }, outputs: [output({ count: 'amount' })] }
  expect(compile(start)).toEqual({ state: 'complete', errors: [], gaps: undefined })
})

// Each row gives a title, the transform, the expected state and the single error.
test.each<[string, ShortTransform, string, object]>([
  [
    'a field that the action lacks',
    { outputs: [output({ price: 'static 5' })] },
    'invalid',
    { kind: 'unknownActionParameter', stepName: 'price' },
  ],
  [
    'an element of what is no list',
    { outputs: [output({ 'price[0]': 'static 5' })] },
    'invalid',
    { kind: 'unknownActionParameter' },
  ],
  [
    'a fixed value of another type',
    { outputs: [output({ count: 'static many' })] },
    'invalid',
    { kind: 'staticValueMismatch', issue: { reason: 'primitive' } },
  ],
  [
    'a parameter of another type',
    { parameters: { name: 'string' }, outputs: [output({ count: 'name' })] },
    'invalid',
    { kind: 'parameterTypeMismatch', severity: 'error', expectedType: 'int64' },
  ],
  [
    'a list for a single value',
    {
      parameters: { names: { type: { kind: 'list', elementType: { kind: 'primitive', primitiveType: 'string' } } } },
      outputs: [output({ itemName: 'names' })],
    },
    'invalid',
    { kind: 'parameterTypeMismatch', severity: 'error' },
  ],
  [
    'an action of another category, also by way of another transform',
    { category: 'consume', outputs: [{ transform: 'gift' }] },
    'invalid',
    { kind: 'actionCategoryMismatch', where: { kind: 'output', outputIndex: 0 }, actualCategory: 'acquire' },
  ],
  [
    'a call without what it requires',
    { outputs: [{ transform: 'pay' }] },
    'incomplete',
    { kind: 'requiredTargetParameterUnbound', parameterName: 'price', delegatingTransformId: 'at_start' },
  ],
  [
    'an argument of another type',
    { parameters: { name: 'string' }, outputs: [{ transform: 'pay', arguments: { price: 'name' } }] },
    'invalid',
    { kind: 'delegationBindingTypeMismatch', where: { targetParameter: 'price' } },
  ],
  [
    'a resource that is gone',
    {
      outputs: [
        direct([{ kind: 'resourceKey', parameterName: 'itemName' }], {
          resourceRef: { kind: 'local', resourceKind: 'masterData', resourceId: 'md_Gone' },
        }),
      ],
    },
    'invalid',
    { kind: 'importedResourceNotResolvable', resourceRef: { readFromPackageId: 'game' } },
  ],
  [
    'a key that the resource does not have',
    {
      outputs: [
        direct([{ kind: 'resourceKey', parameterName: 'userId' }], {
          resourceRef: { kind: 'local', resourceKind: 'masterData', resourceId: 'md_Items' },
        }),
      ],
    },
    'invalid',
    { kind: 'resourceKeyNotInModel', model: 'shop::ItemModel' },
  ],
])('%s is found', (_, start, state, error) => {
  // All rows share these surroundings. The resource Items exists, so the last row fails on the key
  // alone, whereas md_Gone names nothing. The transform gift sends a complete acquire action, and
  // pay cannot be called without price.
  const found = compile(start, {
    masterData: { Items: { model: 'shop/ItemModel' } },
    transforms: {
      gift: { outputs: [output({})] },
      pay: { parameters: { price: 'int32' }, outputs: [output({ count: 'price' })] },
    },
  })
  // The list of errors must have exactly one element, so a second finding for the same mistake
  // would fail the row. Gaps are not compared: the rows with a resource key leave other fields of
  // the request unset.
  expect(found).toMatchObject({ state, errors: [error] })
})

// A required field that is left out altogether is a gap, unlike one that is set to null, which is
// an error in the test further down.
test.each<[string, ShortTransform, object]>([
  ['no output', { outputs: [] }, { kind: 'outputMissing' }],
  ['no action', { outputs: [direct([], { actionName: undefined })] }, { kind: 'actionMissing' }],
  [
    'no transform to call',
    { outputs: [{ kind: 'delegation', invocation: { target: { kind: 'unselected' }, arguments: [] } }] },
    { kind: 'transformMissing' },
  ],
  [
    'a field without its parameter',
    { outputs: [output({ count: { kind: 'parameter' } })] },
    { kind: 'sourceParameterMissing', requestParameter: 'count' },
  ],
  [
    'a placeholder without its text',
    { outputs: [output({ count: { kind: 'placeholder', value: '' } })] },
    { kind: 'sourceParameterMissing', requestParameter: 'count' },
  ],
  [
    'a request that lacks a required field',
    {
      outputs: [
        { action: BUY, request: { userId: 'static {userId}', namespaceName: 'static main', itemName: 'static a' } },
      ],
    },
    { kind: 'requiredFieldMissing', requestParameter: 'count' },
  ],
])('rows are not told of %s, so that the transform counts as incomplete', (_, start, gap) => {
  // Index 0 is expected in each row, even for the transform without outputs, where no output has
  // that index. The empty list of errors makes sure that the diagnostics stay silent and only the
  // gap makes the transform incomplete.
  expect(compile(start)).toMatchObject({ state: 'incomplete', errors: [], gaps: [{ outputIndex: 0, ...gap }] })
})

test('a required field that was emptied is told once', () => {
  // A static null means that the field is present but holds no value, so both the check of fixed
  // values and the check of required fields could speak up.
  const { errors, gaps } = compile({ outputs: [output({ count: 'static null' })] })
  expect(errors).toMatchObject([{ kind: 'staticValueMismatch', where: { requestParameter: 'count' } }])
  // An empty list and not undefined: the transform is still blocked, but by the error alone.
  expect(gaps).toEqual([])
})

test('a player who is always the same is told, and keeps nothing from being sent', () => {
  // The text "me" names one user for good, whereas the usual request has the placeholder {userId}
  // there.
  const errors = [{ kind: 'fixedUser', user: 'me', where: { requestParameter: 'userId' } }]
  expect(compile({ outputs: [output({ userId: 'static me' })] })).toMatchObject({ state: 'complete', errors })
})

test('neither are they told of fields that write into each other', () => {
  // The two names differ only in the case of one letter.
  const names = ['itemName', 'itemname']
  const mappings = names.map((parameterName) => ({ kind: 'static', parameterName, value: 'sword' }))
  const { state, errors } = compile({ outputs: [direct(mappings)] })
  expect(state).toBe('invalid')
  // Only asks that the structural finding is among the errors, since the second name may bring
  // others along.
  expect(errors).toContainEqual(expect.objectContaining({ kind: 'structural' }))
})

// The faulty entry is the second of the list, hence index 1. A wrong value is located at its
// member, so the path goes on to "value"; an unknown member is located at the entry that holds it,
// and its name is given separately.
test.each([
  ['a value of another type', { key: 'mode', value: 5 }, { reason: 'primitive', path: [1, 'value'] }],
  ['a misspelt member', { key: 'mode', valeu: 'hard' }, { reason: 'unknownMember', path: [1], name: 'valeu' }],
])('%s deep inside a fixed value is found', (_, variable, issue) => {
  const config = { kind: 'static', value: [{ key: 'stage', value: '1' }, variable] }
  const start = { outputs: [{ action: 'KvxQuest:CreateProgressByUserId', request: { config } }] }
  // Takes the real catalog instead of the small one, for an action whose config is a list of
  // objects.
  expect(compile(start, {}, {}, realCatalog).errors).toMatchObject([{ kind: 'staticValueMismatch', issue }])
})
