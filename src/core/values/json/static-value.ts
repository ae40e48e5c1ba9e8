import { invariantViolation } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'
import { isPlainObject } from './json-kind.ts'
import { NestedTreeTraversal, type NestingRefusal } from './nested-traversal.ts'

/** A plain JSON value as people write it and projects store it; compared by value. */
export type StaticValue = null | boolean | number | string | StaticList | StaticObject
export type StaticList = readonly StaticValue[]
export type StaticObject = { readonly [member: string]: StaticValue }

export type StaticValueRefusal = { readonly kind: 'unsupportedType' } | NestingRefusal

/** Remembers the nesting height of containers. */
type HeightMemo = {
  get(container: object): number | undefined
  set(container: object, height: number): unknown
}

/** Heights of the containers in normalized form. They are frozen, so what is known of them stays true. */
const normalizedHeights = new WeakMap<object, number>()

export const StaticValue = {
  /** Deep equality. An absent member equals a missing one, and the order of members does not matter. */
  equals: (a: StaticValue | undefined, b: StaticValue | undefined): boolean => isSameData(a, b),

  /**
   * Plain data without absent members, frozen. A value that is plain data already is frozen in place and given back;
   * numbers that JSON cannot write are refused, because saving would turn them into null.
   */
  normalize: (value: unknown): Result<StaticValue, StaticValueRefusal> => normalized(value, hasNonDataMembers),

  /** As `normalize`, for what `JSON.parse` gave: it has no hidden members, and to look for them takes long. */
  normalizeParsed: (json: unknown): Result<StaticValue, StaticValueRefusal> => normalized(json, () => false),

  /** Whether `normalize` would give back the value itself. */
  isNormalized(value: unknown): value is StaticValue {
    const heights = newHeights(value)
    if (heights.kind === 'failure') return false
    return [...heights.value.keys()].every((container) => !Object.values(container).includes(undefined))
  },

  /** Nothing, blank text and the empty list leave a required value unanswered; 0 and false answer it. */
  isEmptyForRequiredCheck(value: StaticValue | undefined): boolean {
    if (value === undefined || value === null) return true
    if (typeof value === 'string') return value.trim() === ''
    return Array.isArray(value) && value.length === 0
  },
}

/**
 * The same for data that nobody has checked, such as a snapshot from the other process. Whole projects are compared: to
 * list the members of each object would fill the memory.
 */
export function isSameData(a: unknown, b: unknown): boolean {
  if (a === b) return true
  if (Array.isArray(a) || Array.isArray(b)) {
    if (!Array.isArray(a) || !Array.isArray(b) || a.length !== b.length) return false
    return a.every((item, index) => isSameData(item, b[index]))
  }
  if (!isPlainObject(a) || !isPlainObject(b)) return false
  let left = 0
  for (const name in b) if (b[name] !== undefined) left += 1
  for (const name in a) {
    if (a[name] === undefined) continue
    if (!Object.hasOwn(b, name) || !isSameData(a[name], b[name])) return false
    left -= 1
  }
  return left === 0
}

type ContainerCheck = (container: object) => boolean

function normalized(value: unknown, isRefused: ContainerCheck): Result<StaticValue, StaticValueRefusal> {
  if (isJsonPrimitive(value)) return Result.success(value)
  if (isSmallAndNormalized(value, isRefused)) {
    freezeContainers(value)
    return Result.success(value)
  }
  if (isRemembered(value)) return Result.success(value)
  return Result.map(newHeights(value), (heights) => settle(value, heights, new Map()))
}

/**
 * Nearly all stored values have few containers. These are checked anew each time, which costs far less than
 * remembering them. So few can neither nest too deeply nor, when one holds itself, be counted to the end.
 */
const MAX_SMALL_CONTAINERS = 16

const isSmallAndNormalized = (value: unknown, isRefused: ContainerCheck): value is StaticList | StaticObject =>
  isContainer(value) && containersLeft(value, MAX_SMALL_CONTAINERS, isRefused) >= 0

/** What is left of the allowance after all containers of the value; below 0 also when it is not in normalized form. */
function containersLeft(container: Container, allowance: number, isRefused: ContainerCheck): number {
  if (allowance === 0 || isRefused(container)) return -1
  let left = allowance - 1
  for (const member of isList(container) ? container : Object.values(container)) {
    if (isJsonPrimitive(member)) continue
    if (!isContainer(member)) return -1
    left = containersLeft(member, left, isRefused)
    if (left < 0) return -1
  }
  return left
}

function freezeContainers(container: StaticList | StaticObject): void {
  Object.freeze(container)
  for (const member of isStaticList(container) ? container : Object.values(container)) {
    if (typeof member === 'object' && member !== null) freezeContainers(member)
  }
}

