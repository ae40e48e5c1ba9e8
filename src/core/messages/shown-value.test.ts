import { expect, test } from 'vitest'
import { shownValue } from './shown-value.ts'

test.each<[string, unknown, readonly (string | number)[], string]>([
  ['a value under the name of a secret', 'hunter2', ['request', 'password'], '(hidden)'],
  ['a secret inside a value', { userId: 'ann', password: 'hunter2' }, [], '{"userId":"ann","password":"(hidden)"}'],
  [
    'a binding that fills a secret',
    [{ parameterName: 'clientSecret', value: 'hunter2' }],
    ['bindings'],
    '[{"parameterName":"clientSecret","value":"(hidden)"}]',
  ],
  [
    'a binding that fills a secret inside a field',
    { parameterName: 'appLovinMaxes[0].eventKey', value: 'hunter2' },
    [],
    '{"parameterName":"appLovinMaxes[0].eventKey","value":"(hidden)"}',
  ],
  [
    'a secret in the request of an action, which is a text of its own',
    { action: 'KvxQuest:Start', request: '{"userId":"ann","password":"hunter2"}' },
    [],
    '{"action":"KvxQuest:Start","request":"{\\"userId\\":\\"ann\\",\\"password\\":\\"(hidden)\\"}"}',
  ],
  [
    'a secret in a value that was made a text already',
    '{"password":"hunter2"}',
    [],
    '"{\\"password\\":\\"(hidden)\\"}"',
  ],
  ['anything else', { count: 3 }, ['price'], '{"count":3}'],
])('a message shows %s', (_, value, path, text) => {
  expect(shownValue(value, path)).toBe(text)
})
