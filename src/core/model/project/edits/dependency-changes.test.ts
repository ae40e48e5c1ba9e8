/*
 * Checks which cause is given for a circle that an installation closes, and which missing
 * dependencies count as new. The tests build a project before and one after the edit from short
 * descriptions and compare the two; the added dependency is the same in all circle tests, from
 * `game` to `shop`.
 */
import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import {
  detectNewDependenciesNotInProject,
  detectNewDependencyCycle,
  newDependencyCycleToApplicationError,
} from './dependency-changes.ts'

const edge = { packageId: PackageId.trusted('game'), dependencyPackageId: PackageId.trusted('shop') }

// In the second row `game` named `shop` before `shop` was there, so only the content of `shop`
// closes the circle. In the third the circle is a → b → a, which does not contain the added edge.
test.each<[string, ShortProject, ShortProject]>([
  ['newDependency', { game: {}, shop: { on: ['game'] } }, { game: { on: ['shop'] }, shop: { on: ['game'] } }],
  ['installedContents', { game: { on: ['shop'] } }, { game: { on: ['shop'] }, shop: { on: ['game'] } }],
  [
    'broughtDependencies',
    { game: {} },
    { game: { on: ['shop'] }, shop: { on: ['a'] }, a: { on: ['b'] }, b: { on: ['a'] } },
  ],
])('a circle is closed by %s', (cause, before, after) => {
  const found = detectNewDependencyCycle(buildProject(before), buildProject(after), edge)
  expect(found?.cause).toBe(cause)
  expect(found && newDependencyCycleToApplicationError(found, edge)).toMatchObject({
    code: 'packageInstall.dependencyClosesCycle',
    context: { package: 'game', dependencyPackageId: 'shop' },
    detail: { kind: 'dependencyCycleCause', cause },
  })
})

test('a circle that was there before is none of the installation', () => {
  const project = buildProject({ game: { on: ['shop'] }, shop: { on: ['game'] } })
  expect(detectNewDependencyCycle(project, project, edge)).toBeUndefined()
})

test('dependencies that went missing are told by who declares them', () => {
  // `lost` was missing before, so it is left out even for `quests`, which newly declares it.
  const before = buildProject({ game: { on: ['lost'] }, shop: {}, gems: {} })
  const after = buildProject({ game: { on: ['lost', 'gems', 'shop'] }, quests: { on: ['lost', 'shop'] } })
  const found = detectNewDependenciesNotInProject(before, after)
  expect(
    found.map(({ dependentName, dependencies }) => [dependentName, dependencies.map((to) => to.packageId)]),
  ).toEqual([
    ['game', ['gems', 'shop']],
    ['quests', ['shop']],
  ])
})
