/*
 * Adds a resource to a package and, where it becomes the single object in a field of its parent,
 * moves the parent's bindings for that object into it. `addWithTransfer` chooses between a plain
 * add and the move; `takeOver` has the bindings divided and then writes the child and the parent,
 * one after the other.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { EditablePackage } from '#core/model/packages/editable-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { withReconciledBindings } from '#core/model/resources/resource-drafts.ts'
import { type ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { transferChildBindings } from './binding-transfer.ts'

export type AddedResource = {
  readonly pkg: EditablePackage
  /** Values of the parent that the new resource hides and has no field for. */
  readonly staying: readonly string[]
}

/** Adds a resource; one that is an object of its parent takes over what the parent has bound there. */
export function addWithTransfer(
  pkg: EditablePackage,
  resource: MasterDataResource,
  catalog: Catalog,
): Result<AddedResource, ApplicationError> {
  const { parent: place } = resource
  const parent = place.kind === 'arrayElement' ? pkg.masterDataResources.get(place.parentId) : undefined
  const field =
    place.kind === 'arrayElement' && parent && catalog.getModelFor(parent.location)?.getModelRef(place.arrayProperty)
  // Only a field that holds one object has bindings to hand over. Roots, direct children, elements
  // of a list and children of an unknown parent are added as they are.
  if (place.kind !== 'arrayElement' || parent === undefined || !field || field.arrayDepth > 0) {
    const added = EditablePackage.addMasterDataResource(pkg, resource)
    return Result.map(Result.mapError(added, toApplicationError), (edited) => ({ pkg: edited, staying: [] }))
  }
  const { arrayProperty: propertyName } = place
  // The field has room for one object, so a second child is refused before any binding moves.
  if (pkg.masterDataResources.getArrayElementChildren(parent.id, propertyName).length > 0) {
    return Result.failure(typedValidationError({ code: 'intermediateResource.duplicated', context: { propertyName } }))
  }
  return takeOver(pkg, { parent, resource, propertyName, catalog })
}

type TakeOver = {
  readonly parent: MasterDataResource
  readonly resource: MasterDataResource
  readonly propertyName: KvxPropertyName
  readonly catalog: Catalog
}

function takeOver(
  pkg: EditablePackage,
  { parent, resource, propertyName, catalog }: TakeOver,
): Result<AddedResource, ApplicationError> {
  // Undefined for a location that the catalog does not know. The parent's bindings inside the
  // field then stay, except a whole object that is skipped or null, which has no fields to move.
  const childModel = catalog.getModelFor(resource.location)
  const mount = pkg.masterDataResources.resolveEffectiveMountPath(parent)
  const { ownMountPath, resourceLinks } = resource
  // A child without a path of its own counts as reading its parent's rows. If the parent has no
  // path, any path of the child counts as different.
  const hasOtherRows = ownMountPath !== undefined && (mount === undefined || !MountPath.equals(ownMountPath, mount))
  const transfer = { parent, child: resource, propertyName, childModel, hasOtherRows }
  const { parentBindings, childBindings, staying } = transferChildBindings(transfer)
  // Keys of another resource are taken from the one that the parent refers to.
  const usesReference = childBindings.toArray().some(({ kind }) => kind === 'resourceKey')
  const resourceRef = resourceLinks.resourceRef ?? (usesReference ? parent.resourceLinks.resourceRef : undefined)
  const child = {
    ...withReconciledBindings(resource, childBindings),
    resourceLinks: { ...resourceLinks, ...(resourceRef && { resourceRef }) },
  }
  // The parent is changed in the package that already has the child. A failed add skips this step,
  // so no binding leaves the parent without having arrived.
  const added = Result.flatMap(EditablePackage.addMasterDataResource(pkg, child), (edited) =>
    EditablePackage.updateMasterDataResource(edited, withReconciledBindings(parent, parentBindings)),
  )
  return Result.map(Result.mapError(added, toApplicationError), (edited) => ({ pkg: edited, staying }))
}
