import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog, ModelRef } from '#core/catalog/models/model-catalog.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import { ancestorsOf } from '#core/model/references/parent-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'

/** From a resource to its parent: the parent's model holds the resource in this property. */
type ActionSourceHop = { readonly arrayProperty: KvxPropertyName; readonly isList: boolean }

type Carriers = readonly [MasterDataResource, ...MasterDataResource[]]

/** Where the game client finds the actions of a master data resource. */
type ActionValueSource<Loader, ItemHost = never> =
  | { readonly kind: 'itemHost'; readonly itemHost: ItemHost }
  | { readonly kind: 'loader'; readonly loader: Loader }
  /** Inside what the loader of an ancestor gives. The hops start at the resource. */
  | { readonly kind: 'ancestor'; readonly loader: Loader; readonly hops: readonly ActionSourceHop[] }
  | {
      readonly kind: 'none'
      /** From the resource up to where the search ended. */
      readonly carriers: Carriers
      readonly stop: /** The catalog lacks the resource's model. */
        | { readonly kind: 'unmodelled'; readonly resource: MasterDataResource }
        /** The parent's model does not hold the resource, or holds it where it cannot be told from others. */
        | { readonly kind: 'blocked' }
        | { readonly kind: 'outermost' }
    }

export function actionValueSource<Loader, ItemHost = never>({
  pkg,
  resource,
  catalog,
  loaderOf,
  itemHostOf,
}: {
  readonly pkg: Pick<PackageStructure, 'masterDataResources'>
  readonly resource: MasterDataResource
  readonly catalog: Catalog
  readonly loaderOf: (id: MasterDataResourceId) => Loader | undefined
  readonly itemHostOf?: (id: MasterDataResourceId) => ItemHost | undefined
}): ActionValueSource<Loader, ItemHost> {
  const itemHost = itemHostOf?.(resource.id)
  if (itemHost !== undefined) return { kind: 'itemHost', itemHost }
  const ownLoader = loaderOf(resource.id)
  if (ownLoader !== undefined) return { kind: 'loader', loader: ownLoader }

  const carriers: [MasterDataResource, ...MasterDataResource[]] = [resource]
  const hops: ActionSourceHop[] = []
  let carrier = resource
  for (const ancestor of ancestorsOf(pkg.masterDataResources, resource).ancestors) {
    const parentModel = catalog.getModelFor(ancestor.location)
    const childModel = catalog.getModelFor(carrier.location)
    if (parentModel === undefined || childModel === undefined) {
      const unmodelled = parentModel === undefined ? ancestor : carrier
      return { kind: 'none', carriers, stop: { kind: 'unmodelled', resource: unmodelled } }
    }
    const hop = hopToParent(parentModel, childModel, carrier)
    if (hop === undefined || (hop.isList && hops.length > 0)) {
      return { kind: 'none', carriers, stop: { kind: 'blocked' } }
    }
    hops.push(hop)
    carriers.push(ancestor)
    const loader = loaderOf(ancestor.id)
    if (loader !== undefined) return { kind: 'ancestor', loader, hops }
    carrier = ancestor
  }
  return { kind: 'none', carriers, stop: { kind: 'outermost' } }
}

/** Only elements of an array property can be found in their parent. */
function hopToParent(
  parentModel: ModelCatalog,
  childModel: ModelCatalog,
  { parent }: Pick<MasterDataResource, 'parent'>,
): ActionSourceHop | undefined {
  if (parent.kind !== 'arrayElement') return undefined
  const { arrayProperty } = parent
  const holdsChild = ({ propertyName, targetService, targetModel }: ModelRef) =>
    propertyName === arrayProperty && targetService === childModel.serviceName && targetModel === childModel.name
  if (parentModel.getModelRefs('singular').some(holdsChild)) return { arrayProperty, isList: false }
  return parentModel.getModelRefs('array').some(holdsChild) ? { arrayProperty, isList: true } : undefined
}
