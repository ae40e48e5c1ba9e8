/*
 * Checks that a project and its lock entries survive the way to plain data and back, and that a
 * failure says where it lies. The same two-package description serves the round trip and, through
 * its stored `base`, the failure cases.
 */
import { expect, test } from 'vitest'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject, storedPackage } from '#fixtures/project-builder.ts'
import { ProjectSnapshotCodec, restoreProjectSnapshot, toProjectSnapshotDto } from './project-snapshot-codec.ts'

const short = {
  base: { types: { Item: { properties: { price: 'int32' } } }, rows: { Item: { sword: { price: 5 } } } },
  event: { on: ['base'], overlays: { Item: { of: 'base.Item' } }, changes: { 'base.Item': { sword: 'hidden' } } },
} as const

test('a project crosses without loss', () => {
  const snapshot = toProjectSnapshotDto(buildProject(short, 'Studio.Game'))
  // The detour through JSON text proves that the snapshot holds plain data only.
  const restored = restoreProjectSnapshot(JSON.parse(JSON.stringify(snapshot)))
  expect(restored).toMatchObject({ kind: 'success', rejections: [], value: { namespacePrefix: 'Studio.Game' } })
  expect(toProjectSnapshotDto(Result.unwrap(restored))).toEqual(snapshot)
  expect(toProjectSnapshotDto(buildProject({})).namespacePrefix).toBe('')
})

const base = storedPackage('base', short)

// A package is named in the failure once its id and name are both read. A bad id prevents that,
// while a bad version comes later, so `other` is named, with the name it copied from `base`. Two
// packages of one id are each valid alone and clash only when collected, so the path ends at the
// list.
test.each([
  ['an id that is none', { ...base, id: 'a b' }, ['packages', 1, 'id'], undefined],
  [
    'a version that is none',
    { ...base, id: 'other', version: 'new' },
    ['packages', 1, 'version'],
    { packageId: 'other', packageName: 'base' },
  ],
  ['a second package of one id', base, ['packages'], undefined],
])('the failure leads to %s', (_, second, path, pkg) => {
  const restored = restoreProjectSnapshot({ packages: [base, second], namespacePrefix: '' })
  // If the restore succeeded, the left side would be false and the comparison would fail.
  expect(restored.kind === 'failure' && [restored.error.frame.path, restored.error.package]).toEqual([path, pkg])
})

test('lock entries cross and are checked', () => {
  const entry: ProjectLockEntry = {
    sourceKind: 'npm',
    packageId: PackageId.trusted('gems'),
    version: '1.0.0',
    integrity: 'sha512-x',
    packageName: 'gems',
    tarballUrl: 'https://registry.example/gems.tgz',
  }
  const sent = ProjectSnapshotCodec.toHostLockEntries([entry])
  expect(ProjectSnapshotCodec.restoreHostLockEntries(sent)).toEqual(Result.success([entry]))
  // The path starts at the entry's index, since the list itself is the root.
  expect(ProjectSnapshotCodec.restoreHostLockEntries([{ ...entry, version: '' }])).toMatchObject({
    error: { path: [0, 'version'] },
  })
})
