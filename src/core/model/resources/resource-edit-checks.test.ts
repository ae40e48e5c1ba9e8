/*
 * Pins down which faults an edit of a master data resource adds, as opposed to those it already
 * had. Small builders make stored parts, the fixture turns them into a previous and a candidate
 * resource, and a table lists the errors expected between the two. Each row runs through the error
 * list and through the admission built on it, so both must agree. A last test passes a settled
 * correspondence and shows that it overrides the matching done by the checks.
 */
import { expect, test } from 'vitest'
import { masterDataResource } from '#fixtures/stored-resources.ts'
import { admitAuthoringUpdate, authoringMutationErrors } from './resource-edit-checks.ts'

/**
 * The value matters only where two programs must differ although they bind the same parameter, as
 * with `constant('count', 2)`.
 */
const constant = (parameterName: string, value: unknown = 1) => ({ kind: 'static', parameterName, value })
const concrete = (...requestBindings: object[]) => ({ kind: 'concrete', actionName: 'KvxShop:Buy', requestBindings })
const argument = { parameterName: 'count', source: { kind: 'static', value: 1 } }
/**
 * The package is the same for all calls, so only `transformId` tells them apart when calls are
 * matched.
 */
const call = (transformId: string, ...args: object[]) => ({
  target: { kind: 'selected', transformPackageId: 'base', transformId },
  arguments: args,
})
const group = (program: object, propertyName = 'acquireActions') => ({
  actionPropertyBindings: [{ propertyName, program }],
})
/**
 * Each key name becomes one mapping from the same source key, so repeating a name, as in
 * `mount('itemId', 'a', 'a')`, gives a key that is mapped twice.
 */
const mount = (parameterName: string, ...zuqKeyNames: string[]) => ({
  parameterName,
  mountedResourceId: 'md_shops',
  keyMappings: zuqKeyNames.map((zuqKeyName) => ({ zuqKeyName, sourceKeyName: 'name' })),
})
const mounts = (...zuqMounts: object[]) => ({ resourceLinks: { zuqMounts } })

/**
 * The smallest faulty program: one parameter bound two times. It serves as the new state in some
 * rows and as the old one in another.
 */
const twice = concrete(constant('count'), constant('count'))
const conflict = { code: 'DUPLICATE_BINDING', parameterName: 'count', otherParameterName: 'count' }
const pathConflict = { code: 'bindingPathConflict', parameterName: 'count', conflict }
/**
 * The scope expected for the single group that `group` builds.
 */
const groupScope = { kind: 'actionProperty', propertyName: 'acquireActions', programIndex: 0 }
const duplicateArgument = { code: 'duplicateTransformArgument', argumentName: 'count' }
const sameField = { code: 'duplicateZuqMountParameterName', parameterName: 'itemId' }

