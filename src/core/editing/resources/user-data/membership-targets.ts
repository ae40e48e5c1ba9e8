import type { ArrayMembershipProjection } from '#core/model/bindings/user-data/user-data-projection.ts'
import { UserDataProjectionBindings } from '#core/model/bindings/user-data/user-data-projection.ts'
import { bindMasterDataResource } from '#core/model/bound-resources/bound-resources.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { mountedBindableProperties } from '#core/rows/binding-analysis/sources/mount-shape.ts'
import {
  evaluateArrayMemberships,
  type MembershipQuestion,
} from '#core/transforms/binding-checks/memberships/array-memberships.ts'
import { eligibleMembershipDescendants } from '#core/transforms/binding-checks/memberships/membership-sections.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { type LocalMountPath, MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { changeableProperties } from './player-rows.ts'

/** A flag that can tell each row whether its key stands in a player's list. */
export type OfferedMembership = {
  readonly projection: ArrayMembershipProjection
  readonly typeName: DomainTypeName
  readonly property: DomainTypeProperty
}

/**
 * The flags of all rows that the master data of the resource sends, itself or below it. The key is the one by which the
 * backend knows the rows, so that nobody has to choose it.
 */
export function membershipTargets(
  question: MembershipQuestion,
  parameterName: KvxPropertyName,
): readonly OfferedMembership[] {
  const offered = sentTypes(question).flatMap((targetMountPath) => flagsOf(targetMountPath, parameterName, question))
  const projectionBindings = UserDataProjectionBindings.of(offered.map(({ projection }) => projection))
  const tried = { ...question, resource: { ...question.resource, projectionBindings } }
  const evaluations = Result.valueOrUndefined(evaluateArrayMemberships(tried))
  const fitting = offered.filter(({ projection }) => evaluations?.get(projection)?.status === 'valid')
  return [...Map.groupBy(fitting, ({ property }) => property).values()].flatMap(([first]) => first ?? [])
}

function sentTypes({ bound, catalog, resource }: MembershipQuestion): readonly LocalMountPath[] {
  const { structure } = bound.pkg
  const master = resource.linkedMasterResourceId && structure.masterDataResources.get(resource.linkedMasterResourceId)
  if (master === undefined) return []
  const root = bindMasterDataResource(structure, master)
  const below = Result.valueOrUndefined(eligibleMembershipDescendants(catalog, root)) ?? []
  const mounts = [root, ...below].flatMap((sender) => {
    const mountPath = sender.effectiveMountPath()
    return mountPath?.kind === 'local' ? [mountPath] : []
  })
  return [...new Map(mounts.map((mountPath) => [MountPath.toResolutionKey(mountPath), mountPath])).values()]
}

function flagsOf(
  targetMountPath: LocalMountPath,
  parameterName: KvxPropertyName,
  { bound, resource }: MembershipQuestion,
): readonly OfferedMembership[] {
  const site = bound.resolveMountPathToSite(targetMountPath)
  if (site === undefined) return []
  const { properties, sourceTypeName: typeName } = mountedBindableProperties(site)
  const keys = properties.ordered.filter(({ type }) => type.kind === 'primitive' && !PropertyType.isBoolPrimitive(type))
  return changeableProperties(properties.ordered)
    .filter(({ id, type }) => PropertyType.isBoolPrimitive(type) && id !== resource.existencePropertyId)
    .flatMap((property) =>
      keys.map(({ id: targetKeyPropertyId }) => ({
        projection: {
          kind: 'arrayMembership' as const,
          parameterName,
          targetMountPath,
          targetKeyPropertyId,
          targetPropertyId: property.id,
        },
        typeName,
        property,
      })),
    )
}
