import type { FilledField } from '#core/rows/binding-analysis/choices/property-choices.ts'
import { isDirectlyBindableCatalogType } from '#core/rows/binding-analysis/type-grading.ts'
import type { FieldSource, SourceOption } from '#ui/pages/resource/source-field.tsx'
import type { RowProperties } from './binding-editing.ts'
import { isNumber } from './property-options.ts'

/** Where the value of a field can come from. What the field has already is always among it. */
export function offeredSources(
  field: FilledField,
  current: FieldSource,
  rows: Pick<RowProperties, 'hasRows' | 'choicesFor'>,
): readonly SourceOption[] {
  const { type, fillsModelRow } = field
  const offered: readonly (SourceOption | false)[] = [
    { source: 'static' },
    rows.hasRows && { source: 'domainProperty', isUnavailable: rows.choicesFor(field).length === 0 },
    // Formulas give numbers.
    rows.hasRows && isNumber(type) && { source: 'expression' },
    !fillsModelRow && isDirectlyBindableCatalogType(type) && { source: 'placeholder' },
  ]
  const options = offered.filter((option) => option !== false)
  return options.some(({ source }) => source === current) ? options : [...options, { source: current }]
}

/** Where the value of a field can come from that holds others, beside one for each of them. */
export function sourcesOfWhole(
  parts: 'fields' | 'elements',
  current: FieldSource,
  { fillsModelRow, hasProperty = false }: { readonly fillsModelRow: boolean; readonly hasProperty?: boolean },
): readonly SourceOption[] {
  // Placeholders stand for what exists while the game runs, and master data is written before.
  const offered = [parts, hasProperty && 'domainProperty', !fillsModelRow && 'placeholder', current] as const
  return [...new Set(offered)].flatMap((source) => (source === false ? [] : [{ source }]))
}
