/*
 * Compares what transforms and resources refer to with what the view holds, and tells the
 * references that do not fit. A mount or a link inside the package needs its target in the maps of
 * the view. For another package it is enough that its id is among the dependencies, as nothing
 * here looks into that package. Array elements are matched against the element tree of the catalog
 * instead.
 */
import type { BuildError } from '#cli/dsl/records/build-error.ts'
import { MasterDataElementTree } from '#core/catalog/models/master-data-element-tree.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import type { BuiltPackageView } from './package-view.ts'

/** Resources of other packages that transforms name. */
export const transformReferenceErrors = ({ built, dependencyIds }: BuiltPackageView): readonly BuildError[] =>
  built.actionTransforms.flatMap(({ name: transformName, importedResourceRefs = [] }) =>
    importedResourceRefs.flatMap((ref): readonly BuildError[] => {
      // Only the package is looked up, not the resource in it, and local refs pass without a
      // lookup.
      if (ref.kind === 'local' || dependencyIds.has(ref.sourcePackageId)) return []
      return [{ kind: 'invalidResourceRef', transformName, resourceId: `${ref.sourcePackageId}:${ref.resourceId}` }]
    }),
  )

/** Elements of an array field that takes resources of another model, or none. */
export function arrayElementErrors({ built, catalog, masterData }: BuiltPackageView): readonly BuildError[] {
  const tree = MasterDataElementTree.forCatalog(catalog)
  return [...masterData.values()].flatMap(({ id: resourceId, location, parent }): readonly BuildError[] => {
    if (parent.kind !== 'arrayElement') return []
    const { parentId, arrayProperty } = parent
    // A parent that is missing from the view has no location to match against, so its elements are
    // passed over.
    const parentLocation = masterData.get(parentId)?.location
    if (parentLocation === undefined) return []
    const slot = { parent: parentLocation, arrayProperty, child: location }
    const match = MasterDataElementTree.matchArrayElementSlot(tree, slot)
    const element = { packageName: built.package.name, resourceId, parentId, arrayProperty }
    // Two outcomes leave the parent's side unresolved: no such property, or a property without a
    // child model. They share one kind of error and differ in its reason. In a mismatch the slot
    // does expect models, and the element is of none of them.
    switch (match.kind) {
      case 'propertyMissing':
      case 'noChildModel':
        return [
          {
            kind: 'arrayElementParentPropertyUnresolved',
            ...element,
            parentLocation: modelText(parentLocation),
            reason: match.kind,
          },
        ]
      case 'modelMismatch': {
        // A slot can expect several models, which are told in one text, as in "Svc::Item,
        // Svc::Gift".
        const expectedLocation = match.expectedModels.map(modelText).join(', ')
        return [{ kind: 'arrayElementLocationMismatch', ...element, location: modelText(location), expectedLocation }]
      }
      default:
        return []
    }
  })
}

const modelText = ({ service, modelName }: KvxResourceLocation): string => `${service}::${modelName}`

/** Resources on types that the package cannot reach. */
export const mountPathErrors = ({
  built,
  dependencyIds,
  types,
  masterData,
  userData,
}: BuiltPackageView): readonly BuildError[] =>
  [...masterData.values(), ...userData.values()].flatMap(({ id: resourceId, ownMountPath }): readonly BuildError[] => {
    if (ownMountPath === undefined) return []
    const route = MountPath.typeRoute(ownMountPath)
    // A route through other packages is judged by its first hop alone: that package must be among
    // the dependencies, whatever comes after it.
    const isReachable = route.kind === 'local' ? types.has(route.typeId) : dependencyIds.has(route.firstHopPackageId)
    return isReachable
      ? []
      : [{ kind: 'invalidMountPath', packageName: built.package.name, resourceId, typeId: route.typeId }]
  })

/** References to resources that nobody has. */
export const resourceLinkErrors = ({
  built,
  dependencyIds,
  masterData,
  userData,
}: BuiltPackageView): readonly BuildError[] =>
  [...masterData.values()].flatMap(({ id: resourceId, resourceLinks: { resourceRef } }): readonly BuildError[] => {
    const place = { packageName: built.package.name, resourceId }
    // External links are settled first, because the lookup below knows only the ids of this
    // package.
    if (resourceRef?.kind === 'external') {
      const { sourcePackageId } = resourceRef
      if (dependencyIds.has(sourcePackageId)) return []
      return [{ kind: 'invalidExternalResourceLinkSource', ...place, sourcePackageId }]
    }
    if (resourceRef === undefined) return []
    // The kind picks the map, so an id that exists only as the other kind counts as missing.
    const isThere =
      resourceRef.resourceKind === 'masterData'
        ? masterData.has(resourceRef.resourceId)
        : userData.has(resourceRef.resourceId)
    if (isThere) return []
    // Renamed because the place already has a resourceId, that of the resource which holds the
    // link.
    const { resourceId: targetResourceId, resourceKind: targetResourceKind } = resourceRef
    return [{ kind: 'invalidResourceLinkRef', ...place, targetResourceId, targetResourceKind }]
  })
