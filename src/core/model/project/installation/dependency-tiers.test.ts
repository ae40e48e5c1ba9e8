/*
 * Checks on small built projects which tier each package gets and which installed versions miss a
 * declared range.
 */
import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { declaredRangesNotMet } from './declared-ranges.ts'
import { ProjectDependencyTiers } from './dependency-tiers.ts'

test.each([
  ['game', 'project'],
  ['shop', 'directDependency'],
  ['core', 'directDependency'],
  ['gems', 'transitiveDependency'],
  ['lost', 'transitiveDependency'],
  ['loose', 'other'],
])('"%s" is "%s"', (id, tier) => {
  // `core` is named by both `game` and `shop` and stays direct, because direct dependencies are
  // entered before further ones. `lost` is declared by `gems` but not built, and still has a tier.
  const project = buildProject({
    game: { on: ['shop', 'core'] },
    shop: { from: 'npm', on: ['core', 'gems'] },
    core: { from: 'npm' },
    gems: { from: 'npm', on: ['lost'] },
    loose: { from: 'npm' },
  })
  expect(ProjectDependencyTiers.resolve(project).tierOf(PackageId.trusted(id))).toBe(tier)
  // `toBe` asks for the same object: the tiers are cached by project structure.
  expect(ProjectDependencyTiers.resolve(project)).toBe(ProjectDependencyTiers.resolve(project))
})

test('an installed version outside the declared range is told, unless it comes from elsewhere', () => {
  const asksFor = (packageId: string, versionRange: string, packageName = packageId) => ({
    packageId,
    source: { kind: 'npm', packageName },
    versionRange,
  })
  const project = buildProject({
    game: {
      dependencies: [
        asksFor('old', '^2'),
        asksFor('fits', '^1'),
        asksFor('moved', '^2', 'other'),
        asksFor('lost', '^2'),
      ],
    },
    old: { from: 'npm' },
    fits: { from: 'npm' },
    moved: { from: 'npm' },
  })
  // `old` has 1.0.0 against ^2. `moved` misses ^2 too, but its declaration names the npm package
  // `other`; `lost` is not installed.
  expect(declaredRangesNotMet(project, PackageId.trusted('game'))).toMatchObject([
    { dependency: { packageId: 'old' }, installedVersion: '1.0.0' },
  ])
  expect(declaredRangesNotMet(project, PackageId.trusted('lost'))).toEqual([])
})
