/*
 * Checks which pins survive a save and an edit, which of several pins of one package counts, and
 * when a pin answers a request. The pins are plain entries made by `pinOf`, at 1.0.0 unless told
 * otherwise, and the projects are built to hold or lack their packages.
 */
import { expect, test } from 'vitest'
import type { NpmLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { lockRecordsRequestedArtifact, ProjectLock } from './project-lock.ts'

const pinOf = (id: string, version = '1.0.0'): NpmLockEntry => ({
  sourceKind: 'npm',
  packageId: PackageId.trusted(id),
  packageName: id,
  version,
  integrity: `sha512-${id}`,
  tarballUrl: `https://registry.example/${id}.tgz`,
})
const [gems, shop, core] = [pinOf('gems'), pinOf('shop'), pinOf('core')]
const installed = { gems: { from: 'npm' }, shop: { from: 'npm' } } as const

test('a save keeps the pins of the remote packages that the project holds', () => {
  const project = buildProject({ game: { on: ['gems', 'shop'] }, ...installed })
  // The project has no `core`, so its pin goes; `shop` is there without a pin and is reported.
  expect(ProjectLock.planForSave(project, [gems, core])).toEqual({
    retainedLockEntries: [gems],
    unpinnedRemotePackageIds: ['shop'],
  })
})

test('without network a save keeps the pins of all that a missing package may bring in', () => {
  const project = buildProject({ game: { on: ['gems', 'lost'] }, ...installed })
  // `lost` is declared but missing, so the pin of `core` stays: `lost` might need it.
  expect(ProjectLock.planForSave(project, [gems, core]).retainedLockEntries).toEqual([gems, core])
})

test('an edit drops the pins of what it took out, and new pins replace old ones', () => {
  const before = buildProject({ game: {}, ...installed })
  const after = buildProject({ game: {}, gems: { from: 'npm' } })
  const lockEntries = [gems, shop, core]
  // An edit that changes no pin hands back the same array, so callers can compare by identity.
  expect(ProjectLock.entriesAfterEdit({ before, after: before, lockEntries })).toBe(lockEntries)
  // `shop` was there before and is gone after, so its pin goes. `core` was in neither project, so
  // the edit did not take it out and its pin stays.
  expect(ProjectLock.entriesAfterEdit({ before, after, lockEntries })).toEqual([gems, core])
  const newer = pinOf('gems', '1.1.0')
  const newLockEntries = [newer, pinOf('shop', '1.1.0')]
  // The new pin of `shop` is ignored because the edited project lacks `shop`. The new pin of
  // `gems` goes behind the kept ones instead of into the old place.
  expect(ProjectLock.entriesAfterEdit({ before, after, lockEntries, newLockEntries })).toEqual([core, newer])
})

test('of several pins of one package the first counts', () => {
  const merged = [gems, pinOf('gems', '2.0.0')]
  expect(ProjectLock.entryOf(merged, gems.packageId)).toBe(gems)
  // A map keeps the last entry of a key, so the entries have to be reversed first to agree with
  // `entryOf`.
  expect(ProjectLock.entriesByPackageId(merged).get(gems.packageId)).toBe(gems)
  // The search by version looks past the first pin and finds the second.
  expect(ProjectLock.pinsOfVersionAt(merged, { kind: 'npm', packageName: 'gems' }, '2.0.0')).toEqual([merged[1]])
})

test.each([
  [{}, true],
  [{ commitSha: 'c0ffee' }, true],
  [{ commitSha: 'decaf' }, false],
  [{ subdirectory: 'packages/shop' }, false],
  [{ owner: 'other' }, false],
])('a request for %o gets what the entry pins: %s', (wanted, expected) => {
  const place = { owner: 'studio', repo: 'game', subdirectory: 'packages/gems' }
  const { packageId, version, integrity } = gems
  const entry = { sourceKind: 'github', packageId, version, integrity, ...place, commitSha: 'c0ffee' } as const
  // `wanted` is spread last and so overrides the place. Without a commit any pinned commit will
  // do, but another commit, subdirectory or owner is refused.
  expect(lockRecordsRequestedArtifact({ kind: 'github', ...place, ...wanted }, entry)).toBe(expected)
})
