import { expect, test } from 'vitest'
import { createTranslator } from '#core/messages/translator.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type UpdateOutcome, updateInTurn } from './update-in-turn.ts'

const NEWER = Result.success({ isNewer: true })
const CURRENT = Result.success({ isNewer: false })

test.each<[string, readonly UpdateOutcome[], string | undefined]>([
  ['some are updated', [NEWER, CURRENT, NEWER], 'shop: updated\nitems: updated'],
  ['none has a newer release', [CURRENT, CURRENT, CURRENT], 'All features are up to date'],
  [
    'the project is left during the second one',
    [NEWER, null],
    'shop: updated\nguild: not updated, because you left the project\nitems: not updated, because you left the project',
  ],
  ['the project is left at once', [null], undefined],
])('%s', async (_, outcomes, expected) => {
  const rest = [...outcomes]
  const update = async () => rest.shift() ?? null
  const told = await updateInTurn(['shop', 'guild', 'items'].map(PackageId.trusted), { nameOf: String, update })
  expect(told?.text(createTranslator('en'), { errorParts: () => expect.unreachable() } as never)).toBe(expected)
  expect(rest).toEqual([])
})
