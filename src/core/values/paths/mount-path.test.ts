/*
 * Checks that a refused mount path tells where the bad field lies, and that renaming a package
 * reaches the host but rebuilds nothing without need.
 */
import { expect, test } from 'vitest'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { MountPath } from './mount-path.ts'

const typeId = DomainTypeId.trusted('dt_1')
const list = PropertyId.trusted('prop_1')
const [old, renamed] = [PackageId.trusted('old'), PackageId.trusted('new')]
const local = MountPath.local(typeId)
const elements = MountPath.inlineElement(MountPath.dependency(old, typeId), [list])

// A host is restored as a domain type path, whose kinds are `local` and `dependency`, so inline
// elements as host fail at the host's `kind`.
test.each([
  ['an empty property path', { ...elements, propertyPath: [] }, ['propertyPath']],
  ['inline elements as host', { ...elements, host: elements }, ['host', 'kind']],
  ['a wrong type id', { ...elements, host: { ...local, typeId: 'a b' } }, ['host', 'typeId']],
])('%s is refused', (_, json, path) => {
  expect(MountPath.restore(json)).toMatchObject({ kind: 'failure', error: { path } })
})

test('a package is renamed also in the host, and a path that does not name it stays the same object', () => {
  const path = MountPath.renamePackageId(elements, old, renamed)
  expect(path).toEqual(MountPath.inlineElement(MountPath.dependency(renamed, typeId), [list]))
  expect(MountPath.equals(path, elements)).toBe(false)
  // `toBe` compares identity: a local path names no package, and the renamed path no longer names
  // `old`.
  expect(MountPath.renamePackageId(local, old, renamed)).toBe(local)
  expect(MountPath.renamePackageId(path, old, renamed)).toBe(path)
})
