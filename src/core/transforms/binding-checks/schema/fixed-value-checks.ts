import { isTransactionActionModelRef } from '#core/catalog/models/transaction-models.ts'
import { CatalogRequirementEvaluation } from '#core/catalog/schema/catalog-requirement-evaluation.ts'
import { emptyRequiredValue } from '#core/catalog/schema/schema-slot-values.ts'
import type { CatalogSchemaSlot, CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { createStaticValueValidationContext, type StaticSlotError } from '#core/catalog/values/static-slot-check.ts'
import type { StaticValueBinding } from '#core/model/bindings/value-binding.ts'
import type { SourceStateWarning } from '#core/transforms/binding-checks/binding-warnings.ts'
import { isStaticList, isStaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'

const authoredValues = createStaticValueValidationContext('authored')

type FixedValueFindings = {
  readonly errors: readonly StaticSlotError[]
  readonly warnings: readonly SourceStateWarning[]
}

/** Whether the value of a binding fits its field, and leaves nothing in it unanswered. */
export function checkFixedValue(
  { parameterName, value }: StaticValueBinding,
  slot: CatalogSchemaSlot,
  owner: 'binding' | 'arrayElement' = 'binding',
): FixedValueFindings {
  const { errors, warnings } = authoredValues.findSlotIssues({ parameterName, value, slot, owner })
  const refused = new Set(errors.map((error) => error.parameterName))
  const places =
    owner === 'binding'
      ? unansweredPlaces(slot, value, parameterName)
      : unansweredMembers(slot.type, value, parameterName)
  const unanswered = new Set(places.filter((place) => !refused.has(place)))
  return {
    errors,
    warnings: [
      ...warnings.filter((warning) => !unanswered.has(warning.parameterName)),
      ...Array.from(unanswered, emptyRequiredValueWarning),
    ],
  }
}

export const emptyRequiredValueWarning = (parameterName: string): SourceStateWarning => ({
  kind: 'sourceStateWarning',
  code: 'emptyRequiredPropertyValue',
  parameterName,
})

/** Required fields inside the value, or the value itself, that hold nothing. */
function unansweredPlaces(
  slot: Pick<CatalogSchemaSlot, 'type' | 'requirement'>,
  value: StaticValue | undefined,
  place: BindingParameterPath,
): readonly BindingParameterPath[] {
  if (emptyRequiredValue(slot, value) !== undefined) return [place]
  return value === undefined ? [] : unansweredMembers(slot.type, value, place)
}

function unansweredMembers(
  type: CatalogSchemaType,
  value: StaticValue,
  place: BindingParameterPath,
): readonly BindingParameterPath[] {
  if (type.kind === 'array' && isStaticList(value)) {
    return value.flatMap((item, index) =>
      BindingParameterPath.canIndex(place, index)
        ? unansweredMembers(type.elementType, item, BindingParameterPath.element(place, index))
        : [],
    )
  }
  // The request of an action is judged by the schema of that action.
  if (type.kind !== 'innerModel' || isTransactionActionModelRef(type.service, type.modelName)) return []
  if (!isStaticObject(value)) return []
  return CatalogRequirementEvaluation.fromObject(value)
    .fieldRequirements(type.properties)
    .flatMap((member) =>
      unansweredPlaces(
        member,
        Object.hasOwn(value, member.name) ? value[member.name] : undefined,
        BindingParameterPath.child(place, member.name),
      ),
    )
}
