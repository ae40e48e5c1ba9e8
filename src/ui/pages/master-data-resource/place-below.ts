/*
 * Finds where a new resource can be created, starting from a wanted model or from a finding about
 * a missing property. Both ways plan the lists that a holder offers, with the same helper as the
 * package tree, and take the location from a plan. For a wanted model the namespace is the second
 * choice, and the root the last one if no holder in the package fits.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { MasterDataElementTree } from '#core/catalog/models/master-data-element-tree.ts'
import type { CreateLocation } from '#core/editing/resources/create/create-location.ts'
import { fieldOfFinding } from '#core/messages/findings/finding-fields.ts'
import type { Package } from '#core/model/packages/package.ts'
import { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { offeredChildren } from '#core/rows/binding-analysis/offered-children.ts'
import { actionPropertyFieldOf } from '#core/transforms/binding-checks/documents/action-property-infos.ts'
import type { WordedFinding } from '#core/validation/packages/place-of.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { PackageDialogRequest } from '#ui/pages/package/dialog-requests.ts'
import { planArraySections } from '#ui/pages/package/tree/array-sections.ts'

type NewResourceRequest = PackageDialogRequest<'masterDataResource'>

/** Where a resource of the model can be made below another one: in one of its lists, or in its namespace. */
export function placeBelow(
  holder: MasterDataResource,
  location: KvxResourceLocation,
  catalog: Catalog,
): CreateLocation | undefined {
  const isWanted = (each: KvxResourceLocation) => KvxResourceLocation.equals(each, location)
  // Only children of the wanted model are planned, so the first plan is already a list that takes
  // it. If the holder offers none, there is no plan.
  const [plan] = planArraySections({
    parentResourceId: holder.id,
    entries: offeredChildren(holder, catalog).entries.filter(isWanted),
    savedArrayProperties: [],
  })
  // A list wins over the namespace, since it is the closer place.
  if (plan?.addLocation !== undefined) return plan.addLocation
  const { service } = holder.location
  // A direct child needs all three: the same service, a holder that is itself a root model, and a
  // model that the service allows at its top level. An item that belongs in an inventory fails the
  // last one.
  const isInNamespace =
    service === location.service &&
    catalog.isRootModel(holder.location) &&
    MasterDataElementTree.topLevelSlots(catalog, service).some(({ models }) => models.some(isWanted))
  return isInNamespace ? { kind: 'directChild', parentResourceId: holder.id } : undefined
}

/** Makes a resource of the model, or first the namespace in which it can stand. */
export function requestFor(
  location: KvxResourceLocation,
  { masterDataResources }: Package,
  catalog: Catalog,
): NewResourceRequest {
  const { service, modelName } = location
  // The first holder with a place wins, in the order of the package, even if later ones would fit
  // as well.
  for (const holder of masterDataResources) {
    const place = placeBelow(holder, location, catalog)
    if (place !== undefined) return { kind: 'masterDataResource', location: place, service, modelName }
  }
  // The model name is left out on purpose of the request: what is made at the root is the
  // namespace, and the wanted resource can follow only once that exists.
  return { kind: 'masterDataResource', location: { kind: 'root' }, service }
}

/** Where something can be added that a finding misses below the resource. Actions have rows on its page. */
export function placeOfMissing(
  finding: WordedFinding,
  holder: Pick<MasterDataResource, 'id' | 'location' | 'declaredBindings' | 'resourceLinks'>,
  catalog: Catalog,
): CreateLocation | undefined {
  const field = fieldOfFinding(finding)
  const model = catalog.getModelFor(holder.location)
  // A field with a scope lies inside something else, such as the request of an action, and not on
  // the resource itself, so no list below the resource can fill it.
  if (field === undefined || field.scope !== undefined || model === undefined) return undefined
  // Has to come before the lists are searched, so that a property with actions gives no place even
  // if a plan had its name.
  if (actionPropertyFieldOf(model, KvxPropertyName.trusted(field.path)) !== undefined) return undefined
  const { entries } = offeredChildren(holder, catalog)
  const plans = planArraySections({ parentResourceId: holder.id, entries, savedArrayProperties: [] })
  // The path must be exactly the name of the list. A plain field such as metadata matches no plan
  // and gives undefined.
  return plans.find(({ arrayProperty }) => arrayProperty === field.path)?.addLocation
}
