import { expect, test } from 'vitest'
import type { ActionParameter } from '#core/catalog/models/service-catalog.ts'
import type { PropertyCondition, RequirementCondition } from '#core/values/conditions/requirement-condition.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'

const services = [...realCatalog]
const operations = services.flatMap((service) => service.operations)
const transactions = services.flatMap((service) => service.transactions.map((action) => ({ service, ...action })))

test('no action is an operation action and a transaction action', () => {
  expect(transactions.filter(({ action }) => realCatalog.getOperationActionEntry(action) !== undefined)).toEqual([])
})

test('the actions of a service stand in the order verify, consume, acquire', () => {
  const order = ['verify', 'consume', 'acquire']
  for (const { serviceName, transactions: listed } of services) {
    const positions = listed.map(({ category }) => order.indexOf(category))
    expect(positions, serviceName).toEqual(positions.toSorted())
  }
})

test('verify actions but for combined ones, and only they, say what they verify', () => {
  const deviating = transactions.filter(
    ({ category, parameters }) =>
      (category === 'verify') !== [...parameters.keys()].some((name) => name === 'verifyType'),
  )
  expect(deviating.map(({ action }) => action)).toEqual([
    'KvxDistributor:IfExpressionByUserId',
    'KvxDistributor:AndExpressionByUserId',
    'KvxDistributor:OrExpressionByUserId',
  ])
})

test('the condition of a parameter compares one enumeration before it with values that it has', () => {
  const deviating = [...operations, ...transactions].flatMap(({ action, parameters }) =>
    [...parameters]
      .filter(([, { requirement }], index) => {
        const earlier = new Map<string, ActionParameter>([...parameters].slice(0, index))
        return requirement.kind === 'conditional' && !comparesOneEnumeration(requirement.condition, earlier)
      })
      .map(([name]) => `${action}.${name}`),
  )
  expect(deviating).toEqual([])
})

function comparesOneEnumeration(
  condition: RequirementCondition,
  fields: ReadonlyMap<string, ActionParameter>,
): boolean {
  const tests = testsOf(condition)
  return (
    new Set(tests.map(({ propertyName }) => propertyName)).size === 1 &&
    tests.every((each) => 'value' in each && fields.get(each.propertyName)?.values?.has(String(each.value)))
  )
}

function testsOf(condition: RequirementCondition): readonly PropertyCondition[] {
  if ('child' in condition) return testsOf(condition.child)
  return 'children' in condition ? condition.children.flatMap(testsOf) : [condition]
}

test('a transaction action takes the keys of its model', () => {
  const lacking = transactions.flatMap(({ service, action, model, parameters }) => {
    const names = new Set<string>(parameters.keys())
    const keys = service.models.get(model)?.keyChain.orderedExternalNames ?? []
    return keys.filter((key) => !names.has(key)).map((key) => `${action} without ${key}`)
  })
  expect(lacking.toSorted()).toEqual([
    'KvxDictionary:AddEntriesByUserId without entryModelName',
    'KvxDictionary:DeleteEntriesByUserId without entryModelName',
    'KvxEnhance:DeleteProgressByUserId without rateName',
    'KvxExchange:AcquireForceByUserId without rateName',
    'KvxExchange:DeleteAwaitByUserId without rateName',
    'KvxExchange:SkipByUserId without rateName',
    'KvxInventory:AcquireSimpleItemsByUserId without itemName',
    'KvxInventory:ConsumeSimpleItemsByUserId without itemName',
    'KvxInventory:SetSimpleItemsByUserId without itemName',
    'KvxQuest:CreateProgressByUserId without questGroupName',
    'KvxQuest:CreateProgressByUserId without questName',
    'KvxQuest:DeleteProgressByUserId without questGroupName',
    'KvxQuest:DeleteProgressByUserId without questName',
    'KvxScript:InvokeScript without namespaceName',
    'KvxScript:InvokeScript without scriptName',
    'KvxSerialKey:UseByUserId without serialKeyCode',
    'KvxSerialKey:VerifyCodeByUserId without serialKeyCode',
    'KvxSkillTree:MarkReleaseByUserId without nodeModelName',
  ])
})
