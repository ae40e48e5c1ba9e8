/*
 * Checks whether one given reference property can pair the rows of two mounts. It makes sure that
 * both mounts have a row source, finds the property on the side that holds the reference, and
 * compares the type it refers to with the type of the other side. The first check that fails
 * decides the issue, so with both mounts unavailable the child's is reported.
 */
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import {
  type MountedSite,
  mountedSiteEffectiveProperties,
  mountedSiteRowSourceCoordinate,
} from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { MatchedRowScopeDirection } from '#core/model/resources/master-data/row-selection.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { RowScopeIssue } from './row-scope-issue.ts'

/** Two mounts whose rows a reference pairs. */
export type RowScopeRelation = {
  readonly child: MountedSite
  readonly ancestor: MountedSite
  readonly property: DomainTypeProperty
}

type RowScopeRelationQuestion = {
  readonly bound: ProjectPackage
  readonly child: MountedSite
  readonly ancestor: MountedSite
  readonly direction: MatchedRowScopeDirection
  readonly propertyId: PropertyId
}

export function resolveMasterDataRowScopeRelation({
  bound,
  child,
  ancestor,
  direction,
  propertyId,
}: RowScopeRelationQuestion): Result<RowScopeRelation, RowScopeIssue> {
  if (mountedSiteRowSourceCoordinate(child) === undefined) return Result.failure({ kind: 'childMountUnavailable' })
  if (mountedSiteRowSourceCoordinate(ancestor) === undefined) {
    return Result.failure({ kind: 'ancestorMountUnavailable' })
  }
  // The direction decides who holds the property: with `childRefToAncestor` the child is the owner
  // and the ancestor the target, otherwise the reverse. The success value still names them as
  // child and ancestor.
  const [owner, target] = direction === 'childRefToAncestor' ? [child, ancestor] : [ancestor, child]
  const property = mountedSiteEffectiveProperties(owner).byId.get(propertyId)
  if (property === undefined) return Result.failure({ kind: 'propertyMissing' })
  if (property.type.kind !== 'ref') return Result.failure({ kind: 'notRef' })
  const type = bound.refTargetTypeForProperty(owner, propertyId)
  if (type === undefined) return Result.failure({ kind: 'targetUnresolvable' })
  // Only a site of kind `domainType` has a canonical type to compare, so another kind of target
  // ends in `targetMismatch`.
  const targetType = target.kind === 'domainType' ? target.resolution.canonicalType : undefined
  return targetType !== undefined && PackageTypeKey.equals(targetType, type)
    ? Result.success({ child, ancestor, property })
    : Result.failure({ kind: 'targetMismatch' })
}
