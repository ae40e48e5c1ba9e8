/*
 * Holds a user data resource as a plain readonly record and the functions that query, rewrite,
 * store and restore it. Edits go through withMembers and give a resource back instead of changing
 * the one passed in, which lets the stored form be cached by object identity. Restoring turns
 * unknown JSON into the record field by field; declared bindings may drop out singly, while a
 * failure in another field refuses the whole resource.
 */
import { localTypeIdsOf } from '#core/model/bindings/binding-references.ts'
import { restoreBinding, salvageBindings } from '#core/model/bindings/restore-binding.ts'
import { UserDataProjection, UserDataProjectionBindings } from '#core/model/bindings/user-data/user-data-projection.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { ParentRef } from '#core/model/references/parent-ref.ts'
import { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { withMembers } from '#core/values/collections/collection.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import type { RestoreRejection, SalvagingResult } from '#core/values/errors/restore-rejection.ts'
import {
  type DomainTypeId,
  MasterDataResourceId,
  type PackageId,
  PropertyId,
  UserDataResourceId,
} from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import type { TransformMatcher } from './master-data/program-scopes.ts'
import type { MasterDataResource } from './master-data-resource.ts'

/** Describes the data that each player has of one model. */
export type UserDataResource = {
  readonly id: UserDataResourceId
  readonly location: KvxResourceLocation
  readonly parent: ParentRef<UserDataResourceId>
  /** The master data resource that the data belongs to. */
  readonly linkedMasterResourceId?: MasterDataResourceId
  /** The rows that it describes; without one an ancestor or the linked master tells them. */
  readonly ownMountPath?: MountPath
  readonly declaredBindings: ValueBindingCollection
  /** The flag that tells whether a player has the data. */
  readonly existencePropertyId?: PropertyId
  readonly projectionBindings: UserDataProjectionBindings
}

/**
 * The names that restore passes to its check for a closed object. A field added to toSnapshotDto
 * has to be added here and in restore too, or stored resources will not read back.
 */
const FIELDS = [
  'id',
  'location',
  'parent',
  'ownMountPath',
  'linkedMasterResourceId',
  'existencePropertyId',
  'declaredBindings',
  'projectionBindings',
]

/**
 * Keyed by the resource object itself. This relies on resources never being changed in place: an
 * edited resource is a new object with its own entry. Being weak, the map does not keep an unused
 * resource alive.
 */
const snapshots = new WeakMap<UserDataResource, object>()

/** Tells what players have from master data. */
export const isUserDataResource = (resource: MasterDataResource | UserDataResource): resource is UserDataResource =>
  'projectionBindings' in resource

/**
 * Shares its name with the type, so one import serves as annotation and as namespace.
 */
export const UserDataResource = {
  /** The domain types of its package that it names, as often as it names them. */
  referencedTypeIds({ ownMountPath, declaredBindings, projectionBindings }: UserDataResource): readonly DomainTypeId[] {
    // Projections count by their target mount alone, whereas declared bindings are asked for all
    // their local types below.
    const projected = projectionBindings.toArray().map(({ targetMountPath }) => targetMountPath)
    const mounts = ownMountPath === undefined ? projected : [ownMountPath, ...projected]
    // A mount without a local type adds nothing, and duplicates stay: an own mount and one
    // projection on the same type give its id twice, which callers can use as a count.
    return [
      ...mounts.flatMap((mountPath) => MountPath.localTypeId(mountPath) ?? []),
      ...declaredBindings.toArray().flatMap(localTypeIdsOf),
    ]
  },

  // Counts entries, not bindings: one transformDecode binding with three entries, two of them
  // matching, gives 2. Other kinds of bindings are skipped.
  countTransformReferences: ({ declaredBindings }: UserDataResource, matches: TransformMatcher): number =>
    declaredBindings
      .filterByKind('transformDecode')
      .flatMap(({ entries }) => entries)
      .filter(({ target }) => matches(target.transformPackageId, target.transformId)).length,

  // The guard keeps an absent mount absent. When no member changes, the resource itself comes
  // back, so callers can detect a rename without effect by identity.
  renamePackageId: (resource: UserDataResource, oldId: PackageId, newId: PackageId): UserDataResource =>
    withMembers(resource, {
      ownMountPath: resource.ownMountPath && MountPath.renamePackageId(resource.ownMountPath, oldId, newId),
      declaredBindings: resource.declaredBindings.renamePackageId(oldId, newId),
      projectionBindings: resource.projectionBindings.renamePackageId(oldId, newId),
    }),

  /** Without what it reads and writes of a deleted type; the mount stays. */
  withClearedLocalTypeRefs: (resource: UserDataResource, typeId: DomainTypeId): UserDataResource =>
    withMembers(resource, {
      declaredBindings: resource.declaredBindings.withClearedLocalTypeRefs(typeId),
      projectionBindings: resource.projectionBindings.withClearedLocalTypeRefs(typeId),
    }),

  /** The stored form, the same object for the same resource. */
  toSnapshotDto: (resource: UserDataResource): object =>
    cachedCompute(snapshots, resource, () => {
      const { id, location, parent, ownMountPath, linkedMasterResourceId, existencePropertyId } = resource
      const { declaredBindings, projectionBindings } = resource
      // The order of the keys is part of the stored text. Absent optional fields and an empty list
      // of projections are left out, but declared bindings are written even when there are none.
      return {
        id,
        location,
        parent,
        ...(ownMountPath === undefined ? {} : { ownMountPath }),
        ...(linkedMasterResourceId === undefined ? {} : { linkedMasterResourceId }),
        ...(existencePropertyId === undefined ? {} : { existencePropertyId }),
        declaredBindings: declaredBindings.toArray(),
        ...(projectionBindings.isEmpty ? {} : { projectionBindings: projectionBindings.toArray() }),
      }
    }),

  /** Leaves bindings out that cannot be restored, and tells them beside the resource. A stored root needs no parent. */
  restore(json: unknown): SalvagingResult<UserDataResource> {
    const refusal = RestoreError.unlessClosedObject(json, 'user data resource', FIELDS)
    if (refusal) return refusal
    const fields = RestoreError.fieldsOf(json)
    // Filled by salvageBindings while the fields are combined below, so it is complete only after
    // that.
    const rejections: RestoreRejection[] = []
    const resource = Result.combine({
      id: () => RestoreError.parseAt(['id'], fields.id, UserDataResourceId),
      location: () => RestoreError.at(['location'], KvxResourceLocation.restore(fields.location)),
      parent: () => RestoreError.at(['parent'], ParentRef.restore(fields.parent, UserDataResourceId)),
      ownMountPath: () => RestoreError.optionalAt(['ownMountPath'], fields.ownMountPath, MountPath.restore),
      linkedMasterResourceId: () =>
        RestoreError.optionalParseAt(['linkedMasterResourceId'], fields.linkedMasterResourceId, MasterDataResourceId),
      existencePropertyId: () =>
        RestoreError.optionalParseAt(['existencePropertyId'], fields.existencePropertyId, PropertyId),
      declaredBindings: () =>
        Result.map(
          salvageBindings(['declaredBindings'], fields.declaredBindings, restoreBinding, rejections),
          ValueBindingCollection.of,
        ),
      // A missing list is accepted here because toSnapshotDto omits an empty one. Unlike declared
      // bindings, projections get no list of rejections: a failure among them fails the whole
      // resource.
      projectionBindings: () =>
        Result.map(
          RestoreError.traverseArray(
            ['projectionBindings'],
            RestoreError.listOrNone(fields.projectionBindings),
            UserDataProjection.restore,
          ),
          UserDataProjectionBindings.of,
        ),
    })
    // On failure the collected rejections are dropped, since there is no resource that they could
    // stand beside.
    return resource.kind === 'failure' ? resource : { ...resource, rejections }
  },
}
