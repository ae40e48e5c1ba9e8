/*
 * Runs values through the slot check against fields of the real catalog and compares what it finds
 * with short texts. The helper looks a field up as a slot, checks the value in the given mode and
 * writes each finding as its place and its reason. The tables cover what a person writes; the
 * later tests change the mode or the owner to show which results depend on them.
 */
import { expect, test } from 'vitest'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { catalogModel, realCatalog } from '#fixtures/real-catalog.ts'
import { createStaticValueValidationContext, type StaticSlotValue, type StaticValueMode } from './static-slot-check.ts'

/** Findings of a value for a field, such as `quest/Namespace#name`, in short. */
function findingsOf(
  field: string,
  value: StaticValue,
  mode: StaticValueMode = 'authored',
  owner: StaticSlotValue['owner'] = 'binding',
) {
  // The part before `#` selects the model and the part after it the slot. Without a `#` the name
  // is undefined, no slot matches, and the helper throws.
  const [path = '', name] = field.split('#')
  const slots = Result.unwrap(realCatalog.resolveResourceModelProperties(catalogModel(path), 'masterData'))
  const slot = slots.find((candidate) => candidate.name === name)
  // A misspelt field must fail here, or a row that expects no findings could pass without checking
  // anything.
  if (slot === undefined) throw new Error(`the catalog has no ${field}`)
  const parameterName = BindingParameterPath.trusted(slot.name)
  const { errors, warnings } = createStaticValueValidationContext(mode).findSlotIssues({
    parameterName,
    value,
    slot,
    owner,
  })
  // A mismatch is shown by what was expected, because its code is the same for text, lists and
  // actions alike.
  const found = errors.map((error) =>
    error.code === 'valueTypeMismatch'
      ? `${error.parameterName}: ${error.mismatch.expected}`
      : `${error.parameterName}: ${error.code}`,
  )
  // Errors come before warnings here, whatever order the check met them in.
  return [...found, ...warnings.map(({ parameterName: at, reason }) => `${at}: ${reason}`)]
}

// Expected lists follow the order of the check: unknown keys of an object first, in the order of
// the object, then the members in slot order. So `hour` and `a b` come before `repeatType`, though
// the value writes `repeatType` first.
test.each([
  ['schedule/Event#repeatSetting', { repeatType: 'daily', beginHour: 3, endHour: null }, []],
  ['schedule/Event#repeatSetting', [], ['repeatSetting: innerModel']],
  ['schedule/Event#repeatSetting', null, ['repeatSetting: innerModel']],
  [
    'schedule/Event#repeatSetting',
    { repeatType: 1, beginHour: '3', hour: 3, 'a b': 4 },
    [
      'repeatSetting.hour: unknownProperty',
      'repeatSetting: invalidPropertyKey',
      'repeatSetting.repeatType: enumString',
      'repeatSetting.beginHour: primitive',
    ],
  ],
  ['schedule/Event#metadata', null, []],
  ['schedule/Event#name', null, ['name: primitive']],
  ['schedule/Event#relativeTriggerName', 3, ['relativeTriggerName: primitive']],
  ['distributor/DistributorModel#whiteListTargetIds', 'a', ['whiteListTargetIds: array']],
  ['distributor/DistributorModel#whiteListTargetIds', ['a', null], ['whiteListTargetIds[1]: primitive']],
  ['distributor/DistributorModel#inboxNamespaceId', 3, ['inboxNamespaceId: zuqString']],
  ['distributor/DistributorModel#inboxNamespaceId', 'game', ['inboxNamespaceId: prefixMissing']],
  ['exchange/IncrementalRateModel#consumeAction', 3, ['consumeAction: actionValue']],
  ['exchange/IncrementalRateModel#consumeAction', { action: 3, request: {} }, ['consumeAction: actionName']],
  ['exchange/IncrementalRateModel#consumeAction', { action: 'KvxLimit:CountUp' }, ['consumeAction: actionRequest']],
  ['exchange/IncrementalRateModel#consumeAction', { action: 'KvxLimit:CountUp', request: '{}' }, []],
  ['exchange/IncrementalRateModel#consumeAction', { action: 'KvxLimit:CountUp', request: {} }, []],
  ['exchange/IncrementalRateModel#consumeAction', { action: '' }, []],
] as const)('%s holding %j', (field, value, expected) => {
  expect(findingsOf(field, value)).toEqual(expected)
})

test('built master data holds times as numbers and actions as objects', () => {
  // The same 0 is refused for a time as authored and accepted in the built data. The text field
  // below stays strict in both modes.
  const time = 'schedule/Event#absoluteBegin'
  expect([findingsOf(time, 0), findingsOf(time, 0, 'modelWire')]).toEqual([['absoluteBegin: primitive'], []])
  expect(findingsOf('schedule/Event#name', 0, 'modelWire')).toEqual(['name: primitive'])
  const action = 'exchange/IncrementalRateModel#consumeAction'
  expect(findingsOf(action, 'KvxLimit:CountUp')).toEqual([])
  expect(findingsOf(action, 'KvxLimit:CountUp', 'modelWire')).toEqual(['consumeAction: actionValue'])
})

test('an element of a list is never null, even where the field may be left out', () => {
  // The table above accepts null for this same field with the owner `binding`, so the owner alone
  // makes the difference.
  expect(findingsOf('schedule/Event#metadata', null, 'authored', 'arrayElement')).toEqual(['metadata: primitive'])
})
