import type { Catalog } from '#core/catalog/catalog.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { materializedRequestBindings } from '#core/model/resources/master-data/program-scopes.ts'
import { type ConflictingBindingWrites, writeConflicts } from '#core/model/resources/master-data/resource-structure.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { fieldSuppliersOf } from './field-suppliers.ts'
import { type ModelBindingValidation, runModelBindingValidation } from './model-binding-validation.ts'

const remembered = new WeakChainCache<ModelBindingValidation>()

/** All that is wrong with the model's fields as the resource binds them, whatever was stored before. */
export function resourceModelBindingFacts({
  resource,
  pkg,
  project,
  catalog,
}: {
  readonly resource: MasterDataResource
  readonly pkg: Package
  readonly project: Project
  readonly catalog: Catalog
}): ModelBindingValidation {
  const bound = requirePackageRevision(project, pkg)
  const { structure } = bound.pkg
  return cachedComputeWeakChain(remembered, [bound.project.structure, structure, catalog, resource], '', () =>
    runModelBindingValidation({
      catalog,
      location: resource.location,
      bindings: resource.declaredBindings,
      suppliers: fieldSuppliersOf({ resource, bound, catalog }),
    }),
  )
}

/** Bindings of the resource, or of one of its requests, that write into each other. */
export const resourceWriteConflicts = (resource: MasterDataResource): readonly ConflictingBindingWrites[] => [
  ...writeConflicts({ kind: 'modelBindings' }, resource.declaredBindings),
  ...MasterDataResource.programScopes(resource).flatMap(({ scope, program }) =>
    writeConflicts(scope, materializedRequestBindings(program)),
  ),
]
