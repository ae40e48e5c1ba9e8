import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'
import { parseTimestamp } from '#core/values/types/timestamp.ts'

/** Values of a row by property, or nothing where the cell is empty. Properties that are absent do not matter. */
export type SampledRow = ReadonlyMap<PropertyId, StaticValue | undefined>

/** What the game shows for the property while nothing is read; nothing for an optional one, which is then empty. */
export function resetValueOf({ requirement, type }: DomainTypeProperty): StaticValue | undefined {
  if (requirement.kind !== 'always' || type.kind !== 'primitive') return undefined
  return RESET_VALUES[type.primitiveType]
}

/** No row has an empty time where one is required. */
const RESET_VALUES: Readonly<Record<PrimitiveType, StaticValue | undefined>> = {
  string: '',
  timestamp: undefined,
  int32: 0,
  int64: 0,
  float32: 0,
  float64: 0,
  bool: false,
}

const MAX_ROWS = 4096

/** With what conditions compare a property. */
export type ComparedProperty = { readonly property: DomainTypeProperty; readonly constants: StaticValue[] }

/**
 * Rows of which one stands for each that there can be, as far as conditions tell rows apart: they only compare the
 * properties with the given constants. Nothing when there would be too many.
 */
export function sampleRows(compared: readonly ComparedProperty[]): readonly SampledRow[] | undefined {
  let rows: readonly SampledRow[] = [new Map()]
  for (const { property, constants } of compared) {
    const samples = sampleValues(property, constants)
    if (rows.length * samples.length > MAX_ROWS) return undefined
    rows = rows.flatMap((row) => samples.map((value) => new Map([...row, [property.id, value]])))
  }
  return rows
}

function sampleValues(
  property: DomainTypeProperty,
  constants: readonly StaticValue[],
): readonly (StaticValue | undefined)[] {
  const values = new Set<StaticValue | undefined>(valuesBeside(property, constants))
  if (property.requirement.kind !== 'always') values.add(undefined)
  return [...values]
}

function valuesBeside({ type }: DomainTypeProperty, constants: readonly StaticValue[]): StaticValue[] {
  switch (type.kind) {
    case 'enum': {
      const other = type.values.find((value) => !constants.includes(value))
      return [...type.values.filter((value) => constants.includes(value)), ...(other === undefined ? [] : [other])]
    }
    case 'ref':
      return textsBeside(constants)
    case 'primitive':
      switch (type.primitiveType) {
        case 'bool':
          return [true, false]
        case 'string':
          // A text can be meant to be empty.
          return [...textsBeside(constants), '']
        case 'timestamp':
          return timesBeside(constants)
        default:
          return numbersBeside(constants, type.primitiveType === 'float32' || type.primitiveType === 'float64')
      }
    default:
      return [[]]
  }
}

function textsBeside(constants: readonly StaticValue[]): StaticValue[] {
  const texts = constants.filter((value) => typeof value === 'string' && value.trim() !== '')
  return [...texts, `other${texts.join('')}`]
}

function timesBeside(constants: readonly StaticValue[]): StaticValue[] {
  const instants = constants.flatMap((value) => Result.valueOrUndefined(parseTimestamp(value)) ?? [])
  return [0, ...instants.flatMap((instant) => [instant - 1, instant, instant + 1])].map((instant) =>
    new Date(instant).toISOString(),
  )
}

function numbersBeside(constants: readonly StaticValue[], takesFractions: boolean): StaticValue[] {
  const numbers = constants.filter((value) => typeof value === 'number').sort((a, b) => a - b)
  const between = numbers.slice(1).map((number, index) => ((numbers[index] ?? number) + number) / 2)
  return [0, 1, ...numbers.flatMap((number) => [number - 1, number, number + 1]), ...between].filter(
    (number) => takesFractions || Number.isInteger(number),
  )
}
