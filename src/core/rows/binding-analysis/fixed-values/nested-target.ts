import type {
  CatalogRequirementEvaluation,
  LevelEvaluation,
} from '#core/catalog/schema/catalog-requirement-evaluation.ts'
import { CatalogSchemaProperty, type SchemaPathFailure } from '#core/catalog/schema/schema-path.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { PropertyPath } from '#core/values/paths/property-path.ts'

/** What a binding below the top level fills. */
export type NestedTarget =
  /** The field, or one on the way to it, certainly does not apply. */
  | { readonly kind: 'hidden' }
  | { readonly kind: 'invalid'; readonly issue: SchemaPathFailure }
  | {
      readonly kind: 'slot'
      readonly property: CatalogSchemaSlot
      readonly wasConditional: boolean
      /** Only the data will show whether the objects on the way are there. */
      readonly conditionallyPresent: boolean
    }

/** What the bindings of one resource tell of its conditions, kept for each object inside it. */
type NestedTargetContext = {
  readonly evaluation: CatalogRequirementEvaluation
  readonly levels: Map<string, LevelEvaluation>
}

export const createNestedTargetContext = (evaluation: CatalogRequirementEvaluation): NestedTargetContext => ({
  evaluation,
  levels: new Map(),
})

/** `properties` are those of the model or request, with the conditions that the catalog gives them. */
export function resolveNestedTarget(
  path: PropertyPath,
  properties: readonly CatalogSchemaSlot[],
  { evaluation, levels }: NestedTargetContext,
): NestedTarget {
  let slots = properties
  let property: CatalogSchemaSlot | undefined
  let conditionallyPresent = false
  let isHolderOpen = false
  for (const [position, { name: stepName }] of path.segments.entries()) {
    const prefix = PropertyPath.prefix(path, position)
    const level = cachedCompute(levels, prefix, () => evaluation.forProperties(slots, prefix || undefined))
    conditionallyPresent ||= isHolderOpen
    const declared = slots.find(({ name }) => name === stepName)
    if (declared !== undefined && level.isConditionNotMet(declared.requirement)) return { kind: 'hidden' }
    const resolved = CatalogSchemaProperty.resolvePath(properties, path.segments.slice(0, position + 1))
    if (resolved.kind === 'failure') return { kind: 'invalid', issue: resolved.error }
    property = resolved.value
    isHolderOpen = level.isConditionOpen(property.requirement)
    slots = property.type.kind === 'innerModel' ? property.type.properties : []
  }
  if (property === undefined) return invariantViolation('Invariant violation: a parsed path has a step')
  const wasConditional = property.requirement.kind === 'conditional'
  return { kind: 'slot', property, wasConditional, conditionallyPresent }
}
