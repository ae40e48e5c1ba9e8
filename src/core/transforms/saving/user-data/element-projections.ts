import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { createStaticValueValidationContext } from '#core/catalog/values/static-slot-check.ts'
import type {
  ElementProjectionBinding,
  ElementSelector,
} from '#core/model/bindings/user-data/element-projection-binding.ts'
import {
  resolveNonActionModelArrayElementIssue,
  resolveSpecialBindingTargetPropertyIssue,
} from '#core/rows/binding-analysis/targets/decoder-targets.ts'
import { gradeSelector } from '#core/rows/binding-analysis/targets/element-projection.ts'
import { repeatedItems } from '#core/values/collections/occurrence-matching.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { bindingFault, type ModelledUserData, refusedPart, type UserDataSaveErrors } from './user-data-fault.ts'

const authoredValues = createStaticValueValidationContext('authored')

/** Single elements of a player's list that are copied into a row. */
export const elementProjectionErrors = (question: ModelledUserData): UserDataSaveErrors =>
  question.resource.declaredBindings.filterByKind('elementProjection').flatMap((binding) => {
    const { parameterName } = binding
    const listed = resolveNonActionModelArrayElementIssue(parameterName, question.model, question.catalog)
    return listed.kind === 'failure'
      ? [refusedPart(listed.error.code, listed.error.facts, { parameterName })]
      : entryErrors(binding, listed.value, question)
  })

function entryErrors(
  { kind, parameterName, targetMountPath, entries }: ElementProjectionBinding,
  elementModel: ModelCatalog,
  question: ModelledUserData,
): UserDataSaveErrors {
  const missingField = (fieldName: string) =>
    refusedPart('userDataBinding.parameterNotInSchema', { parameterName: fieldName }, { parameterName, fieldName })
  return entries.flatMap(({ selectors, projections }, entryIndex) => [
    ...repeatedItems(selectors, ({ fieldName }) => fieldName).map(({ item: { fieldName } }) => {
      const structuralError = { code: 'duplicateBindingParameterName', parameterName: fieldName } as const
      return bindingFault({ kind: 'perParameter', code: 'invalidBindingStructure', parameterName, structuralError })
    }),
    ...selectors.flatMap((selector) => {
      const { fieldName } = selector
      switch (gradeSelector(elementModel, selector).kind) {
        case 'fieldMissing':
          return [missingField(fieldName)]
        case 'unsupported':
          return [refusedPart('userDataBinding.keyNotPrimitive', { parameterName }, { parameterName, selector })]
        case 'valueIncompatible':
          return valueErrors(selector, { parameterName, entryIndex, elementModel, question })
        default:
          return []
      }
    }),
    ...projections.flatMap(({ fieldName, targetPropertyId }) => {
      const target = { kind, parameterName, targetMountPath, targetPropertyId }
      const found = resolveSpecialBindingTargetPropertyIssue(target, question.bound)
      return [
        ...(elementModel.hasProperty(fieldName) ? [] : [missingField(fieldName)]),
        ...(found.kind === 'failure' ? [refusedPart(found.error.code, { parameterName }, target)] : []),
      ]
    }),
  ])
}

function valueErrors(
  { fieldName, value }: ElementSelector,
  {
    parameterName,
    entryIndex,
    elementModel,
    question: { catalog },
  }: {
    readonly parameterName: string
    readonly entryIndex: number
    readonly elementModel: ModelCatalog
    readonly question: ModelledUserData
  },
): UserDataSaveErrors {
  const field = elementModel.getProperty(fieldName)
  const type = field && Result.valueOrUndefined(catalog.resolveFieldType(field, elementModel.serviceName))
  if (type === undefined) return []
  const place = BindingParameterPath.child(BindingParameterPath.trusted(`${parameterName}[${entryIndex}]`), fieldName)
  const slot = { name: fieldName, type, requirement: Requirement.always() }
  const { errors } = authoredValues.findSlotIssues({ parameterName: place, value, slot, owner: 'binding' })
  return errors.map((error) => bindingFault(error, value))
}
