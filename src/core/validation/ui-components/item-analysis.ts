/*
 * Decides whether a component item can be generated, and gives back either its wiring or the
 * issues found, each tied to a slot of the item. The stages run in a fixed order, and the first
 * one that finds something ends the analysis: the defects handed in, then the source of each slot,
 * then the action of a button or the condition of an item driven by one. Later stages therefore
 * add nothing to a list of earlier issues.
 */
import type { ResolvedDelegatedAction } from '#core/model/compiled-types/delegated-actions/delegated-actions.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { UiItemDefect } from '#core/model/ui-components/component-definition.ts'
import {
  isUiConditionDrivenItem,
  UiButtonActionItem,
  UiComponentItem,
  type UiSourceSlot,
} from '#core/model/ui-components/component-item.ts'
import { UiSlot } from '#core/model/ui-components/item-slots.ts'
import { assertNever } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'
import { checkButtonActionParameters, uiButtonParameters } from './button-parameters.ts'
import type { UiComponentContext } from './component-context.ts'
import { analyzeCondition, type ComparisonTypes } from './condition-analysis.ts'
import type { UiItemIssue } from './item-issue.ts'
import { UiSourcePolicy } from './source-policy.ts'
import { checkTableBandSource } from './wired-sources.ts'

/** What the generated code of an item needs besides the item. */
export type UiItemWiring = {
  /** Only for a button. */
  readonly action?: ResolvedDelegatedAction
  /**
   * Filled from the analysis of the condition; empty for items that are not driven by one.
   */
  readonly comparisonTypes: ComparisonTypes
}

/**
 * Shared by the items that need nothing more. Buttons copy the object but still share its map, so
 * that map must stay empty.
 */
const NO_WIRING: UiItemWiring = { comparisonTypes: new Map() }

/** What is wrong with an item: it is left out then, and the game has its component only once it is whole. */
export function analyzeUiComponentItem(
  item: UiComponentItem,
  defects: readonly UiItemDefect[],
  context: UiComponentContext,
): Result<UiItemWiring, readonly UiItemIssue[]> {
  const unfinished = defects.flatMap((defect) => defectIssue(item, defect) ?? [])
  if (unfinished.length > 0) {
    // An item without a class gets a name for it once it shows something.
    const shown = unfinished.filter((issue) => issue.slot !== UiSlot.className || item.componentClassName !== '')
    // With an empty class name and an unfinished slot, only the slot is reported. If the class
    // name is the sole issue, `shown` is empty and the full list is used, so a failure has at
    // least one issue.
    return Result.failure(shown.length > 0 ? shown : unfinished)
  }
  const sources = UiComponentItem.sources(item).flatMap((slot) => slotIssue(item, slot, context) ?? [])
  if (sources.length > 0) return Result.failure(sources)
  if (item.kind === 'buttonAction') return analyzeButton(item, context)
  return isUiConditionDrivenItem(item)
    ? Result.map(analyzeCondition(item.condition, context), (comparisonTypes) => ({ comparisonTypes }))
    : Result.success(NO_WIRING)
}

/** Nothing for a fixed value that is no number, since the fields of gauges tell that. */
function defectIssue(item: UiComponentItem, defect: UiItemDefect): UiItemIssue | undefined {
  switch (defect.code) {
    case 'uiInvalidComponentClassName':
      return { kind: 'defect', slot: UiSlot.className, defect }
    case 'uiIncompleteComponentItem':
      // Matched by the end of the reason. Such a defect must not stop the analysis here, because
      // `valueIssue` reports the same literal later as `nonNumericSource`, together with its text.
      return defect.reason.endsWith('LiteralNotNumeric')
        ? undefined
        : { kind: 'defect', slot: UiSlot.ofPath(item, defect.path), defect }
    case 'duplicateUiButtonActionParameter':
      return { kind: 'defect', slot: UiSlot.ofArgument(defect.parameterName), defect }
    case 'uiConditionTooDeep':
      return { kind: 'defect', slot: UiSlot.condition, defect }
    case 'uiTemplateLabelKeyMismatch':
      return { kind: 'defect', slot: UiSlot.ofTemplateKey(defect.key), defect }
    default:
      return assertNever(defect)
  }
}

