import { expect, test } from 'vitest'
import type { ExpandedBinding, ExpandedFields, ExpandedProgram } from '#core/deploy/reads/expanded-entry.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import {
  KvxModelName,
  KvxPropertyName,
  KvxServiceName,
  UnverifiedKvxActionName,
} from '#core/values/names/catalog-names.ts'
import { DomainTypeInstanceId, MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { BindingParameterPath, type ValuePath } from '#core/values/paths/property-path.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { lowerActionElementEntries, projectActionGroup, projectExpandedActionProgram } from './action-values.ts'
import { BuildWarningLog } from './build-warning-log.ts'
import { buildPreparedInstanceJson } from './instance-json.ts'

const modelOf = (name: string) => {
  const [service = '', model = ''] = name.split('/')
  const found = realCatalog.getModel(KvxServiceName.trusted(service), KvxModelName.trusted(model))
  if (found === undefined) throw new Error(`The catalog has no ${name}`)
  return found
}

const binding = (name: string, value: StaticValue, runtimePaths?: readonly ValuePath[]): ExpandedBinding => ({
  parameterName: BindingParameterPath.trusted(name),
  value,
  ...(runtimePaths === undefined ? {} : { runtimePaths }),
})

/** The row as it is sent, and the warnings. */
function build(model: string, bindings: readonly ExpandedBinding[], log = new BuildWarningLog(), rowId = 'first') {
  const { json } = buildPreparedInstanceJson(bindings, modelOf(model), realCatalog, {
    resourceId: MasterDataResourceId.trusted('md_R'),
    elementName: 'Element',
    instanceId: DomainTypeInstanceId.trusted(rowId),
    warningLog: log,
  })
  return { json, warnings: log.items }
}

const ADD = 'KvxExperience:AddExperienceByUserId'
const SEND = 'KvxInbox:SendMessageByUserId'
const ACQUIRE = 'KvxInventory:AcquireItemSetByUserId'

const program: ExpandedProgram = {
  kind: 'concrete',
  actionName: UnverifiedKvxActionName(ADD),
  requestBindings: [binding('experienceValue', 10), binding('userId', '', [[]])],
}
const acquireActions = KvxPropertyName.trusted('acquireActions')

test('an action program becomes the value of its field', () => {
  const value = { action: ADD, request: { experienceValue: 10, userId: '' } }
  expect(projectExpandedActionProgram(program)).toEqual({
    kind: 'evaluated',
    value,
    runtimePaths: [['request', 'userId']],
  })
  const group = projectActionGroup({ propertyName: acquireActions, program }, true)
  expect(group).toEqual(binding('acquireActions', [value], [[0, 'request', 'userId']]))
  expect(projectActionGroup({ propertyName: acquireActions }, true).value).toEqual([])

  const { json } = build('exchange/RateModel', [group])
  const [action] = json.acquireActions as { action: string; request: string }[]
  expect({ ...action, request: JSON.parse(action?.request ?? '') }).toEqual(value)
})

test('a program of several actions gives one element for each', () => {
  const value = [{ action: ADD, request: { userId: 'a' } }, ACQUIRE]
  const entry: ExpandedFields = {
    bindings: [],
    actionProgram: { kind: 'evaluated', value, runtimePaths: [[0, 'request', 'userId']] },
  }
  const model = modelOf('transaction/AcquireAction')
  expect(lowerActionElementEntries(entry, model)).toMatchObject({
    entries: [
      { bindings: [binding('action', ADD), binding('request', { userId: 'a' }, [['userId']])] },
      { bindings: [binding('action', ACQUIRE)] },
    ],
    issues: [],
  })
  const faulty: ExpandedFields = { bindings: [], actionProgram: { kind: 'evaluated', value: [ADD, 5] } }
  expect(lowerActionElementEntries(faulty, model)).toMatchObject({
    entries: [],
    issues: [{ kind: 'unsupportedValue' }],
  })
})

const gift = (request: object = {}) => ({
  action: ACQUIRE,
  request: {
    namespaceName: 'inventory',
    inventoryName: 'bag',
    itemName: 'sword',
    userId: 'me',
    acquireCount: 1,
    ...request,
  },
})
const message = (readAcquireActions: StaticValue, request: object = {}) => ({
  action: SEND,
  request: { namespaceName: 'inbox', userId: 'me', metadata: '{}', readAcquireActions, ...request },
})

test('actions inside a request are text inside its text, with times as numbers and no empty members', () => {
  const inner = gift({ expiresAt: '2030-01-01T00:00:00Z', itemSetName: null })
  const { json, warnings } = build('exchange/RateModel', [binding('acquireActions', [message([inner])])])
  const parse = (action: unknown) => JSON.parse((action as { request: string }).request)
  const request = parse((json.acquireActions as unknown[])[0])
  expect(parse(request.readAcquireActions[0])).toEqual(gift({ expiresAt: Date.UTC(2030, 0, 1) }).request)
  expect(warnings).toEqual([])
})

test('only outermost actions are judged, and an action of another category is told', () => {
  const consume = { action: 'KvxInventory:ConsumeItemSetByUserId', request: gift({ consumeCount: 1 }).request }
  const judged = (value: StaticValue) =>
    build('exchange/RateModel', [binding('acquireActions', [value])]).warnings.map(
      (warning) => warning.kind === 'actionRequestIssue' && warning.issue.kind,
    )
  expect(judged(consume)).toEqual(['actionCategoryMismatch'])
  expect(judged(message([{ action: ACQUIRE, request: {} }])).every((kind) => kind === 'requiredFieldMissing')).toBe(
    true,
  )
  expect(judged(message([gift()]))).toEqual([])
})

test('fields that do not apply to the row are left out, and those without a value too', () => {
  const { json } = build('exchange/RateModel', [
    binding('name', 'a'),
    binding('timingType', 'immediate'),
    binding('lockTime', 5),
    binding('metadata', null),
  ])
  expect(json).toEqual({ name: 'a', timingType: 'immediate' })
})

test('a word that a field may not take is told with the values that it hides, also inside a list', () => {
  const gift = { prizeId: 'a', type: 'acton', acquireActions: [message([])], weight: 1 }
  const prizes = binding('prizes', [gift, { ...gift, type: 'action' }, { prizeId: 'b', type: 'nothing', weight: 1 }])
  const unlisted = { kind: 'valueNotListed', instanceId: 'first' }
  expect(build('lottery/PrizeTable', [binding('name', 'daily'), prizes]).warnings).toMatchObject([
    { ...unlisted, fieldPath: 'prizes[0].type', word: 'acton', hiddenFields: ['acquireActions'] },
    { ...unlisted, fieldPath: 'prizes[2].type', word: 'nothing', hiddenFields: [] },
  ])
  const fields = [binding('type', 'acton'), binding('acquireActions', [message([])])]
  expect(build('lottery/Prize', fields)).toMatchObject({
    json: { type: 'acton' },
    warnings: [{ ...unlisted, fieldPath: 'type', hiddenFields: ['acquireActions'] }],
  })
})

test('a blank word is as if nobody had entered it, also inside objects and lists', () => {
  const prize = (type: StaticValue, prizeId: string) => ({ prizeId, type, weight: 1 })
  const fields = [binding('name', ' '), binding('prizes', [prize(' ', ' '), prize('action', 'a')])]
  expect(build('lottery/PrizeTable', fields)).toEqual({
    json: { name: ' ', prizes: [{ prizeId: ' ', weight: 1 }, prize('action', 'a')] },
    warnings: [],
  })
  const fixed = [binding('resetType', ''), binding('resetHour', 5)]
  expect(build('mission/MissionGroupModel', fixed).json).toEqual(
    build('mission/MissionGroupModel', fixed.slice(1)).json,
  )
})

test('a single action property without an action is left out', () => {
  const group = projectActionGroup({ propertyName: KvxPropertyName.trusted('consumeAction') }, false)
  expect(build('exchange/IncrementalRateModel', [group]).json).toEqual({})
})

test('the same fault in several rows is told once', () => {
  const log = new BuildWarningLog()
  for (const row of ['first', 'second'])
    build('exchange/RateModel', [binding('acquireActions', [{ action: ADD }])], log, row)
  expect(log.items).toMatchObject([
    { kind: 'actionRequestIssue', instanceId: 'first', issue: { kind: 'unsupportedBody' } },
  ])
})

test.each([
  ['a text that is no time', binding('absoluteBegin', 'tomorrow'), [{ kind: 'timestampValueUnconverted' }]],
  ['a time that the client fills in', binding('absoluteBegin', '{now}', [[]]), []],
])('%s stays as it is', (_, begin, expected) => {
  const { json, warnings } = build('schedule/Event', [binding('scheduleType', 'absolute'), begin])
  expect(json.absoluteBegin).toBe(begin.value)
  expect(warnings).toMatchObject(expected)
  expect(warnings).toHaveLength(expected.length)
})
