import { TransformTarget } from '#core/model/bindings/transform-invocation.ts'
import type { ActionTransformUsage } from '#core/model/package-sources/package-error.ts'
import type { TransformMatcher } from '#core/model/resources/master-data/program-scopes.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { ActionTransformId } from '#core/values/names/identifiers.ts'
import type { PackageStructure } from './package.ts'

export type ActionTransformReferences = Readonly<Record<ActionTransformUsage | 'total', number>>

/** How often the package refers to the transforms that match; what the excluded one refers to does not count. */
export function countActionTransformReferences(
  { masterDataResources, userDataResources, actionTransforms, domainTypes }: PackageStructure,
  matches: TransformMatcher,
  excludedTransformId?: ActionTransformId,
): ActionTransformReferences {
  const isReferred = (target: TransformTarget) =>
    TransformTarget.isSelected(target) && matches(target.transformPackageId, target.transformId)
  const resourceBinding =
    sum(masterDataResources, (resource) => MasterDataResource.countTransformReferences(resource, matches)) +
    sum(userDataResources, (resource) => UserDataResource.countTransformReferences(resource, matches))
  const delegation = sum(actionTransforms, ({ id, outputs }) =>
    id === excludedTransformId
      ? 0
      : outputs.filter((output) => output.kind === 'delegation' && isReferred(output.invocation.target)).length,
  )
  const domainType = sum(
    domainTypes.getOverlayTypes(),
    ({ actionPropertyTransforms }) =>
      actionPropertyTransforms.invocations().filter(({ target }) => isReferred(target)).length,
  )
  return { resourceBinding, delegation, domainType, total: resourceBinding + delegation + domainType }
}

function sum<T>(items: Iterable<T>, count: (item: T) => number): number {
  let total = 0
  for (const item of items) total += count(item)
  return total
}