function slotIssue(item: UiComponentItem, placed: UiSourceSlot, context: UiComponentContext): UiItemIssue | undefined {
  const slot = UiSlot.ofSource(placed)
  const { source } = placed
  if (source.kind === 'unset') return undefined
  // Tested before any type: a literal in the single source of a countdown is `sourceUnfit`, since
  // only a property is allowed there.
  if (!UiSourcePolicy.sourceKindsFor(item.kind, placed.kind).includes(source.kind)) return { kind: 'sourceUnfit', slot }
  if (source.kind !== 'tableBand') return valueIssue(item, slot, source, context)
  const issue = checkTableBandSource(source, context.companionOf)
  // Once the table is usable, the position is judged like a direct source of the item, so for a
  // gauge it must be numeric too. Its issue gets a slot below that of the bound.
  return issue
    ? { kind: 'tableUnusable', slot, issue }
    : valueIssue(item, UiSlot.below(slot, 'position'), source.position, context)
}

/**
 * These kinds share one shape, a slot and a name, so `valueIssue` can build the issue from
 * whichever kind the table holds.
 */
type ValueIssueKind = 'nonNumericSource' | 'nonScalarSource' | 'nonTimestampSource'

/** What an item shows must have a type that it can show. */
const SHOWN_TYPES: Partial<
  Record<UiComponentItem['kind'], readonly [kind: ValueIssueKind, isFit: (type: PropertyType) => boolean]>
> = {
  label: ['nonScalarSource', UiSourcePolicy.isTextCompatiblePropertyType],
  templateLabel: ['nonScalarSource', UiSourcePolicy.isTextCompatiblePropertyType],
  image: ['nonScalarSource', UiSourcePolicy.isTextCompatiblePropertyType],
  value: ['nonScalarSource', UiSourcePolicy.isScalarCompatiblePropertyType],
  countdown: ['nonTimestampSource', UiSourcePolicy.isTimestampPropertyType],
  gauge: ['nonNumericSource', UiSourcePolicy.isNumericPropertyType],
}

function valueIssue(
  item: UiComponentItem,
  slot: string,
  source: UiSourceSlot['source'],
  { owner }: UiComponentContext,
): UiItemIssue | undefined {
  // For an item kind that the table lacks, both are undefined, and a property of any type passes
  // as long as it is found.
  const [kind, isFit] = SHOWN_TYPES[item.kind] ?? []
  if (source.kind === 'literal') {
    // True without a test for every kind except a gauge, as other items may show any fixed value.
    const isNumber = item.kind !== 'gauge' || UiSourcePolicy.literalIsNumeric(source.value)
    return isNumber ? undefined : { kind: 'nonNumericSource', slot, name: String(source.value) }
  }
  if (source.kind !== 'property') return { kind: 'sourceUnfit', slot }
  const property = owner.properties.byId.get(source.propertyId)
  if (property === undefined) return { kind: 'unresolvedPropertySource', slot, propertyId: source.propertyId }
  return kind === undefined || isFit?.(property.type) ? undefined : { kind, slot, name: property.name }
}

function analyzeButton(
  item: UiButtonActionItem,
  { owner, scope }: UiComponentContext,
): Result<UiItemWiring, readonly UiItemIssue[]> {
  const target = UiButtonActionItem.target(item)
  // Success does not promise an `action`: a button whose target cannot be determined ends here
  // without one.
  if (target.kind === 'failure') return Result.success(NO_WIRING)
  const stableKey = ExternalResourceRef.actionKey(target.value.targetResource, target.value.targetActionKey)
  const action = owner.actions.find(({ authored }) => authored.stableKey === stableKey)
  // An action that is gone and one that cannot be selected give the same issue. Only the second
  // can add its method name, as there is an authored action to read it from.
  if (action === undefined || !UiSourcePolicy.isSelectableDelegatedAction(action)) {
    const { methodName } = action?.authored ?? {}
    const issue = { kind: 'delegatedActionUnavailable', slot: UiSlot.action, stableKey } as const
    return Result.failure([methodName === undefined ? issue : { ...issue, methodName }])
  }
  const issues = checkButtonActionParameters(item, action, uiButtonParameters(action, owner, scope), owner)
  return issues.length > 0 ? Result.failure(issues) : Result.success({ ...NO_WIRING, action })
}
