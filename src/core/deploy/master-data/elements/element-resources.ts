import type { Catalog } from '#core/catalog/catalog.ts'
import { ChildElementSlots } from '#core/catalog/models/child-element-slots.ts'
import type { MasterDataElement } from '#core/catalog/models/master-data-format.ts'
import type { ModelTerminal } from '#core/catalog/schema/catalog-type.ts'
import type { AssemblyInput } from '#core/deploy/master-data/assembly-input.ts'
import type { ElementWarning } from '#core/deploy/master-data/build-warnings.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { MasterDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import { compareArrayElementPosition } from '#core/model/resources/resource-hierarchy.ts'
import { cachedComputeWeakPair } from '#core/values/collections/identity-cache.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'

type ServiceMismatch = Extract<ElementWarning, { readonly kind: 'serviceMismatch' }>

export type ElementResources = {
  /** Those that fill the element, in the order of its rows. */
  readonly resources: readonly MasterDataResource[]
  readonly mismatch?: ServiceMismatch
}

type ResourceIndex = ReadonlyMap<string, readonly MasterDataResource[]>

const indexOfResources = new WeakMap<MasterDataResourceCollection, WeakMap<Catalog, ResourceIndex>>()

export function findResourcesForElement(
  { name: elementName, parsedType, jsonKey }: MasterDataElement,
  { service, model }: ModelTerminal,
  { resources, targetService, scope }: Pick<AssemblyInput, 'resources' | 'targetService' | 'scope'>,
  parentId: MasterDataResourceId | undefined,
): ElementResources {
  if (parentId === undefined && service !== targetService) {
    const { typeString: elementType } = parsedType
    const services = { expectedService: targetService, actualService: service }
    return { resources: [], mismatch: { kind: 'serviceMismatch', elementName, elementType, ...services } }
  }
  const index = cachedComputeWeakPair(indexOfResources, resources, scope.catalog, () =>
    indexResources(resources, scope.catalog),
  )
  return { resources: index.get(slotKey(parentId, parentId && jsonKey, `${service}/${model}`)) ?? [] }
}

/** By the slot that a resource fills. One for which the format has no place below its parent fills none. */
function indexResources(resources: MasterDataResourceCollection, catalog: Catalog): ResourceIndex {
  const placed = Array.from(resources).flatMap((resource) => {
    const { parent: place, location } = resource
    const model = `${location.service}/${location.modelName}`
    if (place.kind === 'root') return [{ resource, key: slotKey(undefined, undefined, model) }]
    const { parentId } = place
    if (place.kind === 'arrayElement') return [{ resource, key: slotKey(parentId, place.arrayProperty, model) }]
    const parent = resources.get(parentId)
    const slots = parent && ChildElementSlots.under(catalog, { parent: parent.location, child: location })
    return slots?.kind === 'slots'
      ? slots.jsonKeys.map((jsonKey) => ({ resource, key: slotKey(parentId, jsonKey, model) }))
      : []
  })
  return new Map(
    Array.from(
      Map.groupBy(placed, ({ key }) => key),
      ([key, group]) => [key, group.map(({ resource }) => resource).sort(compareArrayElementPosition)] as const,
    ),
  )
}

const slotKey = (parentId: string | undefined, jsonKey: string | undefined, model: string): string =>
  JSON.stringify([parentId, jsonKey, model])
