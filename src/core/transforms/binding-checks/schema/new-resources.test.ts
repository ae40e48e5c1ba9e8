import { expect, test } from 'vitest'
import { formatModel } from '#core/catalog/catalog-queries.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { staticallyHiddenModelFields } from '#core/rows/binding-analysis/hidden-fields.ts'
import {
  autoInitializeBindings,
  masterDataBindingInitializationPolicy,
} from '#core/rows/binding-analysis/initial-bindings/binding-initialisation.ts'
import { Result } from '#core/values/result.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { resolveBindingSlots } from './binding-slots.ts'
import { modelRowSchema, runModelBindingValidation } from './model-binding-validation.ts'

const newResources = [...realCatalog].flatMap(({ serviceName: service, models }) =>
  models
    .toArray()
    .filter((model) => model.dataKind === 'masterData' || realCatalog.isRootModel({ service, modelName: model.name }))
    .map(({ name: modelName }) => {
      const location = { service, modelName }
      const schema = Result.unwrap(modelRowSchema(realCatalog, location))
      const policy = masterDataBindingInitializationPolicy(false)
      const bindings: readonly RuntimeValueBinding[] = autoInitializeBindings([], schema.properties, policy) ?? []
      return { location, schema, bindings: ValueBindingCollection.of(bindings) }
    }),
)

test('the bindings with which a resource of any model starts have no errors, but for a key that is still open', () => {
  const faults = newResources.flatMap(({ location, bindings }) => {
    const { result } = runModelBindingValidation({ catalog: realCatalog, location, bindings })
    const errors = result.kind === 'completed' ? result.bindingResult.errors : [result.error]
    return errors
      .filter(({ code }) => code !== 'keyBindingMissing')
      .map((error) => [formatModel(location.service, location.modelName), error])
  })
  expect(faults).toEqual([])
})

test('checks and editors hide the same fields', () => {
  for (const { location, schema, bindings } of newResources) {
    const hidden = staticallyHiddenModelFields({ catalog: realCatalog, location, declaredBindings: bindings })
    expect(resolveBindingSlots({ ...schema, bindings }).conditions.hiddenTopLevel).toEqual(hidden)
  }
})
