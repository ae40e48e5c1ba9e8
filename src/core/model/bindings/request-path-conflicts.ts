import { toAsciiLowerCase } from '#core/values/json/json-kind.ts'
import type { BindingPathConflict } from '#core/values/paths/binding-path-conflict.ts'
import { type BindingParameterPath, PropertyPath } from '#core/values/paths/property-path.ts'

/** A binding of one request. */
type RequestBinding = { readonly kind: string; readonly parameterName: BindingParameterPath }

/** Bindings of these kinds fill no field of the request. */
const WITHOUT_WRITE: ReadonlySet<string> = new Set(['skip', 'domainProperties'])

/** Bindings of one request that write overlapping paths: whole fields first, then lists, then nested paths. */
export function bindingWriteConflicts(bindings: Iterable<RequestBinding>): readonly BindingPathConflict[] {
  const { ancestors, containers } = PropertyPath.findOverlaps(writtenPaths(bindings), (path) => path)
  const [nested = [], whole = []] = [true, false].map((isBelowTopLevel) =>
    ancestors.filter(({ parent }) => parent.isBelowTopLevel === isBelowTopLevel),
  )
  const wholeFields = Map.groupBy(whole, ({ parent }) => parent)
  return [
    ...Array.from(wholeFields.values()).flatMap((pairs) =>
      pairs.map(({ parent, child }) => conflict('MIXED_BINDING_CONFLICT', parent, child)),
    ),
    ...containers.map(({ array, object }) => conflict('CONTAINER_SHAPE_BINDING_CONFLICT', array, object)),
    ...nested.map(({ parent, child }) => conflict('ANCESTOR_DESCENDANT_BINDING_CONFLICT', child, parent)),
  ]
}

/** Lists whose bound elements leave a gap that they did not leave before. */
export function addedArrayGaps(
  previous: Iterable<RequestBinding>,
  next: Iterable<RequestBinding>,
): readonly BindingPathConflict[] {
  const gapsBefore = new Map(gapsOf(previous).map(({ arrayPath, indices }) => [arrayPath, missingIntervals(indices)]))
  return gapsOf(next).flatMap(({ arrayPath, indices, firstAfterGap }): BindingPathConflict[] => {
    const before = gapsBefore.get(arrayPath) ?? []
    const isKnown = missingIntervals(indices).every(({ from, to }) =>
      before.some((interval) => interval.from <= from && to <= interval.to),
    )
    if (isKnown) return []
    return [{ code: 'NON_CONTIGUOUS_ARRAY_INDICES', parameterName: firstAfterGap.raw, arrayPath, indices }]
  })
}

/** A name that stands in a list before; the positions count from 0. */
export type NameDuplicate = {
  /** A name that differs only in letters from A to Z is a "caseMismatch". */
  readonly kind: 'exact' | 'caseMismatch'
  readonly previousIndex: number
  readonly inputIndex: number
}

/** Reports a repeated name once, however often it is repeated. */
export function findAsciiCaseDuplicates(names: Iterable<string>): readonly NameDuplicate[] {
  const firstOfName = new Map<string, number>()
  const firstOfFolded = new Map<string, number>()
  const repeated = new Set<string>()
  return Array.from(names).flatMap((name, inputIndex): NameDuplicate[] => {
    const exact = firstOfName.get(name)
    if (exact !== undefined) {
      if (repeated.has(name)) return []
      repeated.add(name)
      return [{ kind: 'exact', previousIndex: exact, inputIndex }]
    }
    firstOfName.set(name, inputIndex)
    const folded = toAsciiLowerCase(name)
    const previousIndex = firstOfFolded.get(folded)
    if (previousIndex !== undefined) return [{ kind: 'caseMismatch', previousIndex, inputIndex }]
    firstOfFolded.set(folded, inputIndex)
    return []
  })
}

const writtenPaths = (bindings: Iterable<RequestBinding>): readonly PropertyPath[] =>
  Array.from(bindings)
    .filter(({ kind }) => !WITHOUT_WRITE.has(kind))
    .map(({ parameterName }) => PropertyPath.fromBindingParameterPath(parameterName))

const conflict = (
  code: Exclude<BindingPathConflict['code'], 'NON_CONTIGUOUS_ARRAY_INDICES'>,
  path: PropertyPath,
  other: PropertyPath,
): BindingPathConflict => ({ code, parameterName: path.raw, otherParameterName: other.raw })

const gapsOf = (bindings: Iterable<RequestBinding>) =>
  PropertyPath.nonContiguousArrayIndices(writtenPaths(bindings), (path) => path)

/** The runs of positions below the last one that ascending indices leave out. */
const missingIntervals = (indices: readonly number[]): { readonly from: number; readonly to: number }[] =>
  indices.flatMap((index, position) => {
    const from = (indices[position - 1] ?? -1) + 1
    return from < index ? [{ from, to: index - 1 }] : []
  })
