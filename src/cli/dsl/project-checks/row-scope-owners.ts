/*
 * Checks, for resources whose row selection is `matched`, that the property used for matching is
 * declared by the same type as that property of the owner that the script names. The built record
 * supplies the owner, the package model supplies the resource with its selection and ancestors,
 * and the two are joined by resource id. A failed check becomes a text that starts with this id.
 */
import type { BuiltMasterData, RowScopePropertyOwner } from '#cli/dsl/records/built-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { bindPackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { ancestorsOf } from '#core/model/references/parent-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { DomainTypeId, MasterDataResourceId, PackageId, type PropertyId } from '#core/values/names/identifiers.ts'

/** Row scopes whose reference is no property of the rows that they select. */
export const rowScopeOwnerProblems = (
  resources: readonly BuiltMasterData[],
  pkg: Package,
  project: Project,
): readonly string[] =>
  resources.flatMap(({ dto, _rowScopePropertyOwner: owner }) => {
    const resource = pkg.masterDataResources.get(MasterDataResourceId.trusted(String(dto.id)))
    if (resource?.rowSelection?.kind !== 'matched') return []
    const problem = rowScopeOwnerProblem(owner, resource, pkg, project)
    return problem === undefined ? [] : [`masterDataResource[${resource.id}]: ${problem}`]
  })

function rowScopeOwnerProblem(
  owner: RowScopePropertyOwner | undefined,
  resource: MasterDataResource | undefined,
  pkg: Package,
  project: Project,
): string | undefined {
  const selection = resource?.rowSelection
  // The caller has already seen a matched selection, so from there only a missing owner leads into
  // this branch; the other two tests narrow the types.
  if (owner === undefined || resource === undefined || selection?.kind !== 'matched') {
    return 'rowScope property owner is missing'
  }
  const { ancestors } = ancestorsOf(pkg.masterDataResources, resource)
  const ancestor = ancestors.find(({ id }) => id === selection.ancestorResourceId)
  if (ancestor === undefined) return 'rowScope ancestor is not on the resource path'
  // The property sits on the side that holds the reference: with `childRefToAncestor` on the rows
  // of the resource itself, otherwise on those of the ancestor.
  const holder = selection.direction === 'childRefToAncestor' ? resource : ancestor
  const declaring = declaringTypeAt(holder, selection.propertyId, pkg, project)
  // What the script names as owner may itself have the property from another type.
  const declaringOfOwner = project.typeIndex
    .resolvedTypeInPackage(ownerPackage(owner, pkg, project), DomainTypeId.trusted(owner.typeId))
    ?.resolved.properties.getDeclaringType(selection.propertyId)
  // An undefined declaring type on either side counts as a problem, so two failed lookups are not
  // taken for a match.
  const isSame = declaring && declaringOfOwner && PackageTypeKey.equals(declaring, declaringOfOwner)
  return isSame ? undefined : 'rowScope property owner cannot be established'
}

/**
 * Falls back to the package being checked when the owner is no dependency, and also when the
 * project finds no package for its id.
 */
const ownerPackage = (owner: RowScopePropertyOwner, pkg: Package, project: Project): Package =>
  (owner.kind === 'dependency' && project.getPackage(PackageId.trusted(owner.packageId))) || pkg

function declaringTypeAt(
  resource: MasterDataResource,
  propertyId: PropertyId,
  pkg: Package,
  project: Project,
): PackageTypeKey | undefined {
  const bound = bindPackage(project, pkg)
  const mountPath = bound.resolveEffectiveMountPath(resource)
  const site = mountPath && bound.resolveMountPathToSite(mountPath)
  // An inline element is described by its schema, so the type that hosts it stands as the
  // declaring one, provided the schema declares the property. Without a mount path or a site the
  // optional chain ends in undefined, which the caller treats as a problem.
  if (site?.kind !== 'inlineElement') return site?.resolution.resolved.properties.getDeclaringType(propertyId)
  return site.schema.declared.get(propertyId) === undefined ? undefined : site.declaringHost
}
