/*
 * Collects the canonical types that the expressions of a package's local resources name in their
 * calls, as a set of type key strings. Resources with a local route yield bindings, bindings yield
 * the type ids of ordinary selectors, and the type index turns those ids into canonical types.
 */
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { materializedRequestBindings } from '#core/model/resources/master-data/program-scopes.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { ExpressionText } from '#core/values/expressions/call-arguments.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'

/**
 * Types whose rows the package reads by an aggregation alone, so that no resource may bring them along. Each by the
 * text of the type where it is introduced.
 */
export function unmappedOwnerTypesReadByAggregates({
  pkg,
  project,
}: {
  readonly pkg: Package
  readonly project: Project
}): ReadonlySet<string> {
  const { typeIndex } = requirePackageRevision(project, pkg).project
  const { masterDataResources, domainTypes } = pkg
  // A resource without an effective mount path, or with a route of another kind, contributes
  // nothing.
  const readTypeIds = new Set(
    masterDataResources
      .toArray()
      .filter((resource) => {
        const mount = masterDataResources.resolveEffectiveMountPath(resource)
        return mount !== undefined && MountPath.typeRoute(mount).kind === 'local'
      })
      .flatMap(bindingsOf)
      .flatMap(aggregatedTypeIds),
  )
  // Going through the package's own declarations drops a selected id that the package does not
  // declare. A declared type without a canonical type is dropped as well.
  const types = domainTypes.toArray().flatMap(({ id }) => {
    const type = readTypeIds.has(id) ? typeIndex.resolvedTypeInPackage(pkg, id)?.canonicalType : undefined
    return type === undefined ? [] : [PackageTypeKey.toKeyString(type)]
  })
  return new Set(types)
}

/**
 * Requests inside program scopes have bindings of their own, so reading the declared ones alone
 * would miss types.
 */
const bindingsOf = (resource: MasterDataResource): readonly ValueBinding[] => [
  ...resource.declaredBindings,
  ...MasterDataResource.programScopes(resource).flatMap(({ program }) => [...materializedRequestBindings(program)]),
]

/**
 * A call may have no selector or one of another kind; neither adds a type.
 */
const aggregatedTypeIds = (binding: ValueBinding): readonly DomainTypeId[] =>
  binding.kind === 'expression'
    ? ExpressionText.calls(binding).flatMap(({ selector }) => (selector?.kind === 'ordinary' ? [selector.typeId] : []))
    : []
