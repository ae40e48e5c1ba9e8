import type { GradedCellError } from '#core/rows/checks/cell-causes.ts'
import { subjectOfRows } from '#core/rows/checks/finding-place.ts'
import { writerViewsOf } from '#core/rows/composition/writer-views.ts'
import { masterDataPropertyReads } from '#core/transforms/resource-facts/property-usages.ts'
import { cachedInstanceValidation } from '#core/validation/instances/instance-validation.ts'
import { type CheckedPackage, type Fault, NO_FAULTS } from '#core/validation/packages/findings.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { TypeIssue } from './type-issues.ts'
import { storedRowTypes } from './unsent-rows.ts'

type AbsentMembers = Extract<TypeIssue, { readonly kind: 'valuesOfAbsentMembers' }>

const faultsOfErrors = new WeakChainCache<readonly Fault[]>()

/**
 * Values in elements that no declaration describes any more, once for each list of a type. Its rows point there: a
 * deployment refuses them all.
 */
export function absentMemberFaults({ bound, catalog }: CheckedPackage): readonly Fault[] {
  const { project, pkg } = bound
  const found = storedRowTypes(bound).map((type) => {
    const { errors } = cachedInstanceValidation({ project, catalog, pkg, type })
    return cachedComputeWeakChain(faultsOfErrors, [project.structure, errors], '', () => {
      const issues = absentMembersIn(errors)
      if (issues.length === 0) return NO_FAULTS
      const subject = subjectOfRows(bound, type)
      const isRead = masterDataPropertyReads(project, type, [...project])
      const view = writerViewsOf(project, type).resolutionOf(pkg.id)
      const properties = view.kind === 'resolved' ? view.resolution.resolved.effectiveProperties.byId : undefined
      return issues.map((source): Fault => {
        const [list] = source.propertyPath.flatMap((propertyId) => properties?.get(propertyId) ?? [])
        const tier = list !== undefined && isRead(list) ? 'error' : 'warning'
        return { family: 'typeIssue', subject, tier, source }
      })
    })
  })
  const faulty = found.filter((faults) => faults.length > 0)
  return faulty.length === 0 ? NO_FAULTS : cachedComputeWeakChain(faultsOfErrors, faulty, '', () => faulty.flat())
}

/** For each list, in the order in which its elements are met. */
function absentMembersIn(errors: readonly GradedCellError[]): readonly AbsentMembers[] {
  const found = errors.flatMap(({ cause, element, instanceId }) =>
    cause.kind === 'elementUnknownProperty' && element !== undefined
      ? [{ key: cause.key, path: element.path, instanceId }]
      : [],
  )
  const byList = Map.groupBy(found, ({ path }) => path.map(({ listPropertyId }) => listPropertyId).join('/'))
  return Array.from(byList.values()).flatMap((ofList): readonly AbsentMembers[] => {
    const [first] = ofList
    if (first === undefined) return []
    const byKey = Map.groupBy(ofList, ({ key }) => key)
    return [
      {
        kind: 'valuesOfAbsentMembers',
        propertyPath: first.path.map(({ listPropertyId }) => listPropertyId),
        propertyNames: first.path.map(({ listPropertyName }) => listPropertyName),
        members: Array.from(byKey, ([key, ofKey]) => ({
          key,
          inRows: [...new Set(ofKey.map(({ instanceId }) => instanceId))],
        })),
      },
    ]
  })
}