/** Heights of the containers inside a value that are not known to be in normalized form. */
function newHeights(value: unknown): Result<Map<object, number>, StaticValueRefusal> {
  const heights = new Map<object, number>()
  const memo: HeightMemo = {
    get: (container) => normalizedHeights.get(container) ?? heights.get(container),
    set: (container, height) => heights.set(container, height),
  }
  return Result.map(walkValue(value, new NestedTreeTraversal(), memo), () => heights)
}

export const isStaticList = (value: StaticValue | undefined): value is StaticList => Array.isArray(value)

export const isStaticObject = (value: StaticValue | undefined): value is StaticObject => isPlainObject(value)

/** Nesting height: 0 for a primitive, 1 for a container of primitives. Measured containers are not walked again. */
export function walkValue(
  value: unknown,
  traversal: NestedTreeTraversal,
  memo: HeightMemo,
): Result<number, StaticValueRefusal> {
  if (isJsonPrimitive(value)) return Result.success(0)
  if (!isContainer(value)) return Result.failure({ kind: 'unsupportedType' })
  const known = memo.get(value)
  if (known === undefined && hasNonDataMembers(value)) return Result.failure({ kind: 'unsupportedType' })
  const entered = traversal.enter(value, known)
  if (entered.kind === 'failure') return entered
  try {
    if (known !== undefined) return Result.success(known)
    let height = 1
    for (const child of childrenOf(value)) {
      const measured = walkValue(child, entered.value, memo)
      if (measured.kind === 'failure') return measured
      height = Math.max(height, measured.value + 1)
    }
    memo.set(value, height)
    return Result.success(height)
  } finally {
    traversal.leave(value)
  }
}

/** Whether a container has members that JSON would lose: holes, accessors, hidden or symbol-keyed ones. */
function hasNonDataMembers(container: object): boolean {
  const keys = Reflect.ownKeys(container)
  if (!Array.isArray(container)) return !keys.every((key) => typeof key === 'string' && isDataMember(container, key))
  // Beside its elements a list has nothing but its length.
  if (keys.length !== container.length + 1) return true
  for (let index = 0; index < container.length; index += 1) {
    if (!isDataMember(container, index)) return true
  }
  return false
}

function isDataMember(container: object, key: string | number): boolean {
  const member = Object.getOwnPropertyDescriptor(container, key)
  return member?.enumerable === true && 'value' in member
}

type Container = readonly unknown[] | Readonly<Record<string, unknown>>

const isContainer = (value: unknown): value is Container => Array.isArray(value) || isPlainObject(value)

const isList = (container: Container): container is readonly unknown[] => Array.isArray(container)

const isJsonPrimitive = (value: unknown): value is null | boolean | number | string =>
  value === null || typeof value === 'string' || typeof value === 'boolean' || Number.isFinite(value)

/** An absent member of an object counts as missing; a list has no absent elements. */
const childrenOf = (container: Container): readonly unknown[] =>
  isList(container) ? container : Object.values(container).filter((member) => member !== undefined)

/** Normalized form of a measured value. `settled` keeps shared what two branches share. */
function settle(value: unknown, heights: Map<object, number>, settled: Map<object, StaticValue>): StaticValue {
  if (isJsonPrimitive(value) || isRemembered(value)) return value
  if (!isContainer(value)) return invariantViolation('Invariant violation: a measured value is plain data')
  const known = settled.get(value)
  if (known !== undefined) return known
  const normalized = isList(value)
    ? sameListOr(value, (item) => settle(item, heights, settled))
    : sameObjectOr(value, (member) => settle(member, heights, settled))
  normalizedHeights.set(Object.freeze(normalized), heights.get(value) ?? 1)
  settled.set(value, normalized)
  return normalized
}

const isRemembered = (value: unknown): value is StaticList | StaticObject =>
  typeof value === 'object' && value !== null && normalizedHeights.has(value)

function sameListOr(list: readonly unknown[], settleItem: (item: unknown) => StaticValue): StaticList {
  const items = list.map(settleItem)
  const isSame = (before: readonly unknown[]): before is StaticList => items.every((item, at) => item === before[at])
  return isSame(list) ? list : items
}

function sameObjectOr(
  object: Readonly<Record<string, unknown>>,
  settleMember: (member: unknown) => StaticValue,
): StaticObject {
  const names = Object.keys(object)
  const members = names
    .filter((name) => object[name] !== undefined)
    .map((name): [string, StaticValue] => [name, settleMember(object[name])])
  const isSame = (before: Readonly<Record<string, unknown>>): before is StaticObject =>
    members.length === names.length && members.every(([name, member]) => member === before[name])
  return isSame(object) ? object : Object.fromEntries(members)
}
