import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import {
  evaluateCondition,
  INDETERMINATE,
  type RequirementContext,
} from '#core/values/conditions/condition-evaluation.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import type { StaticObject, StaticValue } from '#core/values/json/static-value.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import {
  type ConditionedField,
  conditionContextOf,
  resolveCatalogRequirement,
} from './catalog-requirement-evaluation.ts'

/** A field is hidden when the values of its row exclude it, and open when values that are not known yet decide. */
export type FieldVisibility = 'shown' | 'hidden' | 'open'

/** One entry of master data, judged by its own values. */
export type CatalogRowEvaluation = {
  /** In the order of the model. A field whose value is not known counts as filled. */
  missingRequiredFields(): readonly KvxPropertyName[]
  /** A name that is no field has no condition. */
  fieldVisibility(name: string): FieldVisibility
}

type Field = ConditionedField & { readonly name: KvxPropertyName }

const fieldsByModel = new WeakMap<ModelCatalog, readonly Field[]>()

/** The same list for each row, by which the order of the conditions is remembered. */
const fieldsOf = (model: ModelCatalog): readonly Field[] =>
  cachedCompute(fieldsByModel, model, () =>
    model.getPropertyEntries().map(([name, { requirement, defaultValue }]) => ({ name, requirement, defaultValue })),
  )

const NOTHING_UNKNOWN: ReadonlySet<string> = new Set()

export const CatalogRowEvaluation = {
  /** `unknownFields` have values that only the build will show. */
  of(
    model: ModelCatalog,
    row: StaticObject,
    unknownFields: ReadonlySet<string> = NOTHING_UNKNOWN,
  ): CatalogRowEvaluation {
    const fields = fieldsOf(model)
    const valueOfField = ({ name }: Field) => {
      if (unknownFields.has(name)) return INDETERMINATE
      return Object.hasOwn(row, name) ? row[name] : undefined
    }
    // Most fields have no condition, and most rows lack nothing.
    let context: RequirementContext | undefined
    const known = (): RequirementContext => {
      context ??= conditionContextOf(fields, valueOfField)
      return context
    }
    return {
      missingRequiredFields: () =>
        fields
          .filter((field) => {
            if (field.requirement.kind === 'never') return false
            const value = valueOfField(field)
            if (value === INDETERMINATE || !CatalogRowEvaluation.isAbsentValue(value)) return false
            return (
              field.requirement.kind === 'always' ||
              Requirement.isAlwaysRequired(resolveCatalogRequirement(field.requirement, known()))
            )
          })
          .map(({ name }) => name),

      fieldVisibility(name) {
        const requirement = model.getProperty(name)?.requirement
        if (requirement?.kind !== 'conditional') return 'shown'
        return VISIBILITY[evaluateCondition(requirement.condition, known())]
      },
    }
  },

  isAbsentValue: (value: StaticValue | undefined): boolean => value === undefined || value === null,
}

const VISIBILITY = { met: 'shown', notMet: 'hidden', indeterminate: 'open' } as const
