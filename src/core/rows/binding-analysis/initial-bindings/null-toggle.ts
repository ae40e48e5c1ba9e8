/*
 * Rewrites the bindings of a resource when one field is reset, nulled, skipped or restored. Both
 * entry points first look the path up in the schema, then drop the bindings at or below it and
 * append whatever takes their place, so kept bindings hold their order and new ones come last. The
 * list passed in stays unchanged. The toggle also opens fixed values that stand above the field, a
 * step that can fail, which is why it returns a result and the reset a plain list.
 */
import { CatalogSchemaProperty } from '#core/catalog/schema/schema-path.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import { ZuqKeyPath } from '#core/catalog/values/auto-resolvable-zuq-keys.ts'
import type { SkipBinding, StaticValueBinding, ValueBinding } from '#core/model/bindings/value-binding.ts'
import {
  expandStaticAncestors,
  type StaticExpansionIssue,
} from '#core/rows/binding-analysis/fixed-values/static-values.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { BindingParameterPath, isSameOrDescendantPropertyPath, PropertyPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { createDefaultNestedBindingsAtPath, staticValueBinding } from './binding-defaults.ts'

type FieldEdit<Binding> = {
  /** Taken from the schema. */
  readonly path: string
  readonly bindings: readonly Binding[]
  readonly schema: readonly CatalogSchemaSlot[]
}

/** The field starts anew; an element of a list, or a field inside another, is only cleared. */
export function resetBindingsAtPath<Binding extends ValueBinding>({
  path,
  bindings,
  schema,
}: FieldEdit<Binding>): readonly (Binding | StaticValueBinding)[] {
  const { parsed, slot } = requirePlace('resetBindingsAtPath', path, schema)
  // Resetting `a` drops `a` and `a.b` and appends the defaults of `a`; resetting `a.b` drops it
  // and appends nothing. A place without a slot has nothing to derive defaults from.
  const defaults =
    parsed.isBelowTopLevel || slot === undefined
      ? []
      : createDefaultNestedBindingsAtPath(BindingParameterPath.trusted(parsed.raw), slot)
  return [...bindings.filter((binding) => !isWithin(binding, path)), ...defaults]
}

export type NullToggleFailure =
  StaticExpansionIssue | { readonly kind: 'requiredPropertyCannotBeSkipped'; readonly propertyPath: string }

/** Leaves a field out, as a fixed null or as a binding that skips it, or brings it back with its defaults. */
export function applyNullToggleAtPath<Binding extends ValueBinding>({
  path,
  bindings,
  schema,
  setNull,
  representation,
}: FieldEdit<Binding> & {
  readonly setNull: boolean
  readonly representation: 'staticNull' | 'skip'
}): Result<readonly (Binding | StaticValueBinding | SkipBinding)[], NullToggleFailure> {
  const { parsed, slot } = requirePlace('applyNullToggleAtPath', path, schema)
  const parameterName = BindingParameterPath.trusted(parsed.raw)
  const isSkip = representation === 'skip'
  // Decided before the bindings are touched. A conditionally required field passes, and so does a
  // key without a slot; a fixed null is not checked against the requirement here.
  if (isSkip && slot !== undefined && Requirement.isAlwaysRequired(slot.requirement)) {
    return Result.failure({ kind: 'requiredPropertyCannotBeSkipped', propertyPath: path })
  }
  // A fixed value on an ancestor can contain the field, and the filter below removes bindings at
  // or under the path only, so ancestors have to be opened first.
  const expanded = expandStaticAncestors<Binding | StaticValueBinding>(bindings, path, staticValueBinding)
  return Result.map(expanded, (opened) => {
    // With a fixed null at `a` and the path `a.b`, the null at `a` is dropped for `staticNull`,
    // since it would contradict a binding inside it; for `skip` it stays.
    const others = opened.filter((binding) => !isWithin(binding, path) && (isSkip || !isNullAround(binding, path)))
    if (!setNull) return [...others, ...(slot ? createDefaultNestedBindingsAtPath(parameterName, slot) : [])]
    return [...others, isSkip ? { kind: 'skip' as const, parameterName } : staticValueBinding(parameterName, null)]
  })
}

const isWithin = ({ parameterName }: ValueBinding, path: string): boolean =>
  isSameOrDescendantPropertyPath(parameterName, path)

/**
 * The arguments are swapped compared with `isWithin`: this matches a null at the path itself or
 * above it.
 */
const isNullAround = (binding: ValueBinding, path: string): boolean =>
  binding.kind === 'static' && binding.value === null && isSameOrDescendantPropertyPath(path, binding.parameterName)

/** A key of a resource name is a place without a slot of its own. */
function requirePlace(
  operation: string,
  path: string,
  schema: readonly CatalogSchemaSlot[],
): { readonly parsed: PropertyPath; readonly slot: CatalogSchemaSlot | undefined } {
  const parsed = PropertyPath.parse(path)
  if (parsed === undefined) return invariantViolation(`${operation}: invalid schema-derived path ${path}`)
  const slot = CatalogSchemaProperty.resolvePathString(schema, BindingParameterPath.trusted(path))
  // A key path counts only if its top-level field is in the schema, so a well-formed key below an
  // unknown field still breaks the invariant.
  const isKey = ZuqKeyPath.parse(path) !== undefined && schema.some(({ name }) => name === parsed.topLevel)
  return slot === undefined && !isKey
    ? invariantViolation(`${operation}: ${path} is not in the schema`)
    : { parsed, slot }
}
