/*
 * These tests pin how action programs are restored, put into canonical form, checked for
 * structural issues and cleared of a deleted type. Stored objects pass through the strict restore
 * before a check or an edit sees them, so even the unfinished programs below have a form that can
 * be stored. The small builders nest into each other: an argument can hold a call, which holds
 * arguments again.
 */
import { expect, test } from 'vitest'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { DomainTypeId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { STORED_BINDINGS, STORED_PROGRAMS } from '#fixtures/stored-bindings.ts'
import { ActionProgram, restoreStoredActionProgram } from './action-program.ts'
import { canonicalActionProgram } from './canonical-program.ts'
import { ActionProgramIssue, collectProgramStructuralErrors } from './checks/program-structure.ts'
import { clearedSlots, heldInProgram } from './held-values.ts'

/**
 * Unwrapping the strict restore means that a fixture which cannot be restored breaks the test
 * itself instead of being compared as a failure.
 */
const program = (stored: unknown) => Result.unwrap(ActionProgram.restore(stored))
const { concrete, transform } = STORED_PROGRAMS

test('a faulty request binding is left out of a stored program, and named', () => {
  // Only the note is at fault, so the expected error path runs through the binding's place in the
  // stored list, index 1, down to that field.
  const faulty = { ...STORED_BINDINGS.skip, note: '' }
  const stored = { ...concrete, requestBindings: [STORED_BINDINGS.static, faulty, STORED_BINDINGS.placeholder] }
  const restored = restoreStoredActionProgram(stored)
  expect(restored).toMatchObject({
    rejections: [{ path: ['requestBindings', 1], element: faulty, error: { path: ['requestBindings', 1, 'note'] } }],
  })
  const remaining = { ...concrete, requestBindings: [STORED_BINDINGS.static, STORED_BINDINGS.placeholder] }
  // The check of the kind narrows the type before the value is read; a failed restore yields false
  // here and fails the expectation.
  expect(restored.kind === 'success' && ActionProgram.equals(restored.value, program(remaining))).toBe(true)
  expect(ActionProgram.restore(stored)).toMatchObject({ error: { path: ['requestBindings', 1, 'note'] } })
})

const call = (transformId: string, ...args: object[]) => ({
  target: { kind: 'selected', transformPackageId: 'base', transformId },
  arguments: args,
})
const entries = (...calls: object[]) => ({ kind: 'transformEntries', entries: calls })
const [give, take] = [call('at_give'), call('at_take')]

test('the canonical form of a program forgets the order of its parameters, not that of its calls', () => {
  const form = (stored: object) => DomainFingerprint.canonicalize(canonicalActionProgram(program(stored)))
  // The copy made by toReversed matters, because the fixture is shared with the other tests and
  // must keep its order.
  const reversed = { ...concrete, requestBindings: concrete.requestBindings.toReversed() }
  expect(form(reversed)).toBe(form(concrete))
  const { target, arguments: args } = transform.invocation
  expect(form({ ...transform, invocation: { target, arguments: args.toReversed() } })).toBe(form(transform))
  expect(form(entries(give, take))).not.toBe(form(entries(take, give)))
})

const unselected = { target: { kind: 'unselected' }, arguments: [] }
/**
 * The default source is a plain value that reads no type, so clearing a type leaves such an
 * argument alone.
 */
const argument = (parameterName: string, source: object = { kind: 'static', value: 1 }) => ({ parameterName, source })
const calling = (invocation: object) => ({ kind: 'actionTransformRef', invocation })

// Each row gives a label, the stored program, the expected issues in their order, and whether at
// least one of them blocks saving. Unfinished input such as a blank name does not block, while an
// impossible name or a doubled parameter does.
test.each([
  ['a blank action name', { ...concrete, actionName: ' ' }, [{ code: 'actionNameMissing' }], false],
  [
    'an impossible action name',
    { ...concrete, actionName: 'buy' },
    [{ code: 'actionNameInvalid', actionName: 'buy' }],
    true,
  ],
  [
    'an unfinished request binding',
    { ...concrete, requestBindings: [{ ...STORED_BINDINGS.domainProperties, sources: [] }] },
    [{ code: 'actionRequestIssue', cause: { code: 'requiredCollectionEmpty', parameterName: 'names' } }],
    false,
  ],
  ['no property', { kind: 'domainProperty' }, [{ code: 'actionSourceMissing' }], false],
  ['no calls', entries(), [{ code: 'actionEntriesEmpty' }], false],
  [
    'a nested call without a transform',
    entries(give, call('at_give', argument('reward', calling(unselected)))),
    [
      {
        code: 'actionTransformIssue',
        entryIndex: 1,
        cause: { code: 'transformUnselected', argumentPath: ['reward'] },
      },
    ],
    false,
  ],
  [
    'two arguments of one parameter',
    { kind: 'transform', invocation: call('at_give', argument('a'), argument('a')) },
    [0, 1].map(() => ({ code: 'actionTransformIssue', cause: { code: 'duplicateTransformArgument' } })),
    true,
  ],
])('a program with %s is reported', (_, stored, expected, blocksSave) => {
  const issues = collectProgramStructuralErrors(program(stored))
  expect(issues).toHaveLength(expected.length)
  expect(issues).toMatchObject(expected)
  expect(issues.some(ActionProgramIssue.blocksSave)).toBe(blocksSave)
})

const shop = DomainTypeId.trusted('dt_Shop')
const ofShop = {
  kind: 'domainProperty',
  source: {
    scopes: [],
    terminal: { kind: 'direct', mountPath: { kind: 'local', typeId: shop }, propertyId: 'prop_name' },
  },
}

test('a deleted type takes the arguments along that read it, also in nested calls', () => {
  // One argument reads dt_Shop and the other is static, so the call must survive with count alone.
  const reading = call('at_give', argument('name', ofShop), argument('count'))
  // The reading call sits one level down, inside the reward argument of entry 0; entry 1 reads
  // nothing.
  const before = program(entries(call('at_give', argument('reward', calling(reading))), take))
  const after = ActionProgram.withClearedLocalTypeRefs(before, shop)
  expect(ActionProgram.toSnapshotDto(after)).toEqual(
    entries(call('at_give', argument('reward', calling(call('at_give', argument('count'))))), take),
  )
  // An entry that loses nothing keeps its identity although its neighbour was rebuilt, and a
  // second clearing returns the very same program.
  expect(ActionProgram.transformInvocations(after)[1]).toBe(ActionProgram.transformInvocations(before)[1])
  expect(ActionProgram.withClearedLocalTypeRefs(after, shop)).toBe(after)
  expect(ActionProgram.withClearedLocalTypeRefs(program(ofShop), shop)).toEqual({ kind: 'domainProperty' })

  const rewards = KvxPropertyName.trusted('rewards')
  // Only the argument that vanished is named, by its own parameter name, not the reward argument
  // around it, which is still there.
  expect(clearedSlots(heldInProgram(before, rewards), heldInProgram(after, rewards))).toEqual([
    { kind: 'actionParameter', actionPropertyName: 'rewards', parameterName: 'name' },
  ])
})
