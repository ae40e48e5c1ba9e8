/*
 * Makes copies of a resource in which the bindings of one field, or its projections of one kind,
 * give way to new ones. The resource passed in stays as it is, and everything else keeps its
 * order.
 */
import {
  type UserDataProjection,
  UserDataProjectionBindings,
} from '#core/model/bindings/user-data/user-data-projection.ts'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'

/** The field with this binding alone, at the place of its first one; without a binding the field has none. */
export function withFieldBinding(
  resource: UserDataResource,
  field: string,
  binding: ValueBinding | undefined,
): UserDataResource {
  const bindings = resource.declaredBindings.toArray()
  const replaced = replaceAtFirst(bindings, ({ parameterName }) => parameterName === field, binding ? [binding] : [])
  return { ...resource, declaredBindings: ValueBindingCollection.of(replaced) }
}

/** The same for what one kind of projection does with the field. */
export function withFieldProjections(
  resource: UserDataResource,
  field: Pick<UserDataProjection, 'kind' | 'parameterName'>,
  projections: readonly UserDataProjection[],
): UserDataResource {
  // Both parts must match, so projections of another kind for the same field stay.
  const isOfField = ({ kind, parameterName }: UserDataProjection) =>
    kind === field.kind && parameterName === field.parameterName
  const replaced = replaceAtFirst(resource.projectionBindings.toArray(), isOfField, projections)
  return { ...resource, projectionBindings: UserDataProjectionBindings.of(replaced) }
}

function replaceAtFirst<Item>(
  items: readonly Item[],
  isReplaced: (item: Item) => boolean,
  replacements: readonly Item[],
): readonly Item[] {
  const first = items.findIndex(isReplaced)
  // A field that had nothing yet gets its items at the end.
  if (first === -1) return [...items, ...replacements]
  // Nothing before `first` matches, so only the tail is filtered. With `a` replaced by `x`, the
  // items b, a, c, a become b, x, c.
  return [...items.slice(0, first), ...replacements, ...items.slice(first).filter((item) => !isReplaced(item))]
}
