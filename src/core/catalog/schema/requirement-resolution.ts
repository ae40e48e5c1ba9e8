import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { PropertyPath } from '#core/values/paths/property-path.ts'
import {
  CatalogRequirementEvaluation,
  type ConditionBinding,
  type ConditionContribution,
  type LevelEvaluation,
} from './catalog-requirement-evaluation.ts'
import { innerModelOrElementOf } from './schema-slot-values.ts'
import type { CatalogSchemaSlot } from './schema-type.ts'

type Bindings<Kind extends string, Binding extends ConditionBinding<Kind>> = {
  readonly bindings: readonly Binding[]
  readonly contributions: Readonly<Record<Kind, ConditionContribution>>
}

/** The fields in their order, each required or optional as the bindings decide. */
export const resolveSchemaRequirementsFromBindings = <Kind extends string>(
  fields: readonly CatalogSchemaSlot[],
  { bindings, contributions }: Bindings<Kind, ConditionBinding<Kind>>,
): readonly CatalogSchemaSlot[] =>
  CatalogRequirementEvaluation.fromBindings(bindings, contributions).fieldRequirements(fields)

/** Tells which bindings of a resource or a request are sent: those of fields that certainly do not apply are not. */
export type CatalogBindingFilter = { isSent(parameterName: string): boolean }

export const CatalogBindingFilter = {
  of<Kind extends string>(
    fields: readonly CatalogSchemaSlot[],
    { bindings, contributions }: Bindings<Kind, ConditionBinding<Kind>>,
  ): CatalogBindingFilter {
    const evaluation = CatalogRequirementEvaluation.fromBindings(bindings, contributions)
    const levels = new Map<string, LevelEvaluation>()
    const levelAt = (prefix: string, slots: readonly CatalogSchemaSlot[]) =>
      cachedCompute(levels, prefix, () => evaluation.forProperties(slots, prefix === '' ? undefined : prefix))

    /** A name that is no field has no condition: other checks report it. */
    const isSent = (parameterName: string): boolean => {
      const path = PropertyPath.parse(parameterName)
      if (path === undefined) return true
      let slots = fields
      for (const [depth, step] of path.segments.entries()) {
        const slot = slots.find(({ name }) => name === step.name)
        if (slot === undefined) return true
        if (levelAt(PropertyPath.prefix(path, depth), slots).isConditionNotMet(slot.requirement)) return false
        slots = innerModelOrElementOf(slot.type)?.properties ?? []
      }
      return true
    }
    return { isSent }
  },
}
