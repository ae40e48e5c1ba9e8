import type { ValueBindingKind } from '#core/model/bindings/value-binding.ts'
import { repeatedItems } from '#core/values/collections/occurrence-matching.ts'
import { toAsciiLowerCase } from '#core/values/json/json-kind.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { ResourceKind } from '#core/values/names/resource-key.ts'
import type { BindingPathConflict } from '#core/values/paths/binding-path-conflict.ts'
import { BindingParameterPath, PropertyPath } from '#core/values/paths/property-path.ts'

/** A binding of one request. */
type RequestBinding = { readonly kind: string; readonly parameterName: BindingParameterPath | KvxPropertyName }

/** Two bindings of which one writes into the other. */
export type OverlappingWrites = Exclude<BindingPathConflict, { readonly code: 'NON_CONTIGUOUS_ARRAY_INDICES' }>

/** Bindings of these kinds fill no field of the request. */
const WITHOUT_WRITE: ReadonlySet<string> = new Set<ValueBindingKind>(['skip', 'domainProperties'])

/** Bindings of one request that write overlapping paths: whole fields first, then lists, then nested paths. */
export const bindingWriteConflicts = (bindings: Iterable<RequestBinding>): readonly OverlappingWrites[] =>
  overlapsOf(writtenPaths(bindings))

function overlapsOf(written: readonly PropertyPath[]): readonly OverlappingWrites[] {
  if (!written.some(({ isBelowTopLevel }) => isBelowTopLevel)) return []
  const { ancestors, containers } = PropertyPath.findOverlaps(written, (path) => path)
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

/** Nearly all bindings do, and so need no closer look. */
function fillFieldsOfTheirOwn(bindings: Iterable<RequestBinding>): boolean {
  const names = new Set<string>()
  let count = 0
  for (const { parameterName } of bindings) {
    if (parameterName.includes('.') || parameterName.includes('[')) return false
    names.add(parameterName.toLowerCase())
    count += 1
  }
  return names.size === count
}

/** Lists whose bound elements leave a gap. */
const arrayGaps = (written: readonly PropertyPath[]) =>
  PropertyPath.nonContiguousArrayIndices(
    written.filter(({ isBelowTopLevel }) => isBelowTopLevel),
    (path) => path,
  ).map(({ arrayPath, indices, firstAfterGap }) => ({
    code: 'NON_CONTIGUOUS_ARRAY_INDICES' as const,
    parameterName: firstAfterGap.raw,
    arrayPath,
    indices,
  }))

/** Bindings of player data fill whole fields, so that only a field bound twice is a conflict. */
export function bindingPathConflicts(
  bindings: Iterable<RequestBinding>,
  resourceKind: ResourceKind,
): readonly BindingPathConflict[] {
  if (fillFieldsOfTheirOwn(bindings)) return []
  const written = writtenPaths(bindings)
  const duplicates = duplicateWrites(written)
  return resourceKind === 'userData' ? duplicates : [...overlapsOf(written), ...duplicates, ...arrayGaps(written)]
}

/**
 * The conflicts one by one, so that none hides another: each pair of names once, each further copy of a name, and each
 * missing position of a list.
 */
export function everyPathConflict(
  bindings: Iterable<RequestBinding>,
  resourceKind: ResourceKind,
): readonly BindingPathConflict[] {
  if (fillFieldsOfTheirOwn(bindings)) return []
  const written = writtenPaths(bindings)
  const names = written.map(({ raw }) => raw)
  const duplicate = (code: 'DUPLICATE_BINDING' | 'DUPLICATE_BINDING_CASE_MISMATCH', name: string, other: string) =>
    ({ code, parameterName: name, otherParameterName: other }) as const
  const copies = repeatedItems(names, (name) => name).map(({ item }) => duplicate('DUPLICATE_BINDING', item, item))
  const spellings = Array.from(Map.groupBy(new Set(names), toAsciiLowerCase).values()).flatMap((variants) =>
    variants
      .toSorted()
      .flatMap((name, index, sorted) =>
        sorted.slice(0, index).map((other) => duplicate('DUPLICATE_BINDING_CASE_MISMATCH', name, other)),
      ),
  )
  if (resourceKind === 'userData') return [...copies, ...spellings]
  const overlaps = new Map(overlapsOf(written).map((overlap) => [Object.values(overlap).join(' '), overlap]))
  const gaps = arrayGaps(written).flatMap((gap) =>
    Array.from({ length: (gap.indices.at(-1) ?? 0) + 1 - gap.indices.length }, () => gap),
  )
  return [...copies, ...spellings, ...overlaps.values(), ...gaps]
}

/** A name that stands in a list before; the positions count from 0. */
type NameDuplicate = {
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

function duplicateWrites(written: readonly PropertyPath[]): readonly BindingPathConflict[] {
  const names = written.map(({ raw }) => raw)
  return findAsciiCaseDuplicates(names).flatMap(({ kind, previousIndex, inputIndex }): BindingPathConflict[] => {
    const [parameterName, otherParameterName] = [names[inputIndex], names[previousIndex]]
    if (parameterName === undefined || otherParameterName === undefined) return []
    const code = kind === 'exact' ? 'DUPLICATE_BINDING' : 'DUPLICATE_BINDING_CASE_MISMATCH'
    return [{ code, parameterName, otherParameterName }]
  })
}

const writtenPaths = (bindings: Iterable<RequestBinding>): readonly PropertyPath[] =>
  Array.from(bindings)
    .filter(({ kind }) => !WITHOUT_WRITE.has(kind))
    .map(({ parameterName }) => PropertyPath.fromBindingParameterPath(BindingParameterPath.trusted(parameterName)))

const conflict = (code: OverlappingWrites['code'], path: PropertyPath, other: PropertyPath): OverlappingWrites => ({
  code,
  parameterName: path.raw,
  otherParameterName: other.raw,
})
