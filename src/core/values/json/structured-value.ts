import { invariantViolation } from '#core/values/invariant.ts'
import { MAX_ARRAY_INDEX, type PathStep } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { isStaticList, isStaticObject, type StaticObject, StaticValue } from './static-value.ts'

/** A JSON object under construction. Members are set by `setOwnValue`, so that every name is an ordinary member. */
export type MutableStructuredValue = { [member: string]: StaticValue }

export const createMutableStructuredValue = (): MutableStructuredValue => ({})

/** Sets a member of the object itself, whatever its name. */
export function setOwnValue(target: MutableStructuredValue, name: string, value: StaticValue): void {
  // Defining costs many times what assigning does, and only this name needs it.
  if (name !== '__proto__') target[name] = value
  else Object.defineProperty(target, name, { value, writable: true, enumerable: true, configurable: true })
}

/**
 * Ends the construction: the containers are frozen. `context` says in an invariant failure what was built. What nests
 * too deep, because a path leads to a value that is deep itself, is given back as it is: no field takes it.
 */
export function normalizeStructuredValue(value: StaticObject, context: string): StaticObject
export function normalizeStructuredValue(value: StaticValue, context: string): StaticValue
export function normalizeStructuredValue(value: StaticValue, context: string): StaticValue {
  const normalized = StaticValue.normalize(value)
  if (normalized.kind === 'failure' && normalized.error.kind === 'depthLimitExceeded') return value
  return Result.unwrapInvariant(normalized, `${context} gives a static value`)
}

/**
 * Writes into the root's own tree: containers on the way are copied before they are changed, because the caller
 * may share them. A value of another shape gives way to the container that the path needs.
 */
export function setNestedValue(root: MutableStructuredValue, steps: readonly PathStep[], value: StaticValue): void {
  // A whole field needs no containers on the way.
  const [first] = steps
  if (first !== undefined && steps.length === 1 && first.index === undefined) {
    setOwnValue(root, first.name, value)
    return
  }
  let current = root
  for (const [position, step] of steps.entries()) {
    const place = openPlace(current, step)
    if (position === steps.length - 1) {
      place.put(value)
    } else {
      current = mutableCopyOf(place.value)
      place.put(current)
    }
  }
}

type Place = { readonly value: StaticValue | undefined; readonly put: (value: StaticValue) => void }

function openPlace(owner: MutableStructuredValue, { name, index }: PathStep): Place {
  const member = Object.hasOwn(owner, name) ? owner[name] : undefined
  if (index === undefined) return { value: member, put: (value) => setOwnValue(owner, name, value) }
  if (!Number.isInteger(index) || index < 0 || index > MAX_ARRAY_INDEX) {
    return invariantViolation(`Invariant violation: ${name}[${index}] is a step of a parsed path`)
  }
  const elements = isStaticList(member) ? [...member] : []
  while (elements.length < index) elements.push(null)
  setOwnValue(owner, name, elements)
  return {
    value: elements[index],
    put: (value) => {
      elements[index] = value
    },
  }
}

const mutableCopyOf = (value: StaticValue | undefined): MutableStructuredValue =>
  isStaticObject(value) ? { ...value } : createMutableStructuredValue()
