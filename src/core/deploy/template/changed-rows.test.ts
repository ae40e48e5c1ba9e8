/*
 * Checks which named rows are reported as changed between two texts of one resource. Both texts
 * come from the real YAML writer, and each change is flattened to its operation and path, such as
 * `delete main boss`.
 */
import { expect, test } from 'vitest'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { changedRowsOf } from './changed-rows.ts'
import { resourceTextsIn, writeYaml } from './template-yaml.ts'

/**
 * The second resource makes sure that the text is cut out of a larger template, as `Quests` is not
 * alone in it.
 */
function textOf(settings: object): string {
  const Settings: StaticValue = JSON.parse(JSON.stringify(settings))
  const quests = { Type: 'KVX::Quest::CurrentQuestMaster', Properties: { NamespaceName: 'quests', Settings } }
  const others = { Type: 'KVX::Quest::Namespace', Properties: { Name: 'quests' } }
  return resourceTextsIn(writeYaml({ Resources: { Quests: quests, Others: others } })).get('Quests') ?? ''
}

const HELD = {
  version: '1',
  groups: [
    {
      name: 'main',
      quests: [
        // Its name stands last, and its text looks like a row.
        { note: 'first\n- name: "nobody"\n  last: 1', rewards: [{ action: 'gold', count: 5 }], name: 'intro' },
        { name: 'boss', rewards: [] },
      ],
    },
    { name: 'event', quests: [{ name: 'intro' }] },
  ],
  rates: [{ name: 'event' }],
}
const [MAIN, EVENT] = HELD.groups

// The version belongs to no row, so changing it reports nothing. A reward has no name, so its
// count going from 5 to 6 updates `intro` around it, but not `main`.
test.each([
  ['the same', HELD, []],
  ['another version alone', { ...HELD, version: '2' }, []],
  ['rows in another order', { ...HELD, groups: [EVENT, MAIN] }, []],
  [
    'a value without a name of its own, in an inner row',
    {
      ...HELD,
      groups: [{ ...MAIN, quests: [{ ...MAIN?.quests[0], rewards: [{ action: 'gold', count: 6 }] }] }, EVENT],
    },
    ['update main intro', 'delete main boss'],
  ],
  ['a row with all inside it', { ...HELD, groups: [MAIN] }, ['delete event']],
  ['a row that another list has, too', { ...HELD, rates: [{ name: 'main' }] }, ['create main', 'delete event']],
])('%s', (_, next, changes) => {
  const changed = changedRowsOf(textOf(HELD), textOf(next))
  expect(changed.map(({ operation, path }) => [operation, ...path].join(' '))).toEqual(changes)
})
