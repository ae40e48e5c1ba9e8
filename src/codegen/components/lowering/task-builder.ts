/** The record from which the class of an item is written. */
import type { RenderableItem } from '#codegen/components/planning/definition.ts'
import { companionOf, requiredMember, type ShownModels } from '#codegen/components/planning/shown-models.ts'
import { serializeCSharpStringLiteral } from '#codegen/csharp-text/literals.ts'
import { composeRuntimeNamespace } from '#codegen/csharp-text/surface-names.ts'
import type { UiComponentRecord } from '#codegen/templates/records/component.ts'
import type { UiComponentItem, UiToggleItem } from '#core/model/ui-components/component-item.ts'
import { uiConditionFacts } from '#core/model/ui-components/condition.ts'
import type { UiValueSource } from '#core/model/ui-components/value-source.ts'
import type { ComparisonTypes } from '#core/validation/ui-components/condition-analysis.ts'
import { assertNever, invariantViolation } from '#core/values/invariant.ts'
import { buttonCall } from './button-call.ts'
import { conditionText } from './condition-text.ts'
import { foreignValuesOf, lowerForeignRows } from './foreign-rows.ts'
import { gaugeBoundOf, numericExpression } from './gauge-bands.ts'
import { lowerTemplateLabel } from './label-templates.ts'
import { lowerRowElements } from './row-elements.ts'
import { displayedLiteral, displayedValue, invariantText, plainValue, presentValue } from './value-text.ts'

type RecordFacts = RenderableItem & {
  readonly models: ShownModels
  readonly requiredLoaders: UiComponentRecord['requiredLoaders']
}

export function componentRecordOf(item: UiComponentItem, facts: RecordFacts): UiComponentRecord {
  const { models, requiredLoaders } = facts
  const { binder } = models
  const common = {
    ...companionOf(binder),
    runtimeNamespace: composeRuntimeNamespace(binder.type.planning.namespacePrefix),
    componentName: item.componentClassName,
    readsLocalizedText: readsLocalizedText(item, facts),
    requiredLoaders,
  }
  switch (item.kind) {
    case 'label':
      return {
        ...common,
        kind: 'label',
        valueExpression: labelText(item.source, models),
        fallbackExpression: serializeCSharpStringLiteral(item.fallbackText ?? ''),
      }
    case 'image': {
      const { kind, imageMode, source, fallback = '' } = item
      const fallbackExpression = serializeCSharpStringLiteral(fallback)
      return { ...common, kind, imageMode, valueExpression: imageText(source, models), fallbackExpression }
    }
    case 'value': {
      const member = shownMember(item.source, models)
      return { ...common, kind: 'value', valueExpression: presentValue(member), valueType: member.csharpType }
    }
    case 'gauge': {
      const { kind, current, min, max, clamp: clamps = false } = item
      return {
        ...common,
        kind,
        currentExpression: numericExpression(current, models),
        ...(min === undefined ? {} : { min: gaugeBoundOf(min, models) }),
        max: gaugeBoundOf(max, models),
        clamps,
      }
    }
    case 'buttonAction':
      return { ...common, kind: 'buttonAction', ...buttonCall(item, facts) }
    case 'activeToggle':
    case 'interactable':
      return { ...common, kind: item.kind, ...conditionFields(item, facts) }
    case 'templateLabel':
      return { ...common, kind: 'templateLabel', ...lowerTemplateLabel(item, models) }
    case 'countdown':
      return {
        ...common,
        kind: 'countdown',
        targetExpression: plainValue(shownMember(item.source, models)),
        fallbackExpression: serializeCSharpStringLiteral(item.fallbackText ?? ''),
      }
    default:
      return assertNever(item)
  }
}

const readsLocalizedText = (item: UiComponentItem, { reads }: RecordFacts): boolean =>
  (item.kind === 'templateLabel' && typeof item.template !== 'string') ||
  reads.some(({ member }) => member.type.kind === 'localizedString')

const shownMember = (source: UiValueSource, { binder }: ShownModels) =>
  source.kind === 'property'
    ? requiredMember(binder, source.propertyId)
    : invariantViolation('Invariant violation: only a property can be shown here')

function labelText(source: UiValueSource, models: ShownModels): string {
  if (source.kind !== 'literal') return `System.Convert.ToString(${displayedValue(shownMember(source, models))})`
  const text = displayedLiteral(source.value)
  return typeof source.value === 'string' ? text : `System.Convert.ToString(${text})`
}

/** A picture is found by the same text on every device. */
const imageText = (source: UiValueSource, models: ShownModels): string =>
  source.kind === 'literal'
    ? serializeCSharpStringLiteral(String(source.value ?? ''))
    : invariantText(shownMember(source, models))

function conditionFields(
  { condition }: UiToggleItem,
  { models, comparisonTypes }: { readonly models: ShownModels; readonly comparisonTypes: ComparisonTypes },
) {
  const { sources, rowElements } = uiConditionFacts(condition)
  const foreignValues = foreignValuesOf(sources, models)
  return {
    conditionExpression: conditionText(condition, { models, comparisonTypes, foreignValues }),
    foreignRowReads: lowerForeignRows(foreignValues),
    rowElementHelpers: lowerRowElements(rowElements, models),
  }
}
