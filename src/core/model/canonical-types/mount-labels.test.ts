import { expect, test } from 'vitest'
import { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import { projectSnapshotReaderFor } from '#core/model/compiled-types/project-snapshot-reader.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { mountPathOf } from '#fixtures/short-form/references.ts'
import { resolveDiagnosticMountLabel, resolveMountPathLabel } from './mount-labels.ts'

const rewards = { elements: { parts: { elements: { count: 'int32' } } } }
const project = buildProject({
  base: { types: { Item: { properties: { rewards } } } },
  game: { on: ['base'], types: { Quest: { properties: { rewards } } } },
})

test.each([
  ['game', 'Quest', [undefined, 'Quest']],
  ['game', 'base.Item', ['base', 'Item']],
  ['game', 'gone.Item', [undefined, undefined]],
  ['gone', 'Quest', [undefined, undefined]],
  ['game', 'base.Item/rewards/parts', ['base', 'Item', 'rewards', 'parts']],
  ['game', 'Quest/gone/parts', [undefined, 'Quest', undefined, undefined]],
])('seen from %s, the mount %s has the names of all that is there', (packageId, reference, names) => {
  const mountPath = Result.unwrap(MountPath.restore(mountPathOf(reference)))
  const { firstHop, type, properties } = resolveMountPathLabel(mountPath, PackageId.trusted(packageId), project)
  expect([firstHop?.name, type.name, ...properties.map(({ name }) => name)]).toEqual(names)
})

test.each([
  ['base.Item', { kind: 'ordinary', label: { kind: 'resolved', name: 'Item' } }],
  ['gone.Item', { kind: 'ordinary', label: { kind: 'unresolved', typeId: 'dt_Item' } }],
  ['Quest/rewards/parts', { kind: 'inlineElement', hostLabel: { name: 'Quest' }, schemaName: 'Parts' }],
  ['Quest/gone', { kind: 'inlineElement', hostLabel: { name: 'Quest' }, schemaName: undefined }],
])('findings call the mount %s by its type and the elements of its list', (reference, label) => {
  const scope = PackageReadScope.of(
    requirePackage(project, PackageId.trusted('game')),
    projectSnapshotReaderFor(project),
  )
  expect(resolveDiagnosticMountLabel(Result.unwrap(MountPath.restore(mountPathOf(reference))), scope)).toMatchObject(
    label,
  )
})
