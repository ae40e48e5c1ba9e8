import type { Catalog } from '#core/catalog/catalog.ts'
import { type DomainType, iterateDirectActionReferencedPropertyIds } from '#core/model/domain-types/domain-type.ts'
import { DomainTypeSort } from '#core/model/domain-types/domain-type-sort.ts'
import { IdentitySpec } from '#core/model/domain-types/identity/identity-spec.ts'
import type { InstanceValues } from '#core/model/instances/instance-records.ts'
import { editProjectPackage } from '#core/model/project/edits/project-package-edits.ts'
import type { ProjectEditRefusal } from '#core/model/project/edits/project-revisions.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { enumeratePropertyUsages } from '#core/transforms/resource-facts/property-usages.ts'
import { shownPropertyTarget } from '#core/transforms/resource-facts/shown-property.ts'
import type { PropertyUsageSite } from '#core/transforms/resource-facts/usage-sites.ts'
import { Finding } from '#core/validation/packages/findings.ts'
import { masterDataFaults } from '#core/validation/resources/master-data-checks.ts'
import { subjectOfResource } from '#core/validation/resources/resource-tree-checks.ts'
import { countRowsWithRecord } from '#core/validation/types/record-values.ts'
import { propertyNamesOf } from '#core/values/conditions/condition-evaluation.ts'
import { CoreError, type DuplicateError } from '#core/values/errors/core-error.ts'
import { isStaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { componentsWithProperty } from './component-uses.ts'
import { type ConcernedThings, errorsBeside, isConcerned, namedOnce } from './package-impact.ts'
import { type PropertyToRemove, removePropertyFromPackage } from './remove-property.ts'
import { concernedPackageIds, type TriedDeletion } from './revisions.ts'

/** How something uses a property. A use is undetermined when a mount or a source of it leads nowhere. */
type PropertyUse =
  | 'bindings'
  /** The property ties the rows of a resource to those of one above. */
  | 'mountScopes'
  | 'unresolvedExpressions'
  | 'keySettings'
  /** Whether another property applies to a row depends on it. */
  | 'conditions'
  | 'actionSettings'
  | 'uiComponents'
  | 'undetermined'

/** What of one package uses a property. Rows that hold a value lose it in the property's own package, elsewhere they keep it. */
export type PropertyDeletionUsage = ConcernedThings<PropertyUse> & {
  /** Resources whose rows stand below every parent from then on. */
  readonly spreadRows: readonly Finding[]
}

export type PropertyDeletionImpact = {
  readonly inPackage?: PropertyDeletionUsage
  readonly dependents: readonly PropertyDeletionUsage[]
  /** Of the type whose rows are sorted by the property. */
  readonly sortResetTypeName?: DomainTypeName
}

type DeletedProperty = Omit<PropertyToRemove, 'pkg'> & { readonly catalog: Catalog; readonly packageId: PackageId }

const hasPropertyDeletionImpact = (usage: PropertyDeletionUsage): boolean => isConcerned(usage)

export function analyzePropertyDeletionImpact(
  deleted: DeletedProperty,
): Result<PropertyDeletionImpact, ProjectEditRefusal | DuplicateError> {
  const { project: before, catalog, packageId, typeId, propertyPath, propertyId } = deleted
  const removed = editProjectPackage(before, packageId, (pkg) =>
    removePropertyFromPackage({ project: before, pkg, typeId, propertyPath, propertyId }),
  )
  return Result.flatMap(removed, (after) => {
    const type = before.getPackage(packageId)?.domainTypes.get(typeId)
    const edited = after.getPackage(packageId)?.domainTypes.get(typeId)
    if (type === undefined || edited === undefined) return Result.failure(CoreError.notFound('DomainType', typeId))
    const isSortReset = !DomainTypeSort.equals(type.sort, edited.sort)
    const errorsIn = errorsBeside({ before, after, catalog })
    const ofRows = propertyPath === undefined ? 'valuesOfAbsentProperties' : 'valuesOfAbsentMembers'
    const usages = concernedPackageIds(before, packageId).map((id) => {
      const usage = usageIn(id, deleted)
      return {
        ...usage,
        errors: errorsIn(usage, ({ source }) => 'kind' in source && source.kind === ofRows),
        spreadRows: usage.things.size > 0 ? newSpreadRows({ before, after, catalog }, id) : [],
      }
    })
    const [inPackage, ...dependents] = usages
    return Result.success({
      ...(inPackage !== undefined && hasPropertyDeletionImpact(inPackage) ? { inPackage } : {}),
      dependents: dependents.filter(hasPropertyDeletionImpact),
      ...(isSortReset ? { sortResetTypeName: type.name } : {}),
    })
  })
}

function newSpreadRows({ before, after, catalog }: TriedDeletion, packageId: PackageId): readonly Finding[] {
  const spreadIn = (project: Project) =>
    masterDataFaults({ bound: requirePackage(project, packageId), catalog })
      .filter(({ source }) => 'issue' in source && 'code' in source.issue && source.issue.code === 'listedParents')
      .map(Finding.of)
  const known = new Set(spreadIn(before).map(({ key }) => key))
  return spreadIn(after).filter(({ key }) => !known.has(key))
}

function usageIn(userId: PackageId, deleted: DeletedProperty): ConcernedThings<PropertyUse> {
  const { project, catalog, packageId, typeId, propertyPath = [], propertyId } = deleted
  const user = requirePackage(project, userId)
  const shown = shownPropertyTarget(requirePackage(project, packageId), deleted)
  const sites = shown ? enumeratePropertyUsages(user, catalog, shown.target, shown.property) : []
  const resourcesOf = (isMeant: (site: PropertyUsageSite) => boolean) =>
    sites.filter(isMeant).map((site) => subjectOfResource(userId, site))
  const isDetermined = ({ determination }: PropertyUsageSite) => determination === 'determined'
  const rowType = project.typeIndex.rowTypeOf({ packageId, domainTypeId: typeId })
  const [ownId = propertyId] = propertyPath
  const types = project.typeIndex.declarationsOfCanonicalType(rowType).filter(({ pkg }) => pkg.id === userId)
  const typesThat = (isMeant: (type: (typeof types)[number]['domainType']) => boolean) =>
    types
      .filter(({ domainType }) => isMeant(domainType))
      .map(({ domainType }) => ({ kind: 'domainType', packageId: userId, domainTypeId: domainType.id }) as const)
  // Members of elements are read by the settings of their list alone, which are deleted with them.
  const isOwn = propertyPath.length === 0
  const things = namedOnce<PropertyUse>([
    ['bindings', resourcesOf((site) => site.kind.startsWith('binding') && isDetermined(site))],
    ['mountScopes', resourcesOf((site) => site.kind === 'mountScope' && isDetermined(site))],
    ['unresolvedExpressions', resourcesOf((site) => site.kind === 'expression' && isDetermined(site))],
    [
      'keySettings',
      typesThat((type) => isOwn && IdentitySpec.authored(type).compositeKey?.includes(propertyId) === true),
    ],
    [
      'actionSettings',
      typesThat((type) => isOwn && iterateDirectActionReferencedPropertyIds(type).includes(propertyId)),
    ],
    ['conditions', typesThat((type) => isOwn && hasConditionOn(propertyId, type, user))],
    ['uiComponents', componentsWithProperty(user, { packageId, domainTypeId: typeId }, ownId)],
    ['undetermined', resourcesOf((site) => !isDetermined(site))],
  ])
  const rows = [user.pkg.authoredInstances.getByType(rowType), user.pkg.overlayInstances.getByType(rowType)]
  const path = [...propertyPath, propertyId]
  const withRecords = countRowsWithRecord(
    user,
    (record, type) => PackageTypeKey.equals(type, rowType) && isHeldIn(record[ownId], path.slice(1)),
  )
  return {
    ...user.pkg.toRef(),
    things,
    rowCount: rows.flatMap((bucket) => [...bucket]).filter((row) => isHeldBy(row, path)).length + withRecords,
    errors: [],
  }
}

function hasConditionOn(
  propertyId: PropertyId,
  { id, declared }: DomainType,
  { pkg, project }: ProjectPackage,
): boolean {
  const properties = project.typeIndex.resolvedTypeInPackage(pkg, id)?.resolved.effectiveProperties
  const name = properties?.byId.get(propertyId)?.name
  return declared.some(
    ({ requirement }) =>
      requirement.kind === 'conditional' && propertyNamesOf(requirement.condition).some((read) => read === name),
  )
}

type Row = { readonly values: InstanceValues } | { readonly overrides: InstanceValues }

/** Whether the row, or any element of the lists on the way, has a value there. */
function isHeldBy(row: Row, [first, ...further]: readonly PropertyId[]): boolean {
  const values = 'values' in row ? row.values : row.overrides
  return first !== undefined && isHeldIn(values.get(first), further)
}

function isHeldIn(value: StaticValue | undefined, [next, ...rest]: readonly PropertyId[]): boolean {
  if (value === undefined || next === undefined) return value !== undefined
  return Array.isArray(value) && value.some((element) => isStaticObject(element) && isHeldIn(element[next], rest))
}
