import {
  type ActionProgramIssue,
  collectProgramStructuralErrors,
} from '#core/model/bindings/checks/program-structure.ts'
import { bindingWriteConflicts, type OverlappingWrites } from '#core/model/bindings/checks/request-path-conflicts.ts'
import type { BindingStructuralError } from '#core/model/bindings/checks/structural-error.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import type { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { ResourceStructuralError } from '#core/model/resources/resource-error.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import type { ActionPropertyBindings, MasterDataBindingScope, ProgramScope } from './program-scopes.ts'
import { MasterDataResourceLinks } from './resource-links.ts'

/** A fault that the resource itself holds, not one of its model bindings. */
export type OwnedStructureOccurrence = {
  readonly kind: 'resourceStructure'
  readonly owner: 'resource'
  readonly error: ResourceStructuralError
  /** Where the faulty program stands. */
  readonly programSite?: ProgramScope
}

export type ResourceStructureOccurrence =
  | { readonly kind: 'resourceStructure'; readonly owner: 'binding'; readonly error: BindingStructuralError }
  | OwnedStructureOccurrence

const ownedOccurrences = new WeakMap<MasterDataResource, readonly OwnedStructureOccurrence[]>()

/** All that is wrong with the resource by itself, the faults of its model bindings first. */
export const collectStructuralOccurrences = (resource: MasterDataResource): readonly ResourceStructureOccurrence[] => [
  ...resource.declaredBindings
    .collectStructuralErrors()
    .map((error) => ({ kind: 'resourceStructure' as const, owner: 'binding' as const, error })),
  ...collectOwnedOccurrences(resource),
]

export const collectOwnedOccurrences = (resource: MasterDataResource): readonly OwnedStructureOccurrence[] =>
  cachedCompute(ownedOccurrences, resource, () => [
    ...collectActionPropertyStructuralErrors(resource.declaredBindings, resource.actionPropertyBindings).map(owned),
    ...MasterDataResource.programScopes(resource).flatMap(({ scope, program }) =>
      collectProgramStructuralErrors(program).map((cause) => programOccurrence(scope, cause)),
    ),
    ...MasterDataResourceLinks.collectStructuralErrors(resource.resourceLinks).map(owned),
  ])

const owned = (error: ResourceStructuralError): OwnedStructureOccurrence => ({
  kind: 'resourceStructure',
  owner: 'resource',
  error,
})

const programOccurrence = (scope: ProgramScope, cause: ActionProgramIssue): OwnedStructureOccurrence => ({
  ...owned({ code: 'actionProgramIssue', scope, cause }),
  programSite: scope,
})

/** An action property has several groups, or a program beside a model binding. */
type ActionPropertyError = Extract<
  ResourceStructuralError,
  { readonly code: 'duplicateActionPropertyGroup' | 'actionPropertyRootConflict' }
>

function collectActionPropertyStructuralErrors(
  declaredBindings: ValueBindingCollection<RuntimeValueBinding>,
  groups: readonly ActionPropertyBindings[],
): readonly ActionPropertyError[] {
  const writers = new Map<string, string>()
  for (const { kind, parameterName } of declaredBindings) {
    const field = BindingParameterPath.topLevelName(parameterName)
    if (kind !== 'skip' && !writers.has(field)) writers.set(field, parameterName)
  }
  const seen = new Set<string>()
  return groups.flatMap(({ propertyName, program }) => {
    const errors: ActionPropertyError[] = []
    if (seen.has(propertyName)) errors.push({ code: 'duplicateActionPropertyGroup', propertyName })
    seen.add(propertyName)
    const parameterName = writers.get(propertyName)
    if (program !== undefined && parameterName !== undefined) {
      errors.push({ code: 'actionPropertyRootConflict', propertyName, parameterName })
    }
    return errors
  })
}

/** Two bindings of one scope that write overlapping fields. */
export type ConflictingBindingWrites = {
  readonly kind: 'conflictingBindingWrites'
  readonly parameterName: string
  readonly otherParameterName: string
  readonly conflictCode: OverlappingWrites['code']
  readonly scope: MasterDataBindingScope
  readonly writer: 'resource' | 'actionRequest'
}

/** Only the bindings that take effect can conflict. */
export const writeConflicts = (
  scope: MasterDataBindingScope,
  bindings: ValueBindingCollection<RuntimeValueBinding>,
): readonly ConflictingBindingWrites[] =>
  bindingWriteConflicts(bindings.preferredBindings).map(({ code, parameterName, otherParameterName }) => ({
    kind: 'conflictingBindingWrites',
    parameterName,
    otherParameterName,
    conflictCode: code,
    scope,
    writer: scope.kind === 'modelBindings' ? 'resource' : 'actionRequest',
  }))
