/*
 * Finds or makes the resource that is to stand between a parent and a new child, and works out the
 * child's place in its list. One that exists is used again and the package passes through as it
 * is; a missing one is added with `addWithTransfer`, so it takes over what the parent has bound in
 * that field. The caller must add the child to the returned package, since only that one is sure
 * to have the resource between.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { EditablePackage } from '#core/model/packages/editable-package.ts'
import { type ArrayElementParentRef, ParentRef } from '#core/model/references/parent-ref.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { resolveExistingIntermediateResource } from '#core/model/resources/master-data/intermediate-resource.ts'
import { MasterDataResourceLinks } from '#core/model/resources/master-data/resource-links.ts'
import { resolveIntermediateChildAppendParent } from '#core/model/resources/resource-hierarchy.ts'
import { type ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type AddedResource, addWithTransfer } from './add-with-transfer.ts'

/** The resource between a parent and its new child, which is made along with the child when it is missing. */
export type IntermediatePlacement = {
  readonly parentId: MasterDataResourceId
  readonly propertyName: KvxPropertyName
  readonly location: KvxResourceLocation
  /** The list of the resource between that takes the child. */
  readonly childProperty: KvxPropertyName
  /** Made before the command, which may run again. */
  readonly newId: MasterDataResourceId
}

export function prepareIntermediateParent(
  pkg: EditablePackage,
  { parentId, propertyName: arrayProperty, location, childProperty, newId }: IntermediatePlacement,
  catalog: Catalog,
): Result<AddedResource & { readonly parent: ArrayElementParentRef }, ApplicationError> {
  const { masterDataResources } = pkg
  // Success without a value means that there is none yet; a failure means that the field cannot be
  // used for this location.
  const existing = resolveExistingIntermediateResource(masterDataResources, { parentId, arrayProperty, location })
  if (existing.kind === 'failure') {
    const { kind, propertyName } = existing.error
    const refusal = { code: `intermediateResource.${kind}`, context: { propertyName } } as const
    // A duplicate is refused without a field; any other kind names `intermediate` as the field at
    // fault.
    return Result.failure(typedValidationError(kind === 'duplicated' ? refusal : { ...refusal, field: 'intermediate' }))
  }
  // The new resource gets the parent's own mount path, as with `dt_Task` in the tests. A parent
  // without one passes none on.
  const { ownMountPath } = masterDataResources.get(parentId) ?? {}
  const prepared: Result<AddedResource, ApplicationError> =
    existing.value !== undefined
      ? Result.success({ pkg, staying: [] })
      : addWithTransfer(
          pkg,
          {
            id: newId,
            location,
            parent: ParentRef.arrayElement(parentId, arrayProperty, 0),
            ...(ownMountPath && { ownMountPath }),
            declaredBindings: ValueBindingCollection.empty(),
            resourceLinks: MasterDataResourceLinks.EMPTY,
            actionPropertyBindings: [],
          },
          catalog,
        )
  // The place is looked up in the package after the add, because a new resource is not in `pkg`.
  return Result.flatMap(prepared, (added) => {
    // The id of an existing resource wins, and `newId` then goes unused.
    const id = existing.value?.id ?? newId
    const parent = resolveIntermediateChildAppendParent(added.pkg.masterDataResources, id, childProperty)
    return Result.map(Result.mapError(parent, toApplicationError), (placed) => ({ ...added, parent: placed }))
  })
}
