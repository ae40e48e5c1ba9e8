import { isUserIdParameter } from '#core/catalog/actions/action-parameters.ts'
import { CatalogRequirementEvaluation } from '#core/catalog/schema/catalog-requirement-evaluation.ts'
import type { FormField } from '#core/catalog/schema/form-schema.ts'
import { USER_ID_PLACEHOLDER } from '#core/model/bindings/user-id-placeholder.ts'
import { actionParameterDefaults } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import { type StaticObject, StaticValue } from '#core/values/json/static-value.ts'
import type { RequestResource } from './request-resources.ts'

/** What the former request says under the same names stays; the other fields begin with what they begin with elsewhere. */
export function startOfRequest(fields: readonly FormField[], former: StaticObject): StaticObject {
  const begun = actionParameterDefaults(fields).filter(({ value }) => value !== null && value !== '')
  const kept = fields.flatMap(({ name }) => {
    const value = former[name]
    return value === undefined ? [] : [[name, value] as const]
  })
  return { ...Object.fromEntries(begun.map(({ name, value }) => [name, value])), ...Object.fromEntries(kept) }
}

/** Those that apply to the request, without what the backend fills in by itself. */
export function shownFields(fields: readonly FormField[], request: StaticObject): readonly FormField[] {
  const evaluation = CatalogRequirementEvaluation.fromObject(request)
  const isFilledIn = (field: FormField): boolean => {
    const value = request[field.name] ?? USER_ID_PLACEHOLDER
    return isUserIdParameter(field) && value === USER_ID_PLACEHOLDER
  }
  return evaluation.fieldRequirements(evaluation.visibleProperties(fields)).filter((field) => !isFilledIn(field))
}

/** Whether a field still has what the chosen resource gives. */
export type KeyState = 'synced' | 'modified'

export function keyStateOf(
  resource: Pick<RequestResource, 'fields'> | undefined,
  name: string,
  request: StaticObject,
): KeyState | undefined {
  if (resource === undefined || !Object.hasOwn(resource.fields, name)) return undefined
  return StaticValue.equals(resource.fields[name], request[name]) ? 'synced' : 'modified'
}
