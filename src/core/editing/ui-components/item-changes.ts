import type { UiComponentDefinition } from '#core/model/ui-components/component-definition.ts'
import type { UiComponentItem } from '#core/model/ui-components/component-item.ts'
import type { UiComponentItemId } from '#core/values/names/identifiers.ts'

/** In its place when the component has it, else at the end. */
export const withItem = (component: UiComponentDefinition, item: UiComponentItem): UiComponentDefinition => ({
  ...component,
  items: new Map(component.items).set(item.id, item),
})

export function withoutItem(component: UiComponentDefinition, itemId: UiComponentItemId): UiComponentDefinition {
  const items = new Map(component.items)
  return items.delete(itemId) ? { ...component, items } : component
}

/** One place up or down; the same component at either end. */
export function withItemMoved(
  component: UiComponentDefinition,
  itemId: UiComponentItemId,
  step: -1 | 1,
): UiComponentDefinition {
  const items = [...component.items]
  const place = items.findIndex(([id]) => id === itemId)
  const [moved, other] = [items[place], items[place + step]]
  if (moved === undefined || other === undefined) return component
  return { ...component, items: new Map(items.with(place, other).with(place + step, moved)) }
}
