/*
 * Builds a package in which login rewards take their rows from `Day`, runs `movedRowWarnings` over
 * it and compares the whole list of warnings. `Item` has the same unsorted rows in each case but
 * no resource mounts it, so a warning about it would fail the test.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { movedRowWarnings } from './moved-rows.ts'

/**
 * Script order is b, a, c and key order is a, b, c, so not one row keeps its neighbour above: a
 * had b there, b had none and c had a.
 */
const MOVED = { b: {}, a: {}, c: {} }

test.each([
  [
    'moved',
    {},
    MOVED,
    [expect.stringMatching(/^The rows of Day .*: a comes first; b comes after a; c comes after b\. /)],
  ],
  ['as they were built', {}, { a: {}, b: {}, c: {} }, []],
  ['sorted by a property', { sort: { key: 'prop_gold', direction: 'asc' } }, MOVED, []],
])('whoever moves rows in a script learns that their places stay: %s', (_, type, rows, warnings) => {
  const project = buildProject({
    game: {
      types: { Day: { properties: { gold: 'int32' }, ...type }, Item: {} },
      rows: { Day: rows, Item: MOVED },
      masterData: {
        Logins: { model: 'loginReward/Namespace' },
        Week: { model: 'loginReward/BonusModel', parent: 'Logins' },
        Days: { model: 'loginReward/Reward', parent: 'Week', mount: 'Day' },
      },
    },
  })
  const { pkg } = requirePackage(project, PackageId.trusted('game'))
  expect(movedRowWarnings(pkg, project, realCatalog)).toEqual(warnings)
})
