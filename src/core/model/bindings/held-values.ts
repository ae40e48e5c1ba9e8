/*
 * Flattens bindings, projections and action programs into one list of values, each paired with the
 * slot it sits in, so that states before and after an edit can be compared whatever they were
 * built from. The heldIn functions build such lists in input order; clearedSlots then takes two of
 * them and tells which slots lost a value. Slots are compared by content, so both lists have to
 * describe their places in the same way.
 */
import { addedTexts } from '#core/values/collections/occurrence-matching.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { ActionProgram } from './action-program.ts'
import type { BindingSource } from './binding-source.ts'
import { type TransformArgumentSource, TransformCall } from './transform-invocation.ts'
import type { UserDataProjection, UserDataProjectionKind } from './user-data/user-data-projection.ts'
import type { ValueBinding } from './value-binding.ts'

/** A place of a resource that takes a binding or a source. The root program has no action property. */
export type BindingSlot =
  | { readonly kind: 'resourceField'; readonly parameterName: string }
  | { readonly kind: 'projection'; readonly projectionKind: UserDataProjectionKind; readonly parameterName: string }
  | { readonly kind: 'actionParameter'; readonly actionPropertyName?: KvxPropertyName; readonly parameterName: string }
  | { readonly kind: 'actionSource'; readonly actionPropertyName?: KvxPropertyName }

export type HeldValue = {
  readonly slot: BindingSlot
  readonly value: ValueBinding | UserDataProjection | BindingSource | TransformArgumentSource
}

export const heldInBindings = (bindings: Iterable<ValueBinding>): readonly HeldValue[] =>
  Array.from(bindings, (value) => ({ slot: { kind: 'resourceField', parameterName: value.parameterName }, value }))

export const heldInProjections = (projections: Iterable<UserDataProjection>): readonly HeldValue[] =>
  Array.from(projections, (value) => ({
    slot: { kind: 'projection', projectionKind: value.kind, parameterName: value.parameterName },
    value,
  }))

/** An argument that calls a transform holds nothing itself; the arguments of that call follow in its place. */
export function heldInProgram(program: ActionProgram, actionPropertyName?: KvxPropertyName): readonly HeldValue[] {
  // Leaves the key out for the root program instead of setting it to undefined.
  const owner = actionPropertyName === undefined ? {} : { actionPropertyName }
  if (program.kind === 'concrete') {
    return Array.from(program.requestBindings, (value) => ({
      slot: { kind: 'actionParameter', ...owner, parameterName: value.parameterName },
      value,
    }))
  }
  if (program.kind === 'domainProperty') {
    // A program whose source is not chosen yet holds nothing, so choosing one later adds a slot
    // and removing it clears one.
    return program.source === undefined ? [] : [{ slot: { kind: 'actionSource', ...owner }, value: program.source }]
  }
  // For a call whose argument x calls another transform with argument y, the depth-first list has
  // x and y; the filter then drops x. A slot carries no trace of the call it belongs to, so
  // arguments of the same name in two calls give equal slots.
  return ActionProgram.transformInvocations(program)
    .flatMap((invocation) => TransformCall.argumentsDepthFirst(invocation))
    .filter(({ source }) => source.kind !== 'actionTransformRef')
    .map(({ parameterName, source }) => ({ slot: { kind: 'actionParameter', ...owner, parameterName }, value: source }))
}

/** The slots that an edit took a value from, in their order: one for each value. */
export function clearedSlots(before: readonly HeldValue[], after: readonly HeldValue[]): readonly BindingSlot[] {
  // The key covers the slot and not the value: a value replaced within its slot does not count as
  // cleared.
  const keyOf = ({ slot }: HeldValue) => DomainFingerprint.canonicalize(slot)
  // The arguments are swapped on purpose: what before has in addition to after is what the edit
  // took away. That is also why the index points into before.
  return addedTexts(after.map(keyOf), before.map(keyOf)).flatMap(({ index }) => before[index]?.slot ?? [])
}
