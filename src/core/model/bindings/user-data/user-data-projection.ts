import type { BindingStructuralError } from '#core/model/bindings/checks/structural-error.ts'
import { OrderedBindings } from '#core/model/bindings/ordered-bindings.ts'
import { renameTargetMount, restoreTargetMount } from '#core/model/bindings/target-mount.ts'
import { mapIfChanged } from '#core/values/collections/collection.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { type DomainTypeId, type PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { type DomainTypeMountPath, MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'

type ProjectionTarget = {
  readonly parameterName: KvxPropertyName
  readonly targetMountPath: DomainTypeMountPath
  readonly targetPropertyId: PropertyId
}

/** Tells each row by a flag whether its key stands in a list of the model. */
export type ArrayMembershipProjection = { readonly kind: 'arrayMembership' } & ProjectionTarget & {
    readonly targetKeyPropertyId: PropertyId
  }

/** Reads a key of the model back into a property. */
export type KeyProjection = { readonly kind: 'keyProjection' } & ProjectionTarget

/** Projects a parameter of a user data model back into domain properties. */
export type UserDataProjection = ArrayMembershipProjection | KeyProjection

/** In the order in which they are reported and replaced. */
const KINDS = ['arrayMembership', 'keyProjection'] as const

export type UserDataProjectionKind = (typeof KINDS)[number]

const FIELDS: Readonly<Record<UserDataProjectionKind, readonly string[]>> = {
  arrayMembership: ['parameterName', 'targetMountPath', 'targetKeyPropertyId', 'targetPropertyId'],
  keyProjection: ['parameterName', 'targetMountPath', 'targetPropertyId'],
}

export const UserDataProjection = {
  targetsLocalType: ({ targetMountPath }: UserDataProjection, typeId: DomainTypeId): boolean =>
    MountPath.localTypeId(targetMountPath) === typeId,

  restore(json: unknown): Result<UserDataProjection, RestoreError> {
    const refusal = RestoreError.unlessTaggedObject(json, 'user-data projection', FIELDS, 'projection kind')
    if (refusal) return refusal
    const fields = RestoreError.fieldsOf(json)
    const parameterName = () => RestoreError.parseAt(['parameterName'], fields.parameterName, KvxPropertyName)
    const targetMountPath = () => restoreTargetMount(fields)
    const targetPropertyId = () => RestoreError.parseAt(['targetPropertyId'], fields.targetPropertyId, PropertyId)
    if (fields.kind === 'keyProjection') {
      return Result.map(Result.combine({ parameterName, targetMountPath, targetPropertyId }), (restored) => ({
        kind: 'keyProjection',
        ...restored,
      }))
    }
    const targetKeyPropertyId = () =>
      RestoreError.parseAt(['targetKeyPropertyId'], fields.targetKeyPropertyId, PropertyId)
    return Result.map(
      Result.combine({ parameterName, targetMountPath, targetKeyPropertyId, targetPropertyId }),
      (restored) => ({ kind: 'arrayMembership', ...restored }),
    )
  },
}

type ProjectionOf<Kind extends UserDataProjectionKind> = Extract<UserDataProjection, { readonly kind: Kind }>

/** The projections of one user data resource, in their order. */
export class UserDataProjectionBindings extends OrderedBindings<UserDataProjection> {
  static readonly #empty = new UserDataProjectionBindings([])

  static empty(): UserDataProjectionBindings {
    return UserDataProjectionBindings.#empty
  }

  static of(projections: readonly UserDataProjection[]): UserDataProjectionBindings {
    return projections.length === 0 ? UserDataProjectionBindings.#empty : new UserDataProjectionBindings(projections)
  }

  ofKind<Kind extends UserDataProjectionKind>(kind: Kind): readonly ProjectionOf<Kind>[] {
    return this.itemsOfKind(kind)
  }

  /** The parameters that several projections of the kind name, with their number, in the order of their first one. */
  duplicateParameterCounts(kind: UserDataProjectionKind): ReadonlyMap<KvxPropertyName, number> {
    const byName = Map.groupBy(this.ofKind(kind), ({ parameterName }) => parameterName)
    return new Map(
      Array.from(byName, ([name, { length }]): [KvxPropertyName, number] => [name, length]).filter(
        ([, count]) => count > 1,
      ),
    )
  }

  /** Parameters that several projections of one kind name. */
  collectStructuralErrors(): readonly BindingStructuralError[] {
    return KINDS.flatMap((kind) =>
      Array.from(this.duplicateParameterCounts(kind).keys(), (parameterName) => ({
        code: 'duplicateBindingParameterName' as const,
        parameterName,
      })),
    )
  }

  renamePackageId(oldId: PackageId, newId: PackageId): UserDataProjectionBindings {
    const renamed = mapIfChanged(this.items, (projection) => renameTargetMount(projection, oldId, newId))
    return renamed === this.items ? this : UserDataProjectionBindings.of(renamed)
  }

  /** Without the projections into a deleted type of their package. */
  withClearedLocalTypeRefs(typeId: DomainTypeId): UserDataProjectionBindings {
    const kept = this.items.filter((projection) => !UserDataProjection.targetsLocalType(projection, typeId))
    return kept.length === this.size ? this : UserDataProjectionBindings.of(kept)
  }
}
