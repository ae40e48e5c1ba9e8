import type { FormField } from '#core/catalog/schema/form-schema.ts'
import type { mappingKindOffers } from '#core/editing/action-transforms/mapping-kinds.ts'
import { mappingsOfParts, startInside, withoutField } from '#core/editing/action-transforms/start-output.ts'
import type { OutputParameterMapping } from '#core/model/action-transforms/output-mapping.ts'
import { switchWholeMode, withoutSlotMappings } from '#core/model/action-transforms/output-mapping-editing.ts'
import type { ActionTransformParameter } from '#core/model/action-transforms/transform-parameter.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { namedOrOnly } from '#ui/pages/transform-call/argument-sources.ts'
import type { FittingKey } from './mapped-values.ts'

const SOURCES = {
  parameter: 'parameter',
  static: 'static',
  placeholder: 'placeholder',
  resourceKey: 'resourceKey',
  mountedResourceProperty: 'resourceKey',
} as const satisfies Readonly<Record<OutputParameterMapping['kind'], string>>

/** How a field is filled that holds others: one by one. */
type PartsSource = 'fields' | 'elements'

export type MappingSource = (typeof SOURCES)[keyof typeof SOURCES] | PartsSource

type Mappings = readonly OutputParameterMapping[]

export const mappingSourceOf = (mapping: OutputParameterMapping | undefined): MappingSource =>
  SOURCES[mapping?.kind ?? 'static']

type MappingSourceOption = { readonly source: MappingSource; readonly isUnavailable?: boolean }

/** From where a field can be filled. Nobody writes the whole of an object or list by hand, unless it was stored so. */
export function mappingSources(
  kinds: ReturnType<typeof mappingKindOffers>['availableKinds'],
  present: MappingSource,
  parts: PartsSource | undefined,
): readonly MappingSourceOption[] {
  const whole = kinds.map(
    (kind): MappingSourceOption =>
      kind.status === 'offered'
        ? { source: SOURCES[kind.offer.kind] }
        : { source: SOURCES[kind.kind], isUnavailable: true },
  )
  const offered =
    parts === undefined
      ? whole
      : [{ source: parts }, ...whole.filter(({ source }) => source !== 'static' || source === present)]
  return offered.filter(({ source }, index) => offered.findIndex((other) => other.source === source) === index)
}

type FilledField = { readonly path: BindingParameterPath; readonly slot: Pick<FormField, 'name' | 'type'> }

type Offered = {
  /** Those that the field can take. */
  readonly parameters: readonly Pick<ActionTransformParameter, 'name'>[]
  readonly keys: readonly Pick<FittingKey, 'mappingAt'>[]
  /** That the field had before its whole got another source. */
  readonly parts: Mappings
}

/** The request with a field from another source. Without a key of a resource that fits it stays as it is. */
export function fillFrom(
  mappings: Mappings,
  { path, slot: { name, type } }: FilledField,
  source: MappingSource,
  { parameters, keys, parts }: Offered,
): Mappings {
  const place = { parameterName: path, type }
  switch (source) {
    case 'fields':
    case 'elements': {
      const whole = mappings.find(({ parameterName }) => parameterName === path)
      return [
        ...withoutSlotMappings(mappings, path),
        ...(parts.length > 0 ? parts : mappingsOfParts(type, path, whole)),
      ]
    }
    case 'resourceKey': {
      const [key] = keys
      return key === undefined ? mappings : [...withoutSlotMappings(mappings, path), key.mappingAt(path)]
    }
    case 'parameter': {
      const parameter = namedOrOnly(name, parameters)
      return switchWholeMode(mappings, place, { mode: source, ...(parameter && { sourceParameter: parameter.name }) })
    }
    default:
      return switchWholeMode(mappings, place, { mode: source })
  }
}

/** A field that may be left out: switched on it has what it needs. An object may need nothing inside it. */
export function switchField(mappings: Mappings, { path, slot: { type } }: FilledField, isOn: boolean): Mappings {
  if (!isOn) return withoutField(mappings, path)
  const started = startInside(type, path)
  return started.length > 0
    ? [...mappings, ...started]
    : switchWholeMode(mappings, { parameterName: path, type }, { mode: 'static' })
}
