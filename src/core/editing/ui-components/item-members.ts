import type { UiButtonActionItem, UiComponentItem } from '#core/model/ui-components/component-item.ts'
import type { UiTableBandSource, UiValueSource } from '#core/model/ui-components/value-source.ts'
import { withItemFor } from '#core/values/collections/list-change.ts'
import { UnverifiedKvxActionParameterName } from '#core/values/names/catalog-names.ts'

/** The members of items in which a value stands. */
export type SourceMember = 'source' | 'current' | 'max' | 'min'

/** An item that others have made one of another kind may have no place for what was chosen: it stays as it is. */
export function withSource(item: UiComponentItem, member: SourceMember, source: UiValueSource): UiComponentItem {
  if (member !== 'min') return member in item ? { ...item, [member]: source } : item
  if (item.kind !== 'gauge') return item
  const { min: _, ...gauge } = item
  return source.kind === 'unset' ? gauge : { ...gauge, min: source }
}

/** Which value lies in the band at an end of a gauge, and which end of the band counts. */
export function withBand(
  item: UiComponentItem,
  member: 'max' | 'min',
  members: Partial<Pick<UiTableBandSource, 'position' | 'edge'>>,
): UiComponentItem {
  const band = item.kind === 'gauge' ? item[member] : undefined
  return band?.kind === 'tableBand' ? withSource(item, member, { ...band, ...members }) : item
}

export function withDescription({ description: _, ...item }: UiComponentItem, typed: string): UiComponentItem {
  const description = typed.trim()
  return description === '' ? item : { ...item, description }
}

/** What stands there as long as the row has no value. */
export function withFallback(item: UiComponentItem, typed: string): UiComponentItem {
  const text = typed === '' ? undefined : typed
  switch (item.kind) {
    case 'image':
      return { ...item, fallback: text }
    case 'label':
    case 'countdown':
    case 'templateLabel':
      return { ...item, fallbackText: text }
    default:
      return item
  }
}

/** What a press hands over for a parameter of its action. */
export function withArgument(item: UiButtonActionItem, name: string, source: UiValueSource): UiButtonActionItem {
  const parameterName = UnverifiedKvxActionParameterName(name)
  const argument = source.kind === 'unset' ? undefined : { parameterName, source }
  return { ...item, arguments: withItemFor(item.arguments, (each) => each.parameterName === name, argument) }
}
