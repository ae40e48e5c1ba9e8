import { expect, test } from 'vitest'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { FieldPatch } from '#core/values/field-patch.ts'
import { DomainTypeId, PackageId, PropertyId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { STORED_BINDINGS, STORED_PROJECTIONS } from '#fixtures/stored-bindings.ts'
import { STORED_USER_DATA, userDataResource } from '#fixtures/stored-resources.ts'
import { UserDataResource } from './user-data-resource.ts'

const full = userDataResource('items', STORED_USER_DATA)
const stored = (resource: UserDataResource) => JSON.stringify(UserDataResource.toSnapshotDto(resource))

test('a resource survives its stored form, and a new package id reaches every place of it', () => {
  expect(stored(full)).toBe(JSON.stringify(STORED_USER_DATA))
  const [base, renamed] = [PackageId.trusted('base'), PackageId.trusted('renamed')]
  const moved = UserDataResource.renamePackageId(full, base, renamed)
  expect(stored(moved)).toBe(JSON.stringify(STORED_USER_DATA).replaceAll('"base"', '"renamed"'))
  expect(UserDataResource.renamePackageId(moved, base, renamed)).toBe(moved)
})

test('a binding that cannot be restored is left out and named', () => {
  const restored = UserDataResource.restore({ ...STORED_USER_DATA, declaredBindings: [{}, STORED_BINDINGS.zuqRef] })
  expect(restored).toMatchObject({
    value: { declaredBindings: { size: 1 } },
    rejections: [{ path: ['declaredBindings', 0], element: {} }],
  })
})

test('an edit changes what its patch names', () => {
  const { id: resourceId, existencePropertyId } = full
  expect(UserDataResource.updateCandidate(full, {})).toBe(full)
  const edited = UserDataResource.updateCandidateFromDraft(full, {
    resourceId,
    declaredBindings: ValueBindingCollection.empty(),
    projectionUpdates: { keyProjection: [] },
    linkedMasterResourceId: FieldPatch.clear,
    ownMountPath: FieldPatch.keep,
  })
  expect(edited).toMatchObject({ id: resourceId, ownMountPath: full.ownMountPath, existencePropertyId })
  expect(edited.linkedMasterResourceId).toBeUndefined()
  expect(edited.projectionBindings.toArray()).toEqual([STORED_PROJECTIONS.arrayMembership])
  const other = UserDataResourceId.trusted('ud_other')
  expect(() => UserDataResource.updateCandidateFromDraft(full, { resourceId: other })).toThrow(
    'Invariant violation: An update draft must target this resource',
  )
})

test('a created resource starts with the projections of its draft', () => {
  const { id, location, parent, declaredBindings, projectionBindings } = full
  const projectionUpdates = { keyProjection: projectionBindings.ofKind('keyProjection') }
  const created = UserDataResource.draftFromCreate({
    resourceId: id,
    location,
    parent,
    declaredBindings,
    projectionUpdates,
  })
  expect(created.projectionBindings.toArray()).toEqual([STORED_PROJECTIONS.keyProjection])
})

test('an old fault stays savable, a further one does not', () => {
  const { keyProjection } = STORED_PROJECTIONS
  const withProjections = (count: number) =>
    userDataResource('items', { projectionBindings: Array.from({ length: count }, () => keyProjection) })
  expect(UserDataResource.admitUpdate(withProjections(2), withProjections(2))).toMatchObject({ kind: 'success' })
  expect(UserDataResource.admitUpdate(withProjections(2), withProjections(3))).toEqual({
    kind: 'failure',
    error: {
      kind: 'invalidResourceStructure',
      errors: [{ code: 'duplicateBindingParameterName', parameterName: 'itemName' }],
    },
  })
  expect(() => UserDataResource.admitUpdate(full, userDataResource('other'))).toThrow('must keep the resource identity')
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
