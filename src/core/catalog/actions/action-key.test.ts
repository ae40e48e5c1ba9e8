import { expect, test } from 'vitest'
import { KvxActionName, KvxModelName } from '#core/values/names/catalog-names.ts'
import { ActionKey } from './action-key.ts'

test('an action key gives back the action and the model it was made from', () => {
  const action = KvxActionName.trusted('KvxQuest:End')
  const key = ActionKey.fromKvxActionName(action, KvxModelName.trusted('Progress'))
  expect(ActionKey.create(key).kind).toBe('success')
  expect(ActionKey.parts(key)).toEqual({ serviceName: 'KvxQuest', catalogModelName: 'Progress', action: 'End' })
  expect(ActionKey.toKvxActionName(ActionKey.parts(key))).toBe(action)
  expect(ActionKey.create(action).kind).toBe('failure')
})
