import { mapIfChanged, withMembers } from '#core/values/collections/collection.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { UiComponentItem } from './component-item.ts'
import type { UiCondition } from './condition.ts'
import type { UiValueSource } from './value-source.ts'

/** `comparedWith` is the other side of a comparison. */
type SourceMapper = (source: UiValueSource, comparedWith?: UiValueSource) => UiValueSource

/** The item with other sources in the place of its own; the same item when none of them changes. */
export function mapItemSources(item: UiComponentItem, mapper: SourceMapper): UiComponentItem {
  const map: SourceMapper = (source, comparedWith) =>
    source.kind === 'tableBand'
      ? withMembers(source, { table: map(source.table), position: map(source.position) })
      : mapper(source, comparedWith)
  switch (item.kind) {
    case 'label':
    case 'value':
    case 'countdown':
    case 'image':
      return withMembers(item, { source: map(item.source) })
    case 'gauge': {
      const { current, max, min } = item
      return withMembers(item, { current: map(current), max: map(max), ...(min !== undefined && { min: map(min) }) })
    }
    case 'buttonAction':
      return withMembers(item, {
        arguments: mapIfChanged(item.arguments, (one) => withMembers(one, { source: map(one.source) })),
      })
    case 'activeToggle':
    case 'interactable':
      return withMembers(item, { condition: mapConditionSources(item.condition, map) })
    case 'templateLabel':
      return withMembers(item, {
        sources: mapIfChanged(item.sources, (one) => withMembers(one, { source: map(one.source) })),
      })
    default:
      return assertNever(item)
  }
}

function mapConditionSources(condition: UiCondition, map: SourceMapper): UiCondition {
  switch (condition.kind) {
    case 'truthy':
      return withMembers(condition, { source: map(condition.source) })
    case 'comparison': {
      const { lhs, rhs } = condition
      return withMembers(condition, { lhs: map(lhs, rhs), rhs: map(rhs, lhs) })
    }
    case 'rowElement':
      return withMembers(condition, { list: map(condition.list) })
    case 'and':
    case 'or':
      return withMembers(condition, {
        children: mapIfChanged(condition.children, (child) => mapConditionSources(child, map)),
      })
    case 'not':
      return withMembers(condition, { child: mapConditionSources(condition.child, map) })
    default:
      return assertNever(condition)
  }
}
