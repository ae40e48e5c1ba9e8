import type { Catalog } from '#core/catalog/catalog.ts'
import { CatalogChildResolution } from '#core/catalog/models/child-resolution.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { modelConditions } from './hidden-fields.ts'

type Holder = Pick<MasterDataResource, 'location' | 'declaredBindings' | 'resourceLinks'>

/** What can stand below the resource. A field that its bindings exclude holds nothing. */
export const offeredChildren = ({ location, declaredBindings, resourceLinks }: Holder, catalog: Catalog) =>
  CatalogChildResolution.resolveForModel({
    catalog,
    ...location,
    requirements: modelConditions({ catalog, location, declaredBindings, zuqMounts: resourceLinks.zuqMounts }),
  })
