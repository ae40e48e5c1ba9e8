import { materializedRequestBindings } from '#core/model/resources/master-data/program-scopes.ts'
import { type ConflictingBindingWrites, writeConflicts } from '#core/model/resources/master-data/resource-structure.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { rememberedFact } from '#core/transforms/binding-checks/resources/resource-facts.ts'
import { fieldSuppliersOf } from './field-suppliers.ts'
import { type ModelBindingValidation, runModelBindingValidation } from './model-binding-validation.ts'

/** All that is wrong with the model's fields as the resource binds them, whatever was stored before. */
export const resourceModelBindingFacts = rememberedFact(
  ({ resource, bound, catalog }): ModelBindingValidation =>
    runModelBindingValidation({
      catalog,
      location: resource.location,
      bindings: resource.declaredBindings,
      suppliers: fieldSuppliersOf({ resource, bound, catalog }),
    }),
)

/** Bindings of the resource, or of one of its requests, that write into each other. */
export const resourceWriteConflicts = (resource: MasterDataResource): readonly ConflictingBindingWrites[] => [
  ...writeConflicts({ kind: 'modelBindings' }, resource.declaredBindings),
  ...MasterDataResource.programScopes(resource).flatMap(({ scope, program }) =>
    writeConflicts(scope, materializedRequestBindings(program)),
  ),
]
