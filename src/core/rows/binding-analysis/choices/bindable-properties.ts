import { BindingSource } from '#core/model/bindings/binding-source.ts'
import { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { selfAndAncestors } from '#core/model/references/parent-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName, PropertyName } from '#core/values/names/names.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { expandReferences, type ReferenceNode } from './reference-nodes.ts'

/** A domain property that a field of a master data resource may be bound to. */
export type BindableProperty = {
  readonly source: BindingSource
  /** Of the source; no two entries share one. */
  readonly identityKey: string
  /** Of the resource or the ancestor whose rows the source leaves. */
  readonly sourceRootMountPath: MountPath
  /** The type, or the elements of a list, that holds the property. */
  readonly sourceTypeName: DomainTypeName
  readonly propertyName: PropertyName
  /** The references that lead to it. */
  readonly refDisplayPath: readonly PropertyName[]
  readonly propertyType: DomainTypeProperty['type']
  readonly isId: boolean
  readonly declaringPackageId: PackageId
}

const offers = new WeakChainCache<readonly BindableProperty[]>()

/**
 * The properties of the resource's rows, of its ancestors' rows and of all behind references. The same list for a draft
 * whatever it binds, as long as the rows are the same.
 */
export function collectOfferedProperties(
  resource: MasterDataResource,
  bound: ProjectPackage,
): readonly BindableProperty[] {
  const [, ...ancestors] = selfAndAncestors(bound.pkg.masterDataResources, resource)
  const ancestorIds = ancestors.map(({ id }) => id)
  const starts = [resource, ...ancestors].flatMap(({ ownMountPath }, hops) =>
    ownMountPath === undefined ? [] : [{ sourceRootMountPath: ownMountPath, parentIds: ancestorIds.slice(0, hops) }],
  )
  const places = starts.map(({ sourceRootMountPath: path, parentIds }) => [
    MountPath.toResolutionKey(path),
    ...parentIds,
  ])
  return cachedComputeWeakChain(offers, [bound.project.structure], JSON.stringify([bound.pkg.id, places]), () =>
    collectReachable(starts, bound),
  )
}

function collectReachable(starts: readonly WalkStart[], bound: ProjectPackage): readonly BindableProperty[] {
  const nodes = expandReferences(
    starts.map(({ sourceRootMountPath }) => sourceRootMountPath),
    bound,
  )
  return starts.flatMap((start, index) => {
    const node = nodes[index]
    return node === undefined ? [] : collectFromNode(node, start)
  })
}

type WalkStart = {
  readonly sourceRootMountPath: MountPath
  /** Ancestors up to the one that has the rows, nearest first. */
  readonly parentIds: readonly MasterDataResourceId[]
}

/** The properties of the rows first, then what is behind each reference. */
function collectFromNode(
  { mount, refChain, refNames, targets }: ReferenceNode,
  start: WalkStart,
): readonly BindableProperty[] {
  const { sourceRootMountPath, parentIds } = start
  const own = mount.offered.map((property): BindableProperty => {
    const { id, name: propertyName, type: propertyType } = property
    const read = refChain === undefined ? BindingSource.direct(mount.mountPath, id) : BindingSource.idRef(refChain, id)
    const source = parentIds.reduceRight((inner, parentId) => BindingSource.parent(parentId, inner), read)
    return {
      source,
      identityKey: BindingSource.identityKey(source),
      sourceRootMountPath,
      sourceTypeName: mount.sourceTypeName,
      propertyName,
      refDisplayPath: refNames,
      propertyType,
      isId: DomainTypeProperty.isIdProperty(property),
      declaringPackageId: mount.declaringPackageIdOf(id),
    }
  })
  return [...own, ...targets.flatMap((target) => collectFromNode(target, start))]
}
