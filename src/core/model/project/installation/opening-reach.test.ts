/*
 * Checks which packages opening a project reaches, and what leaves the project once an edit cuts
 * it off. The reach grows in two passes, folders first and remote packages after them, and the
 * removal compares the reach before and after the edit.
 */
import { expect, test } from 'vitest'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { packagesOpeningReaches, withUnreachedPackagesRemoved } from './opening-reach.ts'

/** A dependency that expects a sibling of the same folder. */
const siblings = (...ids: readonly string[]) =>
  ids.map((packageId) => ({ packageId, source: { kind: 'project' as const } }))

// A sibling declaration leads to a local folder only from a package that is a local folder itself,
// so `shop` brings in `gems` but `game` does not. In the fourth row `base` is reached in the
// remote pass, when folders are no longer followed, so `shop` and the `core` behind it stay out.
test.each<[string, ShortProject, readonly string[]]>([
  [
    'siblings in another folder',
    {
      game: { on: ['shop'] },
      shop: { from: 'localFile', dependencies: siblings('gems') },
      gems: { from: 'localFile' },
    },
    ['game', 'shop', 'gems'],
  ],
  [
    'a folder that only the own packages could name as a sibling',
    { game: { dependencies: siblings('gems') }, gems: { from: 'localFile' } },
    ['game'],
  ],
  [
    'remote packages over folders and over each other',
    {
      game: { on: ['shop'] },
      shop: { from: 'localFile', on: ['base'] },
      base: { from: 'github', on: ['core'] },
      core: { from: 'npm' },
    },
    ['game', 'shop', 'base', 'core'],
  ],
  [
    'no folder over a remote package',
    {
      game: { on: ['base'] },
      base: { from: 'github', on: ['shop'] },
      shop: { from: 'localFile', on: ['core'] },
      core: { from: 'npm' },
    },
    ['game', 'base'],
  ],
  ['feature packages that nobody names', { game: {}, feature: { from: 'bundled' } }, ['game', 'feature']],
])('opening reaches %s', (_, project, reached) => {
  // Spreading the set keeps insertion order, so the order of discovery is checked as well.
  expect([...packagesOpeningReaches(buildProject(project))]).toEqual(reached)
})

test('what an edit leaves unreached goes, what was unreached before stays', () => {
  const installed = { zinc: { from: 'localFile' }, alum: { from: 'localFile' }, loose: { from: 'github' } } as const
  const before = buildProject({ game: { on: ['zinc', 'alum'] }, ...installed })
  const { project, removedPackageIds } = withUnreachedPackagesRemoved(before, buildProject({ game: {}, ...installed }))
  // Ordinal order, although `game` named `zinc` first.
  expect(removedPackageIds).toEqual(['alum', 'zinc'])
  // `loose` was reached neither before nor after, so the edit did not cut it off.
  expect([...project.packages.keys()]).toEqual(['game', 'loose'])
  // With nothing to remove, the reduction returns its initial value, the very project that was
  // passed in.
  expect(withUnreachedPackagesRemoved(before, before).project).toBe(before)
})
