import {
  companionOf,
  requiredBinder,
  requiredMember,
  type ShownModels,
} from '#codegen/components/planning/shown-models.ts'
import type { GaugeBound } from '#codegen/templates/records/component.ts'
import type { UiValueSource } from '#core/model/ui-components/value-source.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { numericLiteral, numericValue } from './value-text.ts'

export function numericExpression(source: UiValueSource, { binder }: ShownModels): string {
  if (source.kind === 'property') return numericValue(requiredMember(binder, source.propertyId))
  return source.kind === 'literal'
    ? numericLiteral(source.value)
    : invariantViolation('Invariant violation: only a complete gauge is generated')
}

/** A fixed end, or the step of a table in which the position lies. */
export function gaugeBoundOf(source: UiValueSource, models: ShownModels): GaugeBound {
  if (source.kind !== 'tableBand') return { kind: 'expression', expression: numericExpression(source, models) }
  const { sourceDomainTypeId, table, position, edge } = source
  if (sourceDomainTypeId === undefined || table.kind !== 'property') {
    return invariantViolation('Invariant violation: only a complete band is generated')
  }
  const binder = requiredBinder(models, sourceDomainTypeId)
  return {
    kind: 'tableBand',
    table: companionOf(binder),
    tableProperty: requiredMember(binder, table.propertyId).name,
    edge,
    positionExpression: numericExpression(position, models),
  }
}
