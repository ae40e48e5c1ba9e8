import type { ActionProgram } from '#core/model/bindings/action-program.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import { materializedRequestBindings } from '#core/model/resources/master-data/program-scopes.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { isUserDataResource } from '#core/model/resources/user-data-resource.ts'
import { staticValueBinding } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import type { ResourceKeyContext } from '#core/transforms/requests/mounted-resource-property.ts'
import { fixedKeysOf, type ResourceKeyValues } from '#core/transforms/requests/output-resource-keys.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import {
  changedFields,
  type EditedResource,
  modelFieldOf,
  type RebasedEdit,
  type ResourceField,
} from './edited-fields.ts'

/** What the reference of a resource fills into its actions, as far as that is the same for all rows. */
export function keysOfReference(
  resource: EditedResource,
  context: Pick<ResourceKeyContext, 'bound' | 'catalog'>,
): ResourceKeyValues | undefined {
  const reference = referenceOf(resource)
  return reference && fixedKeysOf(reference, context)
}

/**
 * All actions of a resource take their keys from one reference. Where those of others go by another one than those of an
 * edit, theirs keep it, and the edit has its keys as fixed values. Else one of the two would act on what nobody has
 * chosen for it.
 */
export function settleReference<Resource extends EditedResource>(edit: RebasedEdit<Resource>): RebasedEdit<Resource> {
  const { base, edited, present, keys } = edit
  const [before, after, theirs] = [base, edited, present].map(referenceOf)
  if (present === base || isSameReference(after, theirs)) return edit
  const hasChosen = !isSameReference(before, after)
  const changed = new Set(changedFields({ base, edited }))
  const keyedBefore = keyedFieldsOf(base)
  const keyed = [
    ...keyedFieldsOf(edited).filter((field) => changed.has(field)),
    ...keyedFieldsOf(present).filter((field) => !changed.has(field)),
  ]
  const meant = keyedFieldsOf(edited).filter((field) => hasChosen || !keyedBefore.includes(field))
  const own = keyed.filter((field) => meant.includes(field))
  if (theirs !== undefined && own.length < keyed.length) {
    return { ...edit, edited: withReference(withFixedKeys(edited, own, keys), before) }
  }
  return own.length === 0 || hasChosen ? edit : { ...edit, base: withReference(base, theirs) }
}

const referenceOf = (resource: EditedResource): ResourceRef | undefined =>
  isUserDataResource(resource) ? undefined : resource.resourceLinks.resourceRef

const isSameReference = (a: ResourceRef | undefined, b: ResourceRef | undefined): boolean =>
  a === b || (a !== undefined && b !== undefined && ResourceRef.equals(a, b))

const withReference = <Resource extends EditedResource>(resource: Resource, resourceRef: ResourceRef | undefined) =>
  isUserDataResource(resource)
    ? resource
    : {
        ...resource,
        resourceLinks: { zuqMounts: resource.resourceLinks.zuqMounts, ...(resourceRef && { resourceRef }) },
      }

/** The fields that take a key from the reference. */
function keyedFieldsOf(resource: EditedResource): readonly ResourceField[] {
  if (isUserDataResource(resource)) return []
  const { declaredBindings, actionPropertyBindings, actionProgram } = resource
  const fields = [
    ...declaredBindings.filterByKind('resourceKey').map(({ parameterName }) => modelFieldOf(parameterName)),
    ...actionPropertyBindings
      .filter(({ program }) => hasKeys(program))
      .map(({ propertyName }) => modelFieldOf(propertyName)),
    ...(hasKeys(actionProgram) ? (['actionProgram'] as const) : []),
  ]
  return [...new Set(fields)]
}

const hasKeys = (program: ActionProgram | undefined): boolean =>
  materializedRequestBindings(program).filterByKind('resourceKey').length > 0

function withFixedKeys<Resource extends EditedResource>(
  resource: Resource,
  fields: readonly ResourceField[],
  keys: ResourceKeyValues = new Map(),
): Resource {
  if (isUserDataResource(resource) || fields.length === 0) return resource
  const { declaredBindings, actionPropertyBindings, actionProgram } = resource
  const fixed = <Binding extends RuntimeValueBinding>(binding: Binding) => fixedKey(binding, keys)
  const fixedIn = (program: ActionProgram | undefined) =>
    program?.kind === 'concrete'
      ? { ...program, requestBindings: ValueBindingCollection.of(program.requestBindings.toArray().flatMap(fixed)) }
      : program
  const changes: Partial<MasterDataResource> = {
    declaredBindings: ValueBindingCollection.of(
      declaredBindings
        .toArray()
        .flatMap((binding) => (fields.includes(modelFieldOf(binding.parameterName)) ? fixed(binding) : [binding])),
    ),
    actionPropertyBindings: actionPropertyBindings.map((group) =>
      fields.includes(modelFieldOf(group.propertyName)) ? { ...group, program: fixedIn(group.program) } : group,
    ),
    ...(fields.includes('actionProgram') && { actionProgram: fixedIn(actionProgram) }),
  }
  return { ...resource, ...changes }
}

/** A key that differs from row to row is left out, which is told as a missing value. */
function fixedKey(binding: RuntimeValueBinding, keys: ResourceKeyValues): readonly RuntimeValueBinding[] {
  if (binding.kind !== 'resourceKey') return [binding]
  const value = keys.get(binding.parameterName)
  return value === undefined ? [] : [staticValueBinding(BindingParameterPath.trusted(binding.parameterName), value)]
}
