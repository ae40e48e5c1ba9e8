import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { ProjectLockEntry } from './lock-entry.ts'
import type { PackageSource } from './package-source.ts'

const release = { packageId: 'items', version: '1.2.0', integrity: 'sha512-abc' }
const npm = { sourceKind: 'npm', ...release, packageName: '@acme/items', tarballUrl: 'https://registry.test/items.tgz' }
const gitHub = {
  sourceKind: 'github',
  ...release,
  owner: 'acme',
  repo: 'game',
  subdirectory: 'packages/items',
  commitSha: '4f2a',
}
const entryOf = (json: object) => Result.unwrap(ProjectLockEntry.restore(json))

test.each([[npm], [gitHub], [{ ...gitHub, subdirectory: undefined }]])('%j is written as it was read', (json) => {
  expect(JSON.stringify(ProjectLockEntry.toSnapshotDto(entryOf(json)))).toBe(JSON.stringify(json))
})

test.each([
  [{ ...gitHub, owner: 5, repo: '' }, 'owner'],
  [{ ...gitHub, subdirectory: ' ' }, 'subdirectory'],
  [{ ...gitHub, commitSha: undefined }, 'commitSha'],
  [{ ...npm, packageId: 'a b', version: '' }, 'packageId'],
  [{ ...npm, owner: 'acme' }, 'owner'],
  [{ ...npm, sourceKind: 'zip' }, 'sourceKind'],
])('%j is refused at its first faulty field', (json, field) => {
  expect(ProjectLockEntry.restore(json)).toMatchObject({ kind: 'failure', error: { path: [field] } })
})

test('an entry is fetched from the commit that it pins', () => {
  expect(ProjectLockEntry.toRemoteLocator(entryOf(gitHub))).toStrictEqual({
    kind: 'github',
    owner: 'acme',
    repo: 'game',
    subdirectory: 'packages/items',
    commitSha: '4f2a',
  })
  expect(ProjectLockEntry.toRemoteLocator(entryOf(npm))).toEqual({ kind: 'npm', packageName: '@acme/items' })
})

test('an entry belongs to the source that its package is declared with', () => {
  const sources: PackageSource[] = [
    { kind: 'npm', packageName: '@acme/items' },
    { kind: 'github', owner: 'acme', repo: 'game' },
    { kind: 'github', owner: 'other', repo: 'game' },
    { kind: 'project' },
  ]
  const matched = (json: object) =>
    sources.filter((source) => ProjectLockEntry.matchesRemoteSource(entryOf(json), source))
  expect(matched(npm)).toEqual([sources[0]])
  expect(matched(gitHub)).toEqual([sources[1]])
})

test('another version lies in the same place, another folder of the repository does not', () => {
  const newer = entryOf({ ...gitHub, version: '2.0.0', commitSha: '99ab' })
  expect(ProjectLockEntry.sameCoordinates(entryOf(gitHub), newer)).toBe(true)
  expect(ProjectLockEntry.equals(entryOf(gitHub), newer)).toBe(false)
  expect(ProjectLockEntry.equals(entryOf(gitHub), entryOf(gitHub))).toBe(true)
  const moved = entryOf({ ...gitHub, subdirectory: 'items' })
  expect(ProjectLockEntry.sameCoordinates(entryOf(gitHub), moved)).toBe(false)
})
