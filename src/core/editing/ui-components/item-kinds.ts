import {
  emptyUiComponentItem,
  type UiComponentItem,
  type UiComponentItemKind,
  uiComponentItemSources,
} from '#core/model/ui-components/component-item.ts'
import { UiSourcePolicy } from '#core/validation/ui-components/source-policy.ts'

/** As people look for them: what shows something, what acts, what decides. */
export const UI_ITEM_KINDS: readonly UiComponentItemKind[] = [
  'label',
  'templateLabel',
  'value',
  'image',
  'gauge',
  'countdown',
  'buttonAction',
  'activeToggle',
  'interactable',
]

/** The item as one of another kind, with what both can have: its names, and what it shows or decides. */
export function withItemKind(item: UiComponentItem, kind: UiComponentItemKind): UiComponentItem {
  if (item.kind === kind) return item
  const { id, name, componentClassName, description } = item
  const common = { id, name, componentClassName, ...(description !== undefined && { description }) }
  const next = { ...emptyUiComponentItem(kind, id), ...common }
  if ('condition' in item && 'condition' in next) return { ...next, condition: item.condition }
  const [shown] = uiComponentItemSources(item)
  if (shown === undefined || shown.kind === 'buttonArgument') return next
  const isTaken = (slotKind: 'singleSource' | 'gaugeCurrent') =>
    UiSourcePolicy.sourceKindsFor(kind, slotKind).some((each) => each === shown.source.kind)
  if ('source' in next) return isTaken('singleSource') ? { ...next, source: shown.source } : next
  if ('current' in next) return isTaken('gaugeCurrent') ? { ...next, current: shown.source } : next
  return next
}