// Each row holds a title, the old parts, the new parts and the errors that the edit adds; an empty
// list means that it is admitted. Where a group keeps its old fault, one value changes from 1 to
// 2, so that the programs are not equal and the comparison really runs. In the row with two calls
// their order is swapped: `at_a` had its double argument before, so only `at_b`, now at entry 0,
// is reported.
test.each([
  ['a parameter bound twice', {}, { declaredBindings: [constant('count'), constant('count')] }, [pathConflict]],
  [
    'a request parameter bound twice',
    { actionProgram: concrete(constant('count')) },
    { actionProgram: twice },
    [{ ...pathConflict, scope: { kind: 'rootProgram' } }],
  ],
  ['the same in a new group', {}, group(twice), [{ ...pathConflict, scope: groupScope }]],
  ['the same in a group that had it', group(twice), group(concrete(constant('count'), constant('count', 2))), []],
  [
    'an argument given twice to one of several calls',
    group({ kind: 'transformEntries', entries: [call('at_a', argument, argument), call('at_b', argument)] }),
    group({ kind: 'transformEntries', entries: [call('at_b', argument, argument), call('at_a', argument, argument)] }),
    [
      {
        code: 'actionProgramIssue',
        scope: groupScope,
        cause: { code: 'actionTransformIssue', entryIndex: 0, cause: duplicateArgument },
      },
    ],
  ],
  [
    'a program beside a model binding',
    group(concrete()),
    { ...group(concrete()), declaredBindings: [constant('acquireActions', [])] },
    [{ code: 'actionPropertyRootConflict', propertyName: 'acquireActions', parameterName: 'acquireActions' }],
  ],
  [
    'nothing when one of the model bindings beside a program goes',
    {
      ...group(concrete()),
      declaredBindings: [constant('acquireActions[0].action'), constant('acquireActions[0].request')],
    },
    { ...group(concrete()), declaredBindings: [constant('acquireActions[0].request')] },
    [],
  ],
  [
    'a field mounted twice, as before',
    mounts(mount('itemId'), mount('itemId')),
    mounts(mount('itemId', 'a'), mount('itemId')),
    [],
  ],
  [
    'a field mounted a third time',
    mounts(mount('itemId'), mount('itemId')),
    mounts(...Array(3).fill(mount('itemId'))),
    [sameField],
  ],
  [
    'faulty names of a new mount',
    {},
    mounts({ parameterName: 'item id', keyMappings: [{ zuqKeyName: '', sourceKeyName: '0' }] }),
    [
      { code: 'zuqMountEmptyField', parameterName: 'item id', fields: ['mountedResourceId', 'zuqKeyName'] },
      { code: 'zuqMountInvalidName', parameterName: 'item id', field: 'parameterName', value: 'item id' },
      { code: 'zuqMountInvalidName', parameterName: 'item id', field: 'sourceKeyName', value: '0', entryIndex: 0 },
    ],
  ],
  [
    'a key mapped a third time',
    mounts(mount('itemId', 'a', 'a')),
    mounts(mount('itemId', 'a', 'a', 'a')),
    [{ code: 'duplicateZuqKeyMapping', parameterName: 'itemId', zuqKeyName: 'a' }],
  ],
])('an edit adds %s', (_, before, after, errors) => {
  // Both get the same name, because `admitAuthoringUpdate` accepts only two states of one
  // resource.
  const [previous, candidate] = [masterDataResource('items', before), masterDataResource('items', after)]
  expect(authoringMutationErrors(previous, candidate)).toEqual(errors)
  // The refusal must carry the very list that the first check expects, and without errors the
  // candidate comes back as the value.
  expect(admitAuthoringUpdate(previous, candidate)).toEqual(
    errors.length === 0
      ? { kind: 'success', value: candidate }
      : { kind: 'failure', error: { kind: 'invalidResourceStructure', errors } },
  )
})

test('a settled correspondence decides what an edited part continues', () => {
  // The stored call has its argument twice and the edited one has it three times. The edit also
  // brings a mount that maps the key `a` twice.
  const program = { kind: 'transform', invocation: call('at_a', argument, argument) }
  const [previous, candidate] = [
    masterDataResource('items', group(program)),
    masterDataResource('items', {
      ...group({ kind: 'transform', invocation: call('at_a', argument, argument, argument) }),
      ...mounts(mount('itemId', 'a', 'a')),
    }),
  ]
  // The stored group itself is passed on as the one that the edited group continues.
  const [stored] = previous.actionPropertyBindings
  // The group continues the stored one, so only the third argument is new and gives one fault. The
  // mount is said to continue none, so its doubled key gives the second.
  expect(
    authoringMutationErrors(previous, candidate, { groups: [{ previous: stored }], mounts: [undefined] }),
  ).toMatchObject([{ cause: { cause: duplicateArgument } }, { code: 'duplicateZuqKeyMapping' }])
  // An entry without `previous` says that the group is new, although the old resource has a
  // program at the same scope. All three arguments now count as added, and the doubled key makes
  // four faults.
  expect(authoringMutationErrors(previous, candidate, { groups: [{}] })).toHaveLength(4)
})
