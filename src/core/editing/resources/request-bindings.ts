import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { ProgramScope } from '#core/model/resources/master-data/program-scopes.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { replaceProgramAtScope } from '#core/model/resources/resource-drafts.ts'
import type { Result } from '#core/values/result.ts'

type Bindings = readonly RuntimeValueBinding[]

/** The resource with another request in one of its actions. What others have put there instead of the action stays. */
export function withRequestBindings(
  resource: MasterDataResource,
  scope: ProgramScope,
  change: (bindings: Bindings) => Result<Bindings, unknown>,
): MasterDataResource {
  const present = MasterDataResource.programAt(resource, scope)
  if (present?.kind !== 'concrete') return resource
  const changed = change(present.requestBindings.toArray())
  if (changed.kind === 'failure') return resource
  return replaceProgramAtScope(resource, scope, {
    ...present,
    requestBindings: ValueBindingCollection.of(changed.value),
  })
}
