/*
 * Analyses the release of `gems` in small projects, with at least one row for each kind of answer.
 * Where `gems` comes from picks the branch: kept in the project directory it gives a persisted
 * kind, installed it is judged by the declarations that lead to it.
 */
import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { analyzeInstalledPackageRelease } from './installed-release.ts'

/**
 * Npm packages lie outside the project directory, so these rows get past the persisted kinds.
 */
const installed = { from: 'npm' } as const

// One read-only dependent empties the whole list of editable ones, even though `game` could let
// go. `shop` is no declaring package, so the search passes through it and the declaration of
// `shop` in `game` counts too, while `base` leads nowhere. `quests` is a declaring package, so the
// search stops there and `game` is not listed.
test.each<[string, ShortProject, object]>([
  ['one that is not there', { game: {} }, { kind: 'absent' }],
  ['a feature package', { gems: { from: 'bundled' } }, { kind: 'persistedReadOnly' }],
  [
    'an own one that others can let go',
    { quests: { on: ['gems'] }, game: { on: ['gems'] }, gems: {} },
    { kind: 'persistedLocal', editableDeclaringPackageIds: ['game', 'quests'] },
  ],
  [
    'an own one that a read-only package needs',
    { game: { on: ['gems'] }, feature: { from: 'bundled', on: ['gems'] }, gems: {} },
    { kind: 'persistedLocal', editableDeclaringPackageIds: [] },
  ],
  ['one that nobody names', { game: {}, gems: installed }, { kind: 'unreferencedInstalledPackage' }],
  [
    'one that a feature package needs',
    { game: { on: ['gems'] }, feature: { from: 'bundled', on: ['gems'] }, gems: installed },
    { kind: 'keptByReadOnlyPackages', packageIds: ['feature'] },
  ],
  [
    'one that others bring in',
    { game: { on: ['shop', 'gems', 'base'] }, shop: { ...installed, on: ['gems'] }, base: installed, gems: installed },
    {
      kind: 'dependencyDeletions',
      deletions: [
        { targetPackageId: 'game', dependencyPackageId: 'shop' },
        { targetPackageId: 'game', dependencyPackageId: 'gems' },
      ],
    },
  ],
  [
    'one that another own package declares, without what leads to that package',
    { game: { on: ['quests'] }, quests: { on: ['gems'] }, gems: installed },
    { kind: 'dependencyDeletions', deletions: [{ targetPackageId: 'quests', dependencyPackageId: 'gems' }] },
  ],
])('releasing %s', (_, project, expected) => {
  expect(analyzeInstalledPackageRelease(buildProject(project), PackageId.trusted('gems'))).toEqual(expected)
})
