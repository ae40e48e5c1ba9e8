import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import {
  evaluateCondition,
  INDETERMINATE,
  propertyNamesOf,
  type RequirementContext,
} from '#core/values/conditions/condition-evaluation.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { type StaticObject, StaticValue } from '#core/values/json/static-value.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import {
  type ConditionedField,
  conditionContextOf,
  resolveCatalogRequirement,
} from './catalog-requirement-evaluation.ts'

/** A field is hidden when the values of its row exclude it, and open when values that are not known yet decide. */
type FieldVisibility = 'shown' | 'hidden' | 'open'

type Field = ConditionedField & { readonly name: KvxPropertyName }

/** What all rows of a model share. */
type ModelFields = {
  /** Those that are required, or can be; in the order of the model. */
  readonly requirable: readonly Field[]
  /** Those that conditions read. */
  readonly conditioning: readonly Field[]
}

const fieldsByModel = new WeakMap<ModelCatalog, ModelFields>()

const fieldsOf = (model: ModelCatalog): ModelFields => cachedCompute(fieldsByModel, model, sharedFieldsOf)

function sharedFieldsOf(model: ModelCatalog): ModelFields {
  const fields = model
    .getPropertyEntries()
    .map(([name, { requirement, defaultValue, values }]): Field => ({ name, requirement, defaultValue, values }))
  const read = new Set(
    fields.flatMap(({ requirement }) =>
      requirement.kind === 'conditional' ? propertyNamesOf(requirement.condition) : [],
    ),
  )
  return {
    requirable: fields.filter(({ requirement }) => Requirement.mayBeRequired(requirement)),
    conditioning: fields.filter(({ name }) => read.has(name)),
  }
}

const NOTHING_UNKNOWN: ReadonlySet<string> = new Set()

/** One entry of master data, judged by the values that it has when it is first asked about a condition. */
export class CatalogRowEvaluation {
  readonly #model: ModelCatalog
  readonly #row: StaticObject
  readonly #unknownFields: ReadonlySet<string>
  #context?: RequirementContext

  private constructor(model: ModelCatalog, row: StaticObject, unknownFields: ReadonlySet<string>) {
    this.#model = model
    this.#row = row
    this.#unknownFields = unknownFields
  }

  /** `unknownFields` have values that only the build will show. */
  static of(model: ModelCatalog, row: StaticObject, unknownFields = NOTHING_UNKNOWN): CatalogRowEvaluation {
    return new CatalogRowEvaluation(model, row, unknownFields)
  }

  static isAbsentValue(value: StaticValue | undefined): boolean {
    return value === undefined || value === null
  }

  /** Also those that are blank; in the order of the model. A field whose value is not known counts as filled. */
  missingRequiredFields(): readonly KvxPropertyName[] {
    const missing: KvxPropertyName[] = []
    for (const { name, requirement } of fieldsOf(this.#model).requirable) {
      if (this.#unknownFields.has(name) || !StaticValue.isEmptyForRequiredCheck(this.#valueOf(name))) continue
      const isRequired =
        requirement.kind !== 'conditional' ||
        Requirement.isAlwaysRequired(resolveCatalogRequirement(requirement, this.#known()))
      if (isRequired) missing.push(name)
    }
    return missing
  }

  /** A name that is no field has no condition. */
  fieldVisibility(name: string): FieldVisibility {
    const requirement = this.#model.getProperty(name)?.requirement
    if (requirement?.kind !== 'conditional') return 'shown'
    return VISIBILITY[evaluateCondition(requirement.condition, this.#known())]
  }

  #valueOf(name: string): StaticValue | undefined {
    return Object.hasOwn(this.#row, name) ? this.#row[name] : undefined
  }

  #known(): RequirementContext {
    this.#context ??= conditionContextOf(fieldsOf(this.#model).conditioning, ({ name }) =>
      this.#unknownFields.has(name) ? INDETERMINATE : this.#valueOf(name),
    )
    return this.#context
  }
}

const VISIBILITY = { met: 'shown', notMet: 'hidden', indeterminate: 'open' } as const

/** Whether the fields of a row that hold other rows belong to it, so that these are sent with it. */
export const AncestorSlotVisibility = {
  child(row: CatalogRowEvaluation, slotNames: readonly KvxPropertyName[]): FieldVisibility {
    const found = slotNames.map((name) => row.fieldVisibility(name))
    return found.find((visibility) => visibility === 'hidden') ?? found.find((each) => each === 'open') ?? 'shown'
  },
}

/** The fields by whose values the backend decides whether a field applies; in the order of the model. */
export function requirementReadsRow(model: ModelCatalog, fieldName: KvxPropertyName): readonly KvxPropertyName[] {
  const requirement = model.getProperty(fieldName)?.requirement
  const read = requirement?.kind === 'conditional' ? propertyNamesOf(requirement.condition) : []
  return read.length === 0 ? [] : model.getPropertyNames().filter((name) => read.includes(name))
}
