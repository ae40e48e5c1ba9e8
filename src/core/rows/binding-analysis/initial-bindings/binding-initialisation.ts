import { CatalogSchemaProperty } from '#core/catalog/schema/schema-path.ts'
import { acceptsNull } from '#core/catalog/schema/schema-slot-values.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import { ZuqKeyPath } from '#core/catalog/values/auto-resolvable-zuq-keys.ts'
import { classifyZuqKeyValue, hasUserZuqFormatKey } from '#core/catalog/values/zuq-keys.ts'
import { valueBindingEquals } from '#core/model/bindings/binding-equality.ts'
import type { RuntimeValueBinding, StaticValueBinding } from '#core/model/bindings/value-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { expandStaticContainer } from '#core/rows/binding-analysis/fixed-values/static-values.ts'
import { isStaticObject } from '#core/values/json/static-value.ts'
import { BindingParameterPath, isSameOrDescendantPropertyPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import {
  createDefaultNestedBindingsAtPath,
  hasParts,
  resolveRequirements,
  startValueOf,
  staticValueBinding,
} from './binding-defaults.ts'

/** Which bindings can fill the fields of a resource. */
export type BindingKindPolicy = {
  /** Only a resource with rows has properties to read. */
  readonly allowDomainProperty: boolean
}

export const masterDataBindingInitializationPolicy = (isMounted: boolean): BindingKindPolicy => ({
  allowDomainProperty: isMounted,
})

type Bindings = readonly RuntimeValueBinding[]

type Repair = {
  readonly schema: readonly CatalogSchemaSlot[]
  readonly policy: BindingKindPolicy
  /** Places that programs, child resources or mounts fill, with all that lies inside them. */
  readonly reservations: ReadonlySet<string>
}

const NO_RESERVATIONS: ReadonlySet<string> = new Set()

/**
 * The bindings with all that the schema needs. Nothing when they are right already, and when one names a field that the
 * schema lacks, which is left to the checks.
 */
export function autoInitializeBindings(
  bindings: Bindings,
  schema: readonly CatalogSchemaSlot[],
  policy: BindingKindPolicy,
  reservations = NO_RESERVATIONS,
): Bindings | undefined {
  const known = new Set<string>(schema.map(({ name }) => name))
  if (bindings.some((binding) => isTopLevel(binding) && !known.has(binding.parameterName))) return undefined
  const repaired = repeatUntilStable({
    start: bindings,
    pass: (current) => repairOnce(current, { schema, policy, reservations }),
    equals: areBindingArraysEquivalent,
  })
  return repaired === undefined || areBindingArraysEquivalent(repaired, bindings) ? undefined : repaired
}

/** As `autoInitializeBindings`, but what the author says to be left out stays left out. */
export function autoInitializeBindingsKeepingAuthoredNulls(
  bindings: Bindings,
  schema: readonly CatalogSchemaSlot[],
  policy: BindingKindPolicy,
  {
    reservations,
    isAuthoredStaticNull,
  }: {
    readonly reservations?: ReadonlySet<string>
    readonly isAuthoredStaticNull: (binding: StaticValueBinding) => boolean
  },
): Bindings | undefined {
  const repaired = autoInitializeBindings(bindings, schema, policy, reservations)
  if (repaired === undefined) return undefined
  const nulls = bindings.filter((binding) => isStaticNull(binding) && isAuthoredStaticNull(binding))
  const isLeftOut = ({ parameterName }: RuntimeValueBinding) =>
    nulls.some((left) => isSameOrDescendantPropertyPath(parameterName, left.parameterName))
  const restored = [...repaired.filter((binding) => !isLeftOut(binding)), ...nulls]
  const changed = ValueBindingCollection.of(restored).changedParameterNames(ValueBindingCollection.of(bindings))
  return changed.length === 0 ? undefined : restored
}

/** Nothing when the passes come back to an earlier state, and so would go on for ever. */
export function repeatUntilStable<T>({
  start,
  pass,
  equals,
}: {
  readonly start: T
  readonly pass: (state: T) => T
  readonly equals: (a: T, b: T) => boolean
}): T | undefined {
  const earlier: T[] = []
  let state = start
  for (;;) {
    const next = pass(state)
    if (equals(next, state)) return state
    if (earlier.some((known) => equals(known, next))) return undefined
    earlier.push(state)
    state = next
  }
}

const areBindingArraysEquivalent = (a: Bindings, b: Bindings): boolean =>
  a.length === b.length &&
  a.every((binding, index) => {
    const other = b[index]
    return other !== undefined && valueBindingEquals(binding, other)
  })

/** A changed binding may decide the conditions of other fields, so that these are looked at in the next pass. */
function repairOnce(bindings: Bindings, { schema, policy, reservations }: Repair): Bindings {
  const slots = resolveRequirements(schema, bindings)
  const placed = bindings.filter((binding) => !isOrphan(binding, slots))
  const whole = withoutPartsOfWholeFields(placed, slots)
  const fixed = withoutRejectedNulls(whole, slots)
    .flatMap((binding, _, all) => partsOfObject(binding, slots, all))
    .flatMap((binding) => rewriteBinding(binding, slots, policy) ?? [])
  const taken = [...fixed.map(({ parameterName }) => parameterName), ...reservations]
  return [...fixed, ...slots.flatMap((slot) => missingBindingsOf(slot, taken))]
}

/** Names a place inside a field that the field does not have. */
function isOrphan(binding: RuntimeValueBinding, slots: readonly CatalogSchemaSlot[]): boolean {
  const { parameterName } = binding
  const field = slotOf(parameterName, slots)
  if (field === undefined || isTopLevel(binding)) return false
  const keyPath = ZuqKeyPath.parse(parameterName)
  if (keyPath === undefined) return CatalogSchemaProperty.resolvePathString(slots, parameterName) === undefined
  const format = field.type.kind === 'zuqRef' ? field.type.zuqFormat : undefined
  return format === undefined || !hasUserZuqFormatKey(format, ZuqKeyPath.parts(keyPath).keyName)
}

/** A field that is left out, or that a placeholder fills, has no parts. */
function withoutPartsOfWholeFields(bindings: Bindings, slots: readonly CatalogSchemaSlot[]): Bindings {
  const isWhole = (binding: RuntimeValueBinding) => {
    const slot = isTopLevel(binding) ? slotOf(binding.parameterName, slots) : undefined
    if (slot === undefined || !hasParts(slot.type)) return false
    return binding.kind === 'placeholder' || (isStaticNull(binding) && acceptsNull(slot))
  }
  const names = new Set<string>(bindings.filter(isWhole).map(({ parameterName }) => parameterName))
  return bindings.filter((binding) => isTopLevel(binding) || !names.has(topLevelNameOf(binding)))
}

function withoutRejectedNulls(bindings: Bindings, slots: readonly CatalogSchemaSlot[]): Bindings {
  const isRejected = (binding: RuntimeValueBinding) => {
    const slot = isTopLevel(binding) && isStaticNull(binding) ? slotOf(binding.parameterName, slots) : undefined
    return slot !== undefined && !acceptsNull(slot)
  }
  const names = new Set<string>(bindings.filter(isRejected).map(({ parameterName }) => parameterName))
  return bindings.filter((binding) => !names.has(topLevelNameOf(binding)))
}

/** An object that fills a whole inner model is bound member by member; one with foreign members is left to the checks. */
function partsOfObject(binding: RuntimeValueBinding, slots: readonly CatalogSchemaSlot[], all: Bindings): Bindings {
  if (binding.kind !== 'static' || !isTopLevel(binding) || !isStaticObject(binding.value)) return [binding]
  const type = slotOf(binding.parameterName, slots)?.type
  if (type?.kind !== 'innerModel') return [binding]
  const members = new Set<string>(type.properties.map(({ name }) => name))
  if (Object.keys(binding.value).some((name) => !members.has(name))) return [binding]
  const parts = Result.valueOrUndefined(expandStaticContainer(binding.parameterName, binding.value, staticValueBinding))
  const others = all.filter((other) => other !== binding).map(({ parameterName }) => parameterName)
  return parts?.filter(({ parameterName }) => !isTaken(parameterName, others)) ?? [binding]
}

/** The binding, or what takes its place where it cannot fill its field; nothing when the field is better left unbound. */
export function rewriteBinding(
  binding: RuntimeValueBinding,
  slots: readonly CatalogSchemaSlot[],
  policy: BindingKindPolicy,
): RuntimeValueBinding | undefined {
  const { parameterName, kind } = binding
  const slot = CatalogSchemaProperty.resolvePathString(slots, parameterName)
  if (isAllowed(kind, policy)) {
    // An empty resource name says nothing; its keys are asked for instead.
    const hasKeys = slot?.type.kind === 'zuqRef' && slot.type.zuqFormat !== undefined && isTopLevel(binding)
    const isBlank = kind === 'static' && classifyZuqKeyValue(binding.value) === 'blank'
    return hasKeys && isBlank ? undefined : binding
  }
  if (slot === undefined || hasParts(slot.type) || acceptsNull(slot)) return undefined
  const value = startValueOf(slot)
  return value === undefined ? undefined : staticValueBinding(parameterName, value)
}

const isAllowed = (kind: RuntimeValueBinding['kind'], { allowDomainProperty }: BindingKindPolicy): boolean =>
  kind !== 'domainProperties' && (kind !== 'domainProperty' || allowDomainProperty)

/** `taken` are the places that have a binding or are reserved. */
function missingBindingsOf(slot: CatalogSchemaSlot, taken: readonly string[]): readonly StaticValueBinding[] {
  const { name, type } = slot
  if (taken.includes(name)) return []
  const path = BindingParameterPath.trusted(name)
  if (!isTaken(path, taken)) {
    // The resources below this one fill the field.
    if (type.kind === 'innerModel' && type.isChildResource) return []
    if (acceptsNull(slot)) return hasParts(type) ? [staticValueBinding(path, null)] : []
    if (!hasParts(type)) {
      const value = startValueOf(slot)
      return value === undefined ? [] : [staticValueBinding(path, value)]
    }
  }
  return createDefaultNestedBindingsAtPath(path, slot).filter(({ parameterName }) => !isTaken(parameterName, taken))
}

/** Whether something fills the place, a part of it, or a whole that holds it. */
const isTaken = (path: string, taken: readonly string[]): boolean =>
  taken.some((other) => isSameOrDescendantPropertyPath(other, path) || isSameOrDescendantPropertyPath(path, other))

const slotOf = (path: BindingParameterPath, slots: readonly CatalogSchemaSlot[]): CatalogSchemaSlot | undefined => {
  const topLevelName = BindingParameterPath.topLevelName(path)
  return slots.find(({ name }) => name === topLevelName)
}

const topLevelNameOf = ({ parameterName }: RuntimeValueBinding): string =>
  BindingParameterPath.topLevelName(parameterName)

const isTopLevel = (binding: RuntimeValueBinding): boolean => topLevelNameOf(binding) === binding.parameterName

const isStaticNull = (binding: RuntimeValueBinding): binding is StaticValueBinding =>
  binding.kind === 'static' && binding.value === null
