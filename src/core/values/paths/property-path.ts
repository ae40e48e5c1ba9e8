import { CoreError, type IdentifierFormatError } from '#core/values/errors/core-error.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { MAX_NESTING_DEPTH } from '#core/values/json/nested-traversal.ts'
import { type BrandedText, brandText } from '#core/values/names/branded-text.ts'
import { KvxActionParameterName, KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { createPatternedId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/** A higher element index makes a text no path: paths come from package files, and each index costs an array slot. */
export const MAX_ARRAY_INDEX = 9_999

/** Each step opens up to two containers, an object and an array, and no value nests deeper than the limit. */
const MAX_STEPS = MAX_NESTING_DEPTH / 2

/** One step of a path: a field, or with an index one element of an array field. */
export type PathStep = { readonly name: string; readonly index?: number }

/**
 * Names the request parameter that a binding fills: field names joined by ".", each optionally indexed, as in
 * `rewards[0].count`. The last step may be a key of a ZUQ format in braces, as in `eventId.{eventName}`.
 */
export type BindingParameterPath = BrandedText<'BindingParameterPath'>

const FIELD = '[A-Za-z][A-Za-z0-9]*'
const INDEXED_FIELD = `${FIELD}(?:\\[(?:0|[1-9][0-9]*)\\])?`
const PATH = new RegExp(`^${INDEXED_FIELD}(?:\\.${INDEXED_FIELD})*(?:\\.\\{${FIELD}\\})?$`)

const isIndex = (index: number) => Number.isInteger(index) && index >= 0 && index <= MAX_ARRAY_INDEX

export const BindingParameterPath = {
  subject: 'BindingParameterPath',

  create(value: unknown): Result<BindingParameterPath, IdentifierFormatError> {
    const created = createPatternedId<BindingParameterPath>(value, PATH, BindingParameterPath.subject)
    if (created.kind === 'failure') return created
    const steps = stepsOf(created.value)
    if (steps.length <= MAX_STEPS && steps.every(({ index = 0 }) => isIndex(index))) return created
    return Result.failure(CoreError.identifierFormat(BindingParameterPath.subject, 'invalidFormat'))
  },

  /** For a text that has been checked before, and for the fixed names that stand in place of a path. */
  trusted: (text: string): BindingParameterPath => brandText(text),

  /** Whether the path can name the element at `index`: an element takes no second index. */
  canIndex: (path: BindingParameterPath, index = 0): boolean => /[A-Za-z0-9]$/.test(path) && isIndex(index),

  /** The path of one element; callers ask `canIndex` first. */
  element(path: BindingParameterPath, index: number): BindingParameterPath {
    if (BindingParameterPath.canIndex(path, index)) return brandText(`${path}[${index}]`)
    return invariantViolation(`Invariant violation: the parameter path ${path} has no element ${index}`)
  },

  child: (path: BindingParameterPath, name: KvxPropertyName): BindingParameterPath => brandText(`${path}.${name}`),

  /** The name of a whole top-level parameter; a path inside one has none. */
  asParameterName: (path: BindingParameterPath): KvxActionParameterName | undefined =>
    Result.valueOrUndefined(KvxActionParameterName.create(path)),

  /** The name of a whole top-level field; a path inside one has none. */
  asPropertyName: (path: BindingParameterPath): KvxPropertyName | undefined =>
    Result.valueOrUndefined(KvxPropertyName.create(path)),

  /** Whether the path names a whole field. */
  isTopLevel: (path: BindingParameterPath): boolean => !path.includes('.') && !path.includes('['),

  /** Name of the first step, without its index. */
  topLevelName(path: BindingParameterPath): KvxPropertyName {
    return KvxPropertyName.trusted(BindingParameterPath.isTopLevel(path) ? path : path.slice(0, path.search(/[.[]/)))
  },
}

/** A parsed path. */
export type PropertyPath = {
  readonly raw: string
  readonly segments: readonly PathStep[]
  /** Name of the first step. */
  readonly topLevel: KvxPropertyName
  /** Whether the path names something inside a top-level field: an element or a nested field. */
  readonly isBelowTopLevel: boolean
}

/** Pairs of entries that write into each other. */
type PathOverlaps<T> = {
  readonly ancestors: readonly { readonly parent: T; readonly child: T }[]
  /** One entry uses a place as an array, the other as an object. */
  readonly containers: readonly { readonly array: T; readonly object: T }[]
}

/** Elements of one array that are not bound from 0 without a gap. */
type ArrayGap<T> = {
  readonly arrayPath: string
  /** The bound indices, ascending. */
  readonly indices: readonly number[]
  /** The item with the lowest index behind the first gap. */
  readonly firstAfterGap: T
}

export const PropertyPath = {
  parse(text: string): PropertyPath | undefined {
    const path = BindingParameterPath.create(text)
    return path.kind === 'success' ? PropertyPath.fromBindingParameterPath(path.value) : undefined
  },

  fromBindingParameterPath(path: BindingParameterPath): PropertyPath {
    const topLevel = BindingParameterPath.topLevelName(path)
    return { raw: path, segments: stepsOf(path), topLevel, isBelowTopLevel: path.length > topLevel.length }
  },

  formatSteps: (steps: readonly PathStep[]): string => steps.map(formatStep).join('.'),

  /** Text of the first `count` steps. */
  prefix: (path: PropertyPath, count: number): string => PropertyPath.formatSteps(path.segments.slice(0, count)),

  /** Whether `other` lies inside `path`; a path is not its own ancestor. */
  isAncestorOf: (path: PropertyPath, other: PropertyPath): boolean =>
    path.raw !== other.raw && isSameOrDescendantPropertyPath(other.raw, path.raw),

  /** The index of the element of the array at `arrayPath` that `other` is or lies in. */
  elementIndexOf(arrayPath: PropertyPath, other: PropertyPath): number | undefined {
    if (!other.raw.startsWith(`${arrayPath.raw}[`)) return undefined
    return other.segments[arrayPath.segments.length - 1]?.index
  },

  findOverlaps<T>(entries: Iterable<T>, pathOf: (entry: T) => PropertyPath): PathOverlaps<T> {
    const all = [...entries].map((entry) => ({ entry, path: pathOf(entry) }))
    const entriesAt = new Map<string, T[]>()
    const containersAt = new Map<string, { readonly arrays: Set<T>; readonly objects: Set<T> }>()
    for (const { entry, path } of all) {
      append(entriesAt, path.raw, entry)
      for (const { place, usedAs } of containersOf(path)) {
        const users = containersAt.get(place) ?? { arrays: new Set(), objects: new Set() }
        containersAt.set(place, users)
        users[usedAs].add(entry)
      }
    }
    return {
      ancestors: all.flatMap(({ entry: child, path }) =>
        containersOf(path).flatMap(({ place }) => (entriesAt.get(place) ?? []).map((parent) => ({ parent, child }))),
      ),
      containers: [...containersAt.values()].flatMap(({ arrays, objects }) =>
        [...arrays].flatMap((array) => [...objects].map((object) => ({ array, object }))),
      ),
    }
  },

  nonContiguousArrayIndices<T>(items: Iterable<T>, pathOf: (item: T) => PropertyPath): ArrayGap<T>[] {
    const firstItems = new Map<string, Map<number, T>>()
    for (const item of items) {
      const path = pathOf(item)
      path.segments.forEach(({ name, index }, position) => {
        if (index === undefined) return
        const arrayPath = PropertyPath.formatSteps([...path.segments.slice(0, position), { name }])
        const byIndex = firstItems.get(arrayPath) ?? new Map<number, T>()
        firstItems.set(arrayPath, byIndex)
        if (!byIndex.has(index)) byIndex.set(index, item)
      })
    }
    return [...firstItems].flatMap(([arrayPath, byIndex]) => {
      const sorted = [...byIndex].sort(([a], [b]) => a - b)
      const afterGap = sorted.find(([index], position) => index !== position)
      if (afterGap === undefined) return []
      return [{ arrayPath, indices: sorted.map(([index]) => index), firstAfterGap: afterGap[1] }]
    })
  },
}

/** Whether `path` is `other` or lies inside it. */
export const isSameOrDescendantPropertyPath = (path: string, other: string): boolean =>
  path.startsWith(other) && (path.length === other.length || path[other.length] === '.' || path[other.length] === '[')

/** A place inside a JSON value: field names and positions; the empty path is the value itself. */
export type ValuePath = readonly (string | number)[]

export const ValuePath = {
  fromPropertyPath: (path: PropertyPath): ValuePath =>
    path.segments.flatMap(({ name, index }) => (index === undefined ? [name] : [name, index])),

  /** Whether `path` is `outer` or lies inside it. */
  isWithin: (path: ValuePath, outer: ValuePath): boolean => outer.every((key, position) => key === path[position]),

  isWithinAny: (path: ValuePath, outers: readonly ValuePath[]): boolean =>
    outers.some((outer) => ValuePath.isWithin(path, outer)),

  /** Those of the paths that lead into the value at `place`, seen from there; a path that ends there is empty. */
  relativeTo: (place: ValuePath, paths: readonly ValuePath[]): readonly ValuePath[] =>
    paths.filter((path) => ValuePath.isWithin(path, place)).map((path) => path.slice(place.length)),

  /** Text such as "rewards[0].count"; the root gives the empty text. */
  format: (path: ValuePath): string =>
    path.map((key, position) => (typeof key === 'number' ? `[${key}]` : position === 0 ? key : `.${key}`)).join(''),
}

const formatStep = ({ name, index }: PathStep) => (index === undefined ? name : `${name}[${index}]`)

const stepsOf = (path: BindingParameterPath): PathStep[] =>
  path.includes('.') ? path.split('.').map(parseStep) : [parseStep(path)]

function parseStep(text: string): PathStep {
  const bracket = text.indexOf('[')
  if (bracket === -1) return { name: text }
  return { name: text.slice(0, bracket), index: Number(text.slice(bracket + 1, -1)) }
}

/** The places that a path passes through, outermost first, and what it takes each of them for. */
function containersOf({ segments }: PropertyPath): { place: string; usedAs: 'arrays' | 'objects' }[] {
  return segments.flatMap(({ name, index }, position) => {
    const before = segments.slice(0, position)
    const array = { place: PropertyPath.formatSteps([...before, { name }]), usedAs: 'arrays' as const }
    const object = { place: PropertyPath.formatSteps([...before, { name, index }]), usedAs: 'objects' as const }
    const isLast = position === segments.length - 1
    return [...(index === undefined ? [] : [array]), ...(isLast ? [] : [object])]
  })
}

function append<K, V>(lists: Map<K, V[]>, key: K, value: V): void {
  const list = lists.get(key)
  if (list === undefined) lists.set(key, [value])
  else list.push(value)
}
