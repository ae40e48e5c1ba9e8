import type { KeyProjection } from '#core/model/bindings/user-data/user-data-projection.ts'
import { resolveUserDataMountContext } from '#core/model/bound-resources/user-data-mounts.ts'
import { mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { ResourceBindingWrite } from '#core/rows/binding-access/access-records.ts'
import { type BindingAccessContext, ezRefuses } from '#core/rows/binding-access/loader-model.ts'
import { mountScopeShapeOf } from '#core/rows/binding-analysis/sources/mount-shape.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { isAssignable } from './field-assignment.ts'
import { type OwnModel, ownModelWrite } from './own-model.ts'

/** Why a key of a player's record cannot be read back into the row that generated code fills. */
type KeyProjectionSourceIssue =
  | 'mountPathUnresolvable'
  /** The target is a property of other rows than those of the resource. */
  | 'projectionMountMismatch'
  | 'propertyMissing'
  | 'targetUnresolvable'
  | 'differentRoot'

/** `rowCoordinate` is that of the filled rows, absent when they are not known. */
export function keyProjectionSourceIssue(
  { targetMountPath, targetPropertyId }: KeyProjection,
  resource: UserDataResource,
  bound: ProjectPackage,
  rowCoordinate: RowSourceCoordinate | undefined,
): KeyProjectionSourceIssue | undefined {
  const { effectiveTypeMount } = resolveUserDataMountContext(bound.pkg.structure, resource)
  const rootKey = effectiveTypeMount && bound.mountRootKey(effectiveTypeMount)
  const target = bound.resolveMountPathToTypeResolution(targetMountPath)
  const type = target?.resolution.canonicalType
  if (effectiveTypeMount === undefined || rootKey === undefined || target === undefined || type === undefined) {
    return 'mountPathUnresolvable'
  }
  const targetRows: RowSourceCoordinate = { kind: 'ordinary', type }
  if (rootKey !== RowSourceCoordinate.key(targetRows)) return 'projectionMountMismatch'
  if (!target.resolution.resolved.effectiveProperties.byId.has(targetPropertyId)) return 'propertyMissing'
  const propertyKey = bound.mountPropertyKey(targetMountPath, targetPropertyId)
  if (propertyKey === undefined || propertyKey !== bound.mountPropertyKey(effectiveTypeMount, targetPropertyId)) {
    return 'projectionMountMismatch'
  }
  if (rowCoordinate === undefined) return 'targetUnresolvable'
  return RowSourceCoordinate.equals(rowCoordinate, targetRows) ? undefined : 'differentRoot'
}

export function keyProjectionWrite(
  { bound }: BindingAccessContext,
  resource: UserDataResource,
  ownModel: OwnModel,
  { binding, isDuplicated }: { readonly binding: KeyProjection; readonly isDuplicated: boolean },
): ResourceBindingWrite {
  const { parameterName, targetMountPath: mountPath, targetPropertyId: propertyId } = binding
  return ownModelWrite(
    ownModel,
    { writer: { kind: 'projection', binding }, propertyId, storedTarget: { mountPath, propertyId } },
    (site) => {
      const property = mountedSiteEffectiveProperties(site).byId.get(propertyId)
      if (isDuplicated || property === undefined || !isAssignable(property)) return false
      return keyProjectionSourceIssue(binding, resource, bound, mountScopeShapeOf(site)?.coordinate) === undefined
    },
    (described) =>
      described.model.getProperty(parameterName)?.isCurrentUser === true ||
      ezRefuses(described, BindingParameterPath.trusted(parameterName)),
  )
}
