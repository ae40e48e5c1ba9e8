import { mapIfChanged, withMembers } from '#core/values/collections/collection.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { UiComponentItem } from './component-item.ts'
import type { UiCondition } from './condition.ts'
import { UiSlot } from './item-slots.ts'
import type { UiValueSource } from './value-source.ts'

/** `comparedWith` is the other side of a comparison. */
type SourceMapper = (source: UiValueSource, slot: string, comparedWith?: UiValueSource) => UiValueSource

/** The item with other sources in the place of its own; the same item when none of them changes. */
export function mapItemSources(item: UiComponentItem, mapper: SourceMapper): UiComponentItem {
  const map: SourceMapper = (source, slot, comparedWith) =>
    source.kind === 'tableBand'
      ? withMembers(source, {
          table: map(source.table, UiSlot.below(slot, 'table')),
          position: map(source.position, UiSlot.below(slot, 'position')),
        })
      : mapper(source, slot, comparedWith)
  switch (item.kind) {
    case 'label':
    case 'value':
    case 'countdown':
    case 'image':
      return withMembers(item, { source: map(item.source, 'source') })
    case 'gauge': {
      const { current, max, min } = item
      return withMembers(item, {
        current: map(current, 'current'),
        max: map(max, 'max'),
        ...(min !== undefined && { min: map(min, 'min') }),
      })
    }
    case 'buttonAction':
      return withMembers(item, {
        arguments: mapIfChanged(item.arguments, (one) =>
          withMembers(one, { source: map(one.source, UiSlot.ofArgument(one.parameterName)) }),
        ),
      })
    case 'activeToggle':
    case 'interactable':
      return withMembers(item, { condition: mapConditionSources(item.condition, map, UiSlot.condition) })
    case 'templateLabel':
      return withMembers(item, {
        sources: mapIfChanged(item.sources, (one) =>
          withMembers(one, { source: map(one.source, UiSlot.ofTemplateKey(one.key)) }),
        ),
      })
    default:
      return assertNever(item)
  }
}

function mapConditionSources(condition: UiCondition, map: SourceMapper, slot: string): UiCondition {
  switch (condition.kind) {
    case 'truthy':
      return withMembers(condition, { source: map(condition.source, UiSlot.below(slot, 'source')) })
    case 'comparison': {
      const { lhs, rhs } = condition
      return withMembers(condition, {
        lhs: map(lhs, UiSlot.below(slot, 'lhs'), rhs),
        rhs: map(rhs, UiSlot.below(slot, 'rhs'), lhs),
      })
    }
    case 'rowElement':
      return withMembers(condition, { list: map(condition.list, UiSlot.below(slot, 'list')) })
    case 'and':
    case 'or':
      return withMembers(condition, {
        children: mapIfChanged(condition.children, (child, index) =>
          mapConditionSources(child, map, UiSlot.below(slot, 'children', index)),
        ),
      })
    case 'not':
      return withMembers(condition, { child: mapConditionSources(condition.child, map, UiSlot.below(slot, 'child')) })
    default:
      return assertNever(condition)
  }
}
