import type { BoundMasterDataResource } from '#core/model/bound-resources/bound-resources.ts'
import { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { compareArrayElementPosition } from '#core/model/resources/resource-hierarchy.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'

/** The elements that resources write into one array of their parent's model, or why their order is open. */
export type SiblingOrder =
  | { readonly kind: 'ok'; readonly ordered: readonly BoundMasterDataResource[] }
  /** A direct child fills the array too. */
  | { readonly kind: 'directSibling'; readonly ownerPackageId: PackageId; readonly resourceId: MasterDataResourceId }
  | {
      readonly kind: 'sharedArrayPosition'
      readonly ownerPackageId: PackageId
      readonly firstResourceId: MasterDataResourceId
      readonly secondResourceId: MasterDataResourceId
    }

/** Those of the element's own model. Without an array there is only the element itself. */
export function orderArrayElementSiblings(
  element: BoundMasterDataResource,
  host: BoundMasterDataResource,
): SiblingOrder {
  const { packageId: ownerPackageId } = host
  if (element.packageId !== ownerPackageId) {
    return invariantViolation(`array element '${element.id}' and host '${host.id}' belong to different packages`)
  }
  const isSibling = ({ location }: BoundMasterDataResource) => KvxResourceLocation.equals(location, element.location)
  const direct = host.children.find((child) => child.resource.parent.kind === 'direct' && isSibling(child))
  if (direct !== undefined) return { kind: 'directSibling', ownerPackageId, resourceId: direct.id }
  const { parent } = element.resource
  if (parent.kind !== 'arrayElement') return { kind: 'ok', ordered: [element] }
  const ordered = host
    .arrayElementChildren(parent.arrayProperty)
    .filter(isSibling)
    .toSorted((a, b) => compareArrayElementPosition(a.resource, b.resource))
  for (const [index, second] of ordered.entries()) {
    const first = ordered[index - 1]
    if (first !== undefined && compareArrayElementPosition(first.resource, second.resource) === 0) {
      return { kind: 'sharedArrayPosition', ownerPackageId, firstResourceId: first.id, secondResourceId: second.id }
    }
  }
  return { kind: 'ok', ordered }
}
