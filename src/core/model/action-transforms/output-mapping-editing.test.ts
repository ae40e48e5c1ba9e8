/*
 * Tries the helpers for list fields on `rewards`, a list in the real catalog's request for ending
 * a quest. The set-up throws when the catalog has no such action or list, and these checks also
 * narrow the types for the tests below.
 */
import { expect, test } from 'vitest'
import { KvxActionName } from '#core/values/names/catalog-names.ts'
import { TransformParameterName } from '#core/values/names/names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { OutputParameterMapping } from './output-mapping.ts'
import { appendNextArrayElement, switchWholeMode } from './output-mapping-editing.ts'

const endQuest = realCatalog.getOperationActionEntry(KvxActionName.trusted('KvxQuest:End'))
if (endQuest === undefined) throw new Error('Quests cannot be ended')
const slots = Result.unwrap(realCatalog.resolveActionParameters(endQuest.action, endQuest.service.serviceName))
const request = new Map(slots.map((slot) => [String(slot.name), slot]))
const rewards = request.get('rewards')
if (rewards?.type.kind !== 'array') throw new Error('A quest gives a list of rewards')
const { name: field, type: listType } = rewards

const path = BindingParameterPath.trusted
const filled = (...paths: string[]) => paths.map((text) => OutputParameterMapping.static(path(text), 1))
const pathsOf = (mappings: readonly OutputParameterMapping[]) => mappings.map(({ parameterName }) => parameterName)

test.each([
  ['none', [], 'rewards[0]'],
  ['elements 3 and 0', ['rewards[3].value', 'rewards[0]', 'other[7]'], 'rewards[4]'],
])('behind %s the next element is filled', (_, before, element) => {
  // The callback gets the path of the element, such as `rewards[4]`, and adds `.itemId`. Behind
  // elements 3 and 0 the highest index counts, max(3 + 1, 0 + 1) = 4; the gap at 1 and 2 stays
  // open, and `other[7]` belongs to another field.
  const mappings = appendNextArrayElement(filled(...before), field, (start) => filled(`${start}.itemId`))
  expect(pathsOf(mappings).slice(before.length)).toEqual([`${element}.itemId`])
})

test('a full list takes no element', () => {
  const full = filled('rewards[9999]')
  // The next index would be 10000, which `canIndex` refuses, so the very same array comes back.
  expect(appendNextArrayElement(full, field, (start) => filled(start))).toBe(full)
})

test.each([
  [{ mode: 'static' }, { kind: 'static', value: [] }],
  [{ mode: 'placeholder' }, { kind: 'placeholder' }],
  [
    { mode: 'parameter', sourceParameter: TransformParameterName.trusted('gifts') },
    { kind: 'parameter', sourceParameter: 'gifts' },
  ],
] as const)('a field that is filled as a whole by %j keeps one mapping', (whole, mapping) => {
  // `rewardsTotal` starts with the same letters but is a field of its own, so it must survive
  // while `rewards` and its element go.
  const before = filled('rewards[0].itemId', 'rewards', 'rewardsTotal')
  const mappings = switchWholeMode(before, { parameterName: path('rewards'), type: listType }, whole)
  expect(mappings).toMatchObject([{ parameterName: 'rewardsTotal' }, { parameterName: 'rewards', ...mapping }])
})
