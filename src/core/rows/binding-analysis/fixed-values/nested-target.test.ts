import { expect, test } from 'vitest'
import { CatalogRequirementEvaluation } from '#core/catalog/schema/catalog-requirement-evaluation.ts'
import { BINDING_CONDITION_CONTRIBUTIONS } from '#core/model/bindings/binding-kinds.ts'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import { BindingParameterPath, PropertyPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { catalogModel, realCatalog } from '#fixtures/real-catalog.ts'
import { createNestedTargetContext, resolveNestedTarget } from './nested-target.ts'

const slots = Result.unwrap(
  realCatalog.resolveResourceModelProperties(catalogModel('buff/BuffEntryModel'), 'masterData'),
)
const targetType = BindingParameterPath.trusted('targetType')

/** A buff changes a model or an action, as its `targetType` says. */
test.each([
  ['model', 'targetModel.targetFieldName', { kind: 'slot', conditionallyPresent: false }],
  ['model', 'targetAction.targetActionName', { kind: 'hidden' }],
  ['model', 'targetAction.nothing.atAll', { kind: 'hidden' }],
  [undefined, 'targetAction.targetActionName', { kind: 'slot', conditionallyPresent: true }],
  ['model', 'targetModel.nothing', { kind: 'invalid', issue: { kind: 'propertyNotFound', parentPath: 'targetModel' } }],
  ['model', 'name.first', { kind: 'invalid', issue: { kind: 'notInnerModel', stepName: 'name' } }],
])('a buff for %s has at %s', (type, path, expected) => {
  const binding: ValueBinding =
    type === undefined
      ? { kind: 'placeholder', parameterName: targetType, value: '{type}' }
      : { kind: 'static', parameterName: targetType, value: type }
  const context = createNestedTargetContext(
    CatalogRequirementEvaluation.fromBindings([binding], BINDING_CONDITION_CONTRIBUTIONS),
  )
  const target = PropertyPath.fromBindingParameterPath(BindingParameterPath.trusted(path))
  expect(resolveNestedTarget(target, slots, context)).toMatchObject(expected)
})
