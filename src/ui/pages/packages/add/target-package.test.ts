/*
 * Checks which own package is offered first, and that the others keep their order behind it.
 */
import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { likelyTargetsFirst } from './target-package.ts'

const [duel, guilds, season] = ['duel', 'guilds', 'season'].map((name) => ({ id: PackageId.trusted(name), name })) as [
  OwnPackage,
  OwnPackage,
  OwnPackage,
]
type OwnPackage = Parameters<typeof likelyTargetsFirst>[0][number]

// The last target is guilds in the first two cases: it loses to a focused own package, but wins
// when the focused id, "ranking", is not in the list.
test.each([
  ['the one whose line has the focus', 'season', guilds.id, [season, duel, guilds]],
  ['the last one where the focus is at a package of others', 'ranking', guilds.id, [guilds, duel, season]],
  ['the first one of the list', undefined, undefined, [duel, guilds, season]],
])('what is added is first offered to %s', (_, focusedId, lastTargetId, expected) => {
  expect(likelyTargetsFirst([duel, guilds, season], focusedId, lastTargetId)).toEqual(expected)
})
