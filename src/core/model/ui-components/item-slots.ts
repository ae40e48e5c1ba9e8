import type { RestorePath } from '#core/values/errors/restore-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { UiComponentItem, UiSourceSlot } from './component-item.ts'
import type { UiCondition } from './condition.ts'

/** Names a place inside an item, for findings and for the controls to which they lead. */
export const UiSlot = {
  className: 'componentClassName',
  action: 'targetActionKey',
  template: 'template',
  condition: 'condition',

  below: (slot: string, ...steps: readonly (string | number)[]): string => [slot, ...steps].join('.'),

  ofArgument: (parameterName: string): string => `arguments.${parameterName}`,

  ofTemplateKey: (key: string): string => `sources.${key}`,

  ofSource(slot: UiSourceSlot): string {
    switch (slot.kind) {
      case 'singleSource':
        return 'source'
      case 'gaugeCurrent':
        return 'current'
      case 'gaugeMax':
        return 'max'
      case 'gaugeMin':
        return 'min'
      case 'templateSource':
        return UiSlot.ofTemplateKey(slot.key)
      case 'buttonArgument':
        return UiSlot.ofArgument(slot.parameterName)
      default:
        return assertNever(slot)
    }
  },

  /** People know the arguments of an item by their names, not by their positions. */
  ofPath(item: UiComponentItem, [first = '', index, ...rest]: RestorePath): string {
    const at = typeof index === 'number' ? index : -1
    if (first === 'arguments' && item.kind === 'buttonAction') {
      return UiSlot.ofArgument(item.arguments[at]?.parameterName ?? '')
    }
    if (first === 'sources' && item.kind === 'templateLabel') return UiSlot.ofTemplateKey(item.sources[at]?.key ?? '')
    if (first === 'targetResource') return UiSlot.action
    return UiSlot.below(String(first), ...(index === undefined ? [] : [index, ...rest]))
  },
}

/** A test of a condition with the place where it stands. */
type PlacedTest = {
  readonly slot: string
  readonly test: Extract<UiCondition, { readonly kind: 'truthy' | 'comparison' | 'rowElement' }>
}

/** From left to right. */
export function placedTestsOf(condition: UiCondition, slot: string = UiSlot.condition): readonly PlacedTest[] {
  switch (condition.kind) {
    case 'and':
    case 'or':
      return condition.children.flatMap((child, index) => placedTestsOf(child, UiSlot.below(slot, 'children', index)))
    case 'not':
      return placedTestsOf(condition.child, UiSlot.below(slot, 'child'))
    default:
      return [{ slot, test: condition }]
  }
}
