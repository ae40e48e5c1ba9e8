import type { ActionProgram } from '#core/model/bindings/action-program.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import type { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { withMembers } from '#core/values/collections/collection.ts'
import { isSameScope, type ProgramScope } from './master-data/program-scopes.ts'
import { MasterDataResource } from './master-data-resource.ts'

/** The resource with these bindings. Those that did not change stay the same objects. */
export const withReconciledBindings = (
  resource: MasterDataResource,
  bindings: ValueBindingCollection<RuntimeValueBinding>,
): MasterDataResource =>
  withMembers(resource, { declaredBindings: bindings.reusingEqualFrom(resource.declaredBindings) })

/** Without a program what stood at the place goes. A field that has none yet gets its first. */
export function replaceProgramAtScope(
  resource: MasterDataResource,
  scope: ProgramScope,
  program: ActionProgram | undefined,
): MasterDataResource {
  if (scope.kind === 'rootProgram') return withMembers(resource, { actionProgram: program })
  const { actionPropertyBindings: groups } = resource
  const site = MasterDataResource.programScopes(resource).find((placed) => isSameScope(placed.scope, scope))
  const index = site?.actionPropertyIndex ?? groups.length
  const { propertyName } = scope
  const replaced = program === undefined ? [] : [{ propertyName, program }]
  return { ...resource, actionPropertyBindings: [...groups.slice(0, index), ...replaced, ...groups.slice(index + 1)] }
}
