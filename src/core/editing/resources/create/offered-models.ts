/*
 * Finds the models that a new resource can have at a place. Below a resource it looks up the
 * parent in the package, collects candidates from the catalog, drops duplicates, resolves them and
 * sorts them by their open fields. A missing parent or a candidate that can't be resolved makes
 * the whole answer a failure.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { resolveCatalogModel } from '#core/catalog/catalog-queries.ts'
import type { CatalogModelLocation } from '#core/catalog/catalog-reading.ts'
import { CatalogChildResolution } from '#core/catalog/models/child-resolution.ts'
import { MasterDataElementTree } from '#core/catalog/models/master-data-element-tree.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { ServiceCatalog } from '#core/catalog/models/service-catalog.ts'
import type { Package } from '#core/model/packages/package.ts'
import { modelRowSchema } from '#core/transforms/binding-checks/schema/model-binding-validation.ts'
import { cachedComputeWeakPair } from '#core/values/collections/identity-cache.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import type { CreateLocation } from './create-location.ts'
import { openFields, startBindings } from './start-bindings.ts'

/** A model of which a new resource can be. */
export type OfferedModel = { readonly service: ServiceCatalog; readonly model: ModelCatalog }

/**
 * The models that can stand at the place. At the top these are the namespaces, in the order of the catalog; below a
 * resource those come first that leave the fewest values to fill in.
 */
export function offeredModelsAt(
  location: CreateLocation,
  { pkg, catalog }: { readonly pkg: Package; readonly catalog: Catalog },
): Result<readonly OfferedModel[], ApplicationError> {
  if (location.kind === 'root') {
    return Result.success(
      Array.from(catalog).flatMap((service) => {
        const model = service.getSelectableRootModel()
        // A service without a selectable root model offers nothing at the top, which is no
        // failure.
        return model === undefined ? [] : [{ service, model }]
      }),
    )
  }
  const isBetween = location.kind === 'intermediateArrayChild'
  // The resource in between need not exist yet, so the one above it is looked up.
  const parentId = isBetween ? location.intermediate.parentResourceId : location.parentResourceId
  const parent = pkg.masterDataResources.get(parentId)
  if (parent === undefined) {
    return Result.failure({ kind: 'notFound', resourceType: 'MasterDataResource (parent)', id: parentId })
  }
  // The list is a field of the model in between, not of the parent's, so the candidates must come
  // from there.
  const holder = isBetween ? location.intermediate : parent.location
  // Directly below a resource only its service decides, not its model.
  const candidates =
    location.kind === 'directChild'
      ? MasterDataElementTree.topLevelSlots(catalog, holder.service).flatMap(({ models }) => models)
      : listedModels(catalog, holder, location.arrayProperty)
  // Several slots or entries can name the same model. The candidates A, B, A become A, B: the
  // first one gives the position, the last one the value.
  const distinct = new Map(candidates.map((candidate) => [`${candidate.service}/${candidate.modelName}`, candidate]))
  return Result.map(
    Result.traverse([...distinct.values()], (candidate) => resolveCatalogModel({ catalog, ...candidate })),
    (found) => found.toSorted((a, b) => openFieldCount(catalog, a.model) - openFieldCount(catalog, b.model)),
  )
}

/**
 * Entries of the kind "conditionalIntermediate" stay out even if they come from the same field.
 */
const listedModels = (
  catalog: Catalog,
  { service, modelName }: CatalogModelLocation,
  arrayProperty: string,
): readonly CatalogModelLocation[] =>
  CatalogChildResolution.resolveForModel({ catalog, service, modelName }).entries.filter(
    (entry) => entry.kind !== 'conditionalIntermediate' && entry.sourceArrayProperty === arrayProperty,
  )

/**
 * The count depends on nothing but the catalog and the model, so it can be kept for as long as
 * both objects live. Another catalog object counts anew.
 */
const counts = new WeakMap<Catalog, WeakMap<ModelCatalog, number>>()

/** How many values the page of a new resource asks for. */
const openFieldCount = (catalog: Catalog, model: ModelCatalog): number =>
  cachedComputeWeakPair(counts, catalog, model, () => {
    const schema = modelRowSchema(catalog, model.location)
    // A model whose schema can't be read sorts to the front instead of spoiling the offer for the
    // others.
    if (schema.kind === 'failure') return 0
    const { properties } = schema.value
    // No key has a value yet while models are only being offered, so each goes in as skipped.
    const keys = model.keys.map(({ fieldName }) => ({
      kind: 'skip' as const,
      parameterName: BindingParameterPath.trusted(fieldName),
    }))
    return openFields(properties, startBindings(properties, keys)).length
  })
