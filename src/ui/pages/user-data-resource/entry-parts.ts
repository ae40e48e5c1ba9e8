import type {
  ElementProjectionBinding,
  ElementProjectionEntry,
} from '#core/model/bindings/user-data/element-projection-binding.ts'
import type {
  TransformDecodeBinding,
  TransformDecodeEntry,
} from '#core/model/bindings/user-data/transform-decode-binding.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'

/** What a part of an entry does: its value goes into a property, or only entries with a certain value are meant. */
export type EntryPart =
  | { readonly kind: 'skip' }
  | { readonly kind: 'domainProperty'; readonly propertyId: PropertyId }
  | { readonly kind: 'static'; readonly value: StaticValue }

/** Only what is complete becomes part of the entry. */
type PartChoice = {
  readonly part: EntryPart
  /** The source for which nothing is chosen yet. */
  readonly choosing?: 'domainProperty' | 'static'
}

const LEFT_OUT: EntryPart = { kind: 'skip' }

/** The part with another source: it goes into the only property that takes it, or a person chooses one. */
export function partFrom(
  source: EntryPart['kind'],
  present: EntryPart,
  properties: readonly { readonly value: string }[],
): PartChoice {
  if (source === 'domainProperty') {
    const [only, ...others] = properties
    return only !== undefined && others.length === 0
      ? { part: { kind: source, propertyId: PropertyId.trusted(only.value) } }
      : { part: present, choosing: source }
  }
  const part = present.kind === 'skip' ? present : LEFT_OUT
  return source === 'static' ? { part, choosing: source } : { part }
}

/** The part with the value that entries must have. An emptied one is still to be entered. */
export const partOfValue = (value: StaticValue): PartChoice =>
  value === null ? { part: LEFT_OUT, choosing: 'static' } : { part: { kind: 'static', value } }

export function partOfRecord({ selectors, projections }: ElementProjectionEntry, name: KvxPropertyName): EntryPart {
  const projection = projections.find(({ fieldName }) => fieldName === name)
  if (projection !== undefined) return { kind: 'domainProperty', propertyId: projection.targetPropertyId }
  const selector = selectors.find(({ fieldName }) => fieldName === name)
  return selector === undefined ? LEFT_OUT : { kind: 'static', value: selector.value }
}

export function withRecordPart(
  { selectors, projections }: ElementProjectionEntry,
  fieldName: KvxPropertyName,
  part: EntryPart,
): ElementProjectionEntry {
  const isOther = (held: { readonly fieldName: KvxPropertyName }) => held.fieldName !== fieldName
  const others = { selectors: selectors.filter(isOther), projections: projections.filter(isOther) }
  switch (part.kind) {
    case 'skip':
      return others
    case 'static':
      return { ...others, selectors: [...others.selectors, { fieldName, value: part.value }] }
    case 'domainProperty':
      return { ...others, projections: [...others.projections, { fieldName, targetPropertyId: part.propertyId }] }
  }
}

export const partOfAction = ({ arguments: held }: TransformDecodeEntry, name: TransformParameterName): EntryPart =>
  held.find(({ parameterName }) => parameterName === name)?.source ?? LEFT_OUT

export function withActionPart(
  entry: TransformDecodeEntry,
  parameterName: TransformParameterName,
  part: EntryPart,
): TransformDecodeEntry {
  const others = entry.arguments.filter((argument) => argument.parameterName !== parameterName)
  return { ...entry, arguments: part.kind === 'skip' ? others : [...others, { parameterName, source: part }] }
}

type WithEntries = ElementProjectionBinding | TransformDecodeBinding

/** The binding with another entry at the position, or behind all others; without one that entry goes. */
export const withEntry = <Binding extends WithEntries>(
  binding: Binding,
  index: number,
  entry: Binding['entries'][number] | undefined,
): Binding => ({
  ...binding,
  entries: [...binding.entries].toSpliced(index, 1, ...(entry === undefined ? [] : [entry])),
})
