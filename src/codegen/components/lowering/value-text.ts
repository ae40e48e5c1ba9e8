/** Values of a row as C#. All expressions read `model`. */
import type { ShownMember } from '#codegen/components/planning/shown-models.ts'
import { boolLiteral, parseCSharpNumericLiteral, serializeCSharpStringLiteral } from '#codegen/csharp-text/literals.ts'
import { INVARIANT_CULTURE } from '#codegen/csharp-text/single-expression.ts'
import type { UiLiteralValue } from '#core/model/ui-components/value-source.ts'
import { PropertyType } from '#core/values/types/property-type.ts'

const VALUE_TYPES: ReadonlySet<string> = new Set(['int', 'long', 'float', 'double', 'bool', 'DateTime'])

/** The plain value, or null while there is none. */
export const plainValue = ({ name, isNullable, isBranded }: ShownMember): string =>
  isBranded && isNullable ? `(model.${name}?.Value)` : `model.${name}${isBranded ? '.Value' : ''}`

/** The plain value, or what a variable of its type begins with while there is none. */
export function presentValue(member: ShownMember): string {
  const value = plainValue(member)
  if (!member.isNullable) return value
  if (!VALUE_TYPES.has(member.csharpType)) return `(${value} ?? string.Empty)`
  return `${value}.GetValueOrDefault()`
}

/** A text in several languages, in the one of the player. */
const localizedText = ({ name, isNullable }: ShownMember): string =>
  `(model.${name}${isNullable ? '?' : ''}.Resolve(KvxLocale.Current) ?? string.Empty)`

/** What a condition compares. */
export const comparedValue = (member: ShownMember): string =>
  member.type.kind === 'localizedString' ? localizedText(member) : plainValue(member)

/** As players read it: numbers as they are written in their country, times by their clock. */
export const displayedValue = (member: ShownMember): string =>
  PropertyType.isTimestampPrimitive(member.type)
    ? `model.${member.name}${member.isNullable ? '?' : ''}.ToLocalTime().ToString("g")`
    : comparedValue(member)

/** The same on every device. */
export const invariantText = (member: ShownMember): string =>
  `System.Convert.ToString(${comparedValue(member)}, ${INVARIANT_CULTURE})`

/** A missing number counts as 0. */
export const numericValue = (member: ShownMember): string =>
  `System.Convert.ToDouble(${plainValue(member)}, ${INVARIANT_CULTURE})`

/** With every digit, also of whole numbers that are larger than those of scripts. */
export const numericLiteral = (value: UiLiteralValue): string => `${parseCSharpNumericLiteral(value)?.canonical ?? 0}d`

export function displayedLiteral(value: UiLiteralValue): string {
  if (value === null) return 'string.Empty'
  if (typeof value === 'boolean') return boolLiteral(value)
  return typeof value === 'number' ? numericLiteral(value) : serializeCSharpStringLiteral(value)
}
