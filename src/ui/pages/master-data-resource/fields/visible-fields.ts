import { CatalogRequirementEvaluation } from '#core/catalog/schema/catalog-requirement-evaluation.ts'
import type { FormField } from '#core/catalog/schema/form-schema.ts'
import type { ZuqMountLink } from '#core/model/resources/master-data/zuq-mount-link.ts'
import { conditionContributors } from '#core/rows/binding-analysis/hidden-fields.ts'
import { cachedCompute, entryOf } from '#core/values/collections/identity-cache.ts'
import type { Requirement } from '#core/values/conditions/requirement.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'
import type { Bindings } from './binding-editing.ts'

type FieldsAround = {
  readonly bindings: Bindings
  /** Of the field that holds them; the model or request itself without one. */
  readonly path?: BindingParameterPath
  readonly mounts?: readonly ZuqMountLink[]
}

/** The fields that apply with what is entered, each with the requirement that is in force. */
export function visibleFields(
  fields: readonly FormField[],
  { bindings, path, mounts }: FieldsAround,
): readonly FormField[] {
  const { bindings: known, contributions } = conditionContributors(bindings, mounts)
  return fieldsInForce(fields, CatalogRequirementEvaluation.fromBindings(known, contributions), path)
}

/** The same for whoever knows what the conditions of the fields read. */
export function fieldsInForce(
  fields: readonly FormField[],
  evaluation: CatalogRequirementEvaluation,
  path?: BindingParameterPath,
): readonly FormField[] {
  const visible = evaluation.visibleProperties(fields, path)
  return evaluation.fieldRequirements(visible, path).map((field, index) => {
    const original = visible[index]
    return original === undefined || original === field ? field : decidedField(original, field.requirement)
  })
}

const decidedFields = new WeakMap<FormField, Map<Requirement['kind'], FormField>>()

/** The same object for the same decision, so that its row is not drawn again. */
const decidedField = (field: FormField, requirement: Requirement): FormField =>
  cachedCompute(
    entryOf(decidedFields, field, () => new Map()),
    requirement.kind,
    () => ({ ...field, requirement }),
  )
