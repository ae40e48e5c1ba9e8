/*
 * Finds where a property is used and tells where such a use is to be shown. findPropertyUsages
 * resolves the property once in the package that shows it, then searches that package and its
 * transitive dependents for the same target. placeOfUsage takes one of the sites found and turns
 * it into a place that names the resource, the field and, where known, the program within it.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { FindingPlace } from '#core/rows/checks/finding-place.ts'
import { enumeratePropertyUsages } from '#core/transforms/resource-facts/property-usages.ts'
import { type ShownProperty, shownPropertyTarget } from '#core/transforms/resource-facts/shown-property.ts'
import type { PropertyUsageSite } from '#core/transforms/resource-facts/usage-sites.ts'
import { componentsWithProperty } from '#core/validation/deletion/component-uses.ts'
import { subjectOfResource } from '#core/validation/resources/resource-tree-checks.ts'
import { CoreError, type NotFoundError } from '#core/values/errors/core-error.ts'
import { Result } from '#core/values/result.ts'

type PropertyQuestion = ShownProperty & {
  readonly project: Project
  readonly pkg: Package
  readonly catalog: Catalog
}

export type PropertyUsages = {
  readonly sites: readonly PropertyUsageSite[]
  /** UI components that read it, or something inside it. */
  readonly uiComponents: readonly ProblemSubject[]
}

/** Every use of a property by its package, then by the packages that build on it. */
export function findPropertyUsages({
  project,
  pkg,
  catalog,
  ...shown
}: PropertyQuestion): Result<PropertyUsages, NotFoundError> {
  const bound = requirePackageRevision(project, pkg)
  // Checked before the property, so that a missing type is reported as such and not as a missing
  // property.
  if (!bound.pkg.domainTypes.has(shown.typeId)) return Result.failure(CoreError.notFound('DomainType', shown.typeId))
  const found = shownPropertyTarget(bound, shown)
  if (found === undefined) return Result.failure(CoreError.notFound('Property', shown.propertyId))
  // The package itself comes first; both searches below follow this order.
  const users = [bound.pkg, ...bound.project.dependencyGraph.getTransitiveReverseDependents(pkg.id)]
  const sites = users.flatMap((user) =>
    enumeratePropertyUsages(bound.withPackage(user), catalog, found.target, found.property),
  )
  const type = { packageId: pkg.id, domainTypeId: shown.typeId }
  // Components are searched by a property of the type itself, so of a path only the first id
  // counts: [a, b] gives a, while no path or an empty one gives propertyId.
  const [ownId = shown.propertyId] = shown.propertyPath ?? []
  const uiComponents = users.flatMap((user) => componentsWithProperty(bound.withPackage(user), type, ownId))
  return Result.success({ sites, uiComponents })
}

/** The field of the resource in which the property is used; the resource itself where no field is known. */
export function placeOfUsage({ structure }: Pick<Project, 'structure'>, site: PropertyUsageSite): FindingPlace {
  const subject = subjectOfResource(site.ownerPackageId, site)
  if (!('kvxPropertyName' in site) || site.kvxPropertyName === undefined) return { subject }
  const { kvxPropertyName: parameterName } = site
  // An index of 0 is valid, so the test below compares with undefined instead of asking for truth.
  const groupIndex = 'actionPropertyIndex' in site ? site.actionPropertyIndex : undefined
  const resource =
    site.resourceKind === 'masterData' && groupIndex !== undefined
      ? structure.get(site.ownerPackageId)?.masterDataResources.get(site.resourceId)
      : undefined
  // Stays undefined when the site has no index, or the resource or scope is not found; the place
  // then names the field without a program.
  const group =
    resource && MasterDataResource.programScopes(resource).find((each) => each.actionPropertyIndex === groupIndex)
  // A program that stands in place of the property is told by the field that it fills.
  const isWhole = 'actionProperty' in site && site.actionProperty === parameterName
  return { subject, inside: { kind: 'field', parameterName, program: isWhole ? undefined : group?.scope } }
}
