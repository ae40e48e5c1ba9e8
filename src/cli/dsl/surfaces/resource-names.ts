import { createSiblingNumbers } from '#cli/dsl/ledger/ledger-tokens.ts'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import type { Package } from '#core/model/packages/package.ts'
import { ParentRef, type ResourceId } from '#core/model/references/parent-ref.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'

type NamedResource = {
  readonly id: ResourceId
  readonly location: KvxResourceLocation
  readonly parent: ParentRef<ResourceId>
  readonly declaredBindings: { toArray(): readonly ValueBinding[] }
}

/**
 * What surfaces call the resources of a package, by id: the service and the way from the root, each step by the fixed
 * name of a resource, else by its model, as in "inventory/inventory/bag/ItemModel".
 */
export function resourceNamesOf(pkg: Package): ReadonlyMap<string, string> {
  const names = new Map<string, string>()
  addNames(pkg.masterDataResources.toArray(), names)
  addNames(pkg.userDataResources.toArray(), names)
  return names
}

function addNames(resources: readonly NamedResource[], names: Map<string, string>): void {
  const byId = new Map<string, NamedResource>(resources.map((resource) => [resource.id, resource]))
  const numbered = createSiblingNumbers()
  const underWay = new Set<string>()
  const nameOf = (resource: NamedResource): string => {
    const known = names.get(resource.id)
    if (known !== undefined) return known
    underWay.add(resource.id)
    const parent = byId.get(ParentRef.parentId(resource.parent) ?? '')
    const { service, modelName } = resource.location
    const above = parent === undefined || underWay.has(parent.id) ? names.get(parent?.id ?? '') : nameOf(parent)
    const name = numbered(`${above ?? service}/${fixedNameOf(resource) ?? modelName}`).replace(/#0$/, '')
    names.set(resource.id, name)
    return name
  }
  for (const resource of resources) nameOf(resource)
}

function fixedNameOf({ declaredBindings }: NamedResource): string | undefined {
  const name = declaredBindings
    .toArray()
    .find(({ kind, parameterName }) => kind === 'static' && parameterName === 'name')
  return name?.kind === 'static' && typeof name.value === 'string' ? name.value : undefined
}
