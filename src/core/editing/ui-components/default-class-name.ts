/*
 * Proposes a name and a class name for a UI component item from the property or action it is bound
 * to. withProposedNames is the entry for filling an item: it asks subjectNameOf for the subject
 * and deriveDefaultClassName for a class built from that same subject plus a suffix for the kind.
 * For items other than buttons, the subject comes from the first property found in the item's
 * value or condition. Each step yields undefined when nothing is bound yet, so a half-configured
 * item passes through without an invented name.
 */
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import {
  isUiConditionDrivenItem,
  UiButtonActionItem,
  type UiComponentItem,
  type UiComponentItemKind,
} from '#core/model/ui-components/component-item.ts'
import type { UiCondition } from '#core/model/ui-components/condition.ts'
import type { UiValueSource } from '#core/model/ui-components/value-source.ts'
import type { UiItemOwner } from '#core/validation/ui-components/item-owner.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { upperFirst } from '#core/values/names/letter-case.ts'
import { ComponentClassName, UnverifiedComponentClassName } from '#core/values/names/names.ts'
import { freeName } from '#core/values/names/suggested-names.ts'
import { Result } from '#core/values/result.ts'

/**
 * Keyed by every item kind, so a new kind does not compile until it has a suffix. Both label kinds
 * share one: a property called cost gives the candidate CostText for either, and freeName has to
 * settle the clash.
 */
const CLASS_SUFFIXES: Readonly<Record<UiComponentItemKind, string>> = {
  label: 'Text',
  templateLabel: 'Text',
  value: 'Value',
  image: 'Image',
  gauge: 'Gauge',
  countdown: 'Countdown',
  buttonAction: 'Button',
  activeToggle: 'Visibility',
  interactable: 'Interactable',
}

/** What the item shows or does, as the property or action is called; nothing as long as none is chosen. */
export function subjectNameOf(
  item: UiComponentItem,
  { properties, actions }: Pick<UiItemOwner, 'properties' | 'actions'>,
): string | undefined {
  if (item.kind !== 'buttonAction') {
    const propertyId = propertyIdOfContent(item)
    return propertyId && properties.byId.get(propertyId)?.name
  }
  // A button without a valid target gives undefined here instead of an error, and the key is then
  // undefined too.
  const target = Result.valueOrUndefined(UiButtonActionItem.target(item))
  const key = target && ExternalResourceRef.actionKey(target.targetResource, target.targetActionKey)
  return actions.find(({ authored }) => authored.stableKey === key)?.authored.methodName.trim()
}

/**
 * Only a direct property source names an item; a literal, a value of another row or a table band
 * gives undefined.
 */
const propertyIdOf = (source: UiValueSource | undefined): PropertyId | undefined =>
  source?.kind === 'property' ? source.propertyId : undefined

function propertyIdOfContent(item: Exclude<UiComponentItem, UiButtonActionItem>): PropertyId | undefined {
  // Has to come first: it takes out the items that hold a condition, which leaves items with
  // sources for the lines below.
  if (isUiConditionDrivenItem(item)) return findFirstConditionPropertyId(item.condition)
  // A gauge is called after its current value; min and max play no part.
  if (item.kind === 'gauge') return propertyIdOf(item.current)
  return item.kind === 'templateLabel'
    ? firstOf(item.sources, ({ source }) => propertyIdOf(source))
    : propertyIdOf(item.source)
}

function firstOf<Item, Found>(items: readonly Item[], find: (item: Item) => Found | undefined): Found | undefined {
  for (const item of items) {
    const found = find(item)
    // Compares with undefined, so the search ends at the first real find and later entries are not
    // visited.
    if (found !== undefined) return found
  }
  return undefined
}

function findFirstConditionPropertyId(condition: UiCondition): PropertyId | undefined {
  switch (condition.kind) {
    case 'truthy':
      return propertyIdOf(condition.source)
    case 'not':
      return findFirstConditionPropertyId(condition.child)
    case 'and':
    case 'or':
      // Depth first, in the order of the children: for "rowElement and truthy(cost)" the first
      // child gives nothing, so cost is found.
      return firstOf(condition.children, findFirstConditionPropertyId)
    case 'comparison':
      // The right side counts only when the left is no property, as in 0 < cost.
      return propertyIdOf(condition.lhs) ?? propertyIdOf(condition.rhs)
    case 'rowElement':
      return undefined
    default:
      return assertNever(condition)
  }
}

/** Nothing when no class could be called so. */
function deriveDefaultClassName(
  item: UiComponentItem,
  owner: Pick<UiItemOwner, 'properties' | 'actions'>,
): ComponentClassName | undefined {
  const subject = subjectNameOf(item, owner)
  // An empty subject, such as a method name of blanks after trimming, counts as none; otherwise
  // the suffix alone would become the class.
  return subject
    ? Result.valueOrUndefined(ComponentClassName.create(`${upperFirst(subject)}${CLASS_SUFFIXES[item.kind]}`))
    : undefined
}

/** With a name and a class as soon as both can be told. What is there stays, whatever the item shows later. */
export function withProposedNames(
  item: UiComponentItem,
  owner: Pick<UiItemOwner, 'properties' | 'actions'>,
  isClassTaken: (name: string) => boolean,
): UiComponentItem {
  // Uses || and not ??, because an unnamed item holds an empty string, which ?? would keep.
  const name = item.name || subjectNameOf(item, owner) || ''
  const proposed = item.componentClassName === '' ? deriveDefaultClassName(item, owner) : undefined
  // Hands back the same object when there is nothing to add, so callers can compare by identity.
  if (name === item.name && proposed === undefined) return item
  return {
    ...item,
    name,
    ...(proposed && { componentClassName: UnverifiedComponentClassName(freeName(proposed, isClassTaken)) }),
  }
}
