import { expect, test } from 'vitest'
import { KvxActionName, KvxActionParameterName, KvxPropertyName, KvxServiceName } from './catalog-names.ts'

test('a service key and its SDK name lead to each other', () => {
  const service = KvxServiceName.trusted('money2')
  expect(KvxServiceName.sdkName(service)).toBe('KvxMoney2')
  expect(KvxServiceName.fromSdkName('KvxMoney2')).toBe(service)
})

test('a prefix that names no service does not come back from its key', () => {
  const prefix = 'inbox'
  expect(KvxServiceName.sdkName(KvxServiceName.fromSdkName(prefix))).not.toBe(prefix)
})

test('an action name splits at its colon', () => {
  const name = KvxActionName.trusted('KvxSkillTree:Release')
  expect([KvxActionName.sdkServiceName(name), KvxActionName.localName(name)]).toEqual(['KvxSkillTree', 'Release'])
})

test.each([
  ['KvxSkillTree:Release', true],
  ['KvxSkillTree', false],
  ['SkillTree:Release', false],
  ['KvxSkillTree:Release:Again', false],
])('the action name %s', (name, isAccepted) => {
  expect(KvxActionName.create(name).kind).toBe(isAccepted ? 'success' : 'failure')
})

test('the parameter of a key is written in lower camel case', () => {
  expect(KvxActionParameterName.fromKvxPropertyName(KvxPropertyName.trusted('TransactionID'))).toBe('transactionID')
})
