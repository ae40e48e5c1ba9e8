import { ACTION_PROGRAM_PATH, ActionProgram } from '#core/model/bindings/action-program.ts'
import { getStructuralBindingSources } from '#core/model/bindings/binding-kinds.ts'
import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import {
  type MasterDataBindingScope,
  materializedRequestBindings,
} from '#core/model/resources/master-data/program-scopes.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'

/** A source with the place in the resource where it stands. */
type SourceSite = {
  readonly scope: MasterDataBindingScope
  readonly source: BindingSource
  /** The parameter of the binding, or the name that stands for a program. */
  readonly bindingName: BindingParameterPath
  /** Absent for a program that has no bindings of its own. */
  readonly binding?: RuntimeValueBinding
}

/** Of the bindings of the model, then of those of requests, last of programs without bindings. */
export function sourceSites(resource: MasterDataResource): readonly SourceSite[] {
  const programs = MasterDataResource.programScopes(resource)
  const scopes = [
    { scope: { kind: 'modelBindings' as const }, bindings: resource.declaredBindings },
    ...programs.map(({ scope, program }) => ({ scope, bindings: materializedRequestBindings(program) })),
  ]
  return [
    ...scopes.flatMap(({ scope, bindings }) =>
      bindings.toArray().flatMap((binding) => {
        const bindingName = binding.parameterName
        return getStructuralBindingSources(binding).map((source) => ({ scope, source, bindingName, binding }))
      }),
    ),
    ...programs.flatMap(({ scope, program }) =>
      program === undefined || program.kind === 'concrete'
        ? []
        : ActionProgram.collectSources(program).map((source) => ({ scope, source, bindingName: ACTION_PROGRAM_PATH })),
    ),
  ]
}
