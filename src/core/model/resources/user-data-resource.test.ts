/*
 * Checks how a user data resource is written, read, renamed and cleared. The resources come from
 * shared stored fixtures, and comparing the stored text also pins the order of its fields. The
 * later tests show what may be lost: a binding that cannot be read, and bindings aimed at a
 * deleted type.
 */
import { expect, test } from 'vitest'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { STORED_BINDINGS, STORED_PROJECTIONS } from '#fixtures/stored-bindings.ts'
import { STORED_USER_DATA, userDataResource } from '#fixtures/stored-resources.ts'
import { UserDataResource } from './user-data-resource.ts'

const full = userDataResource('items', STORED_USER_DATA)
const stored = (resource: UserDataResource) => JSON.stringify(UserDataResource.toSnapshotDto(resource))

test('a resource survives its stored form, and a new package id reaches every place of it', () => {
  expect(stored(full)).toBe(JSON.stringify(STORED_USER_DATA))
  const [base, renamed] = [PackageId.trusted('base'), PackageId.trusted('renamed')]
  const moved = UserDataResource.renamePackageId(full, base, renamed)
  // The quotes in the search text limit the replacement to whole strings, so an id inside a longer
  // text would not count as renamed.
  expect(stored(moved)).toBe(JSON.stringify(STORED_USER_DATA).replaceAll('"base"', '"renamed"'))
  // With no "base" left, the very same object must come back, not an equal copy.
  expect(UserDataResource.renamePackageId(moved, base, renamed)).toBe(moved)
})

test('a binding that cannot be restored is left out and named', () => {
  // The empty object at index 0 fails and the valid binding stays, hence size 1 and one rejection.
  const restored = UserDataResource.restore({ ...STORED_USER_DATA, declaredBindings: [{}, STORED_BINDINGS.zuqRef] })
  expect(restored).toMatchObject({
    value: { declaredBindings: { size: 1 } },
    rejections: [{ path: ['declaredBindings', 0], element: {} }],
  })
})

test('a deleted type takes along the decoders and projections that fill it', () => {
  const targetMountPath = { kind: 'local', typeId: 'dt_Item' }
  const resource = userDataResource('items', {
    ownMountPath: targetMountPath,
    existencePropertyId: PropertyId.trusted('prop_owned'),
    declaredBindings: [{ ...STORED_BINDINGS.modelArrayDecode, targetMountPath }],
    projectionBindings: [{ ...STORED_PROJECTIONS.keyProjection, targetMountPath }],
  })
  const cleared = UserDataResource.withClearedLocalTypeRefs(resource, DomainTypeId.trusted('dt_Item'))
  expect(cleared).toMatchObject({ ownMountPath: targetMountPath, existencePropertyId: 'prop_owned' })
  expect([cleared.declaredBindings.size, cleared.projectionBindings.size]).toEqual([0, 0])
})
