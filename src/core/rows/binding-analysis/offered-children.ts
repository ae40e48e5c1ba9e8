/*
 * Tells what can stand below a resource: the children its model offers under the present bindings,
 * and the fields that would offer some once another field is set. Both answers start from the same
 * location, declared bindings and mounts, so they reflect one state of the resource.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { CatalogChildResolution } from '#core/catalog/models/child-resolution.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { modelConditions, staticallyHiddenModelFields } from './hidden-fields.ts'

type Holder = Pick<MasterDataResource, 'location' | 'declaredBindings' | 'resourceLinks'>

/** What can stand below the resource. A field that its bindings exclude holds nothing. */
export const offeredChildren = ({ location, declaredBindings, resourceLinks }: Holder, catalog: Catalog) =>
  CatalogChildResolution.resolveForModel({
    catalog,
    ...location,
    requirements: modelConditions({ catalog, location, declaredBindings, zuqMounts: resourceLinks.zuqMounts }),
  })

type WaitingChildren = { readonly property: KvxPropertyName; readonly waitsFor: KvxPropertyName }

/** Fields that hold resources as soon as another field has a value, whatever it is. */
export function waitingChildren(
  { location, declaredBindings, resourceLinks: { zuqMounts } }: Holder,
  catalog: Catalog,
): readonly WaitingChildren[] {
  // If the catalog lacks the model, the lookups below all give undefined and the result is empty.
  const model = catalog.getModelFor(location)
  const hidden = staticallyHiddenModelFields({ catalog, location, declaredBindings, zuqMounts })
  // A hidden field is listed only if it refers to a model and its condition is `isSet`. For other
  // kinds of condition it is left out, because having just some value in the other field might not
  // be enough to reveal it.
  return Array.from(hidden).flatMap((property) => {
    const requirement = model?.getProperty(property)?.requirement
    const condition = requirement?.kind === 'conditional' ? requirement.condition : undefined
    const holdsResources = model?.getModelRef(property) !== undefined
    return condition?.kind === 'isSet' && holdsResources
      ? [{ property, waitsFor: KvxPropertyName.trusted(condition.propertyName) }]
      : []
  })
}
