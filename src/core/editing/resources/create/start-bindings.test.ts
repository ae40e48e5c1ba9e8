/*
 * Computes the start bindings of the catalog's master data and root models once, when the module
 * loads, and shares that table among the three tests. The first pins the start values and open
 * fields of a few models and then searches the table for zeros that nobody chose. The second runs
 * the bindings through model validation, and the third compares two separate ways of finding
 * hidden fields.
 */
import { expect, test } from 'vitest'
import { formatModel } from '#core/catalog/catalog-queries.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { staticallyHiddenModelFields } from '#core/rows/binding-analysis/hidden-fields.ts'
import { resolveBindingSlots } from '#core/transforms/binding-checks/schema/binding-slots.ts'
import {
  modelRowSchema,
  runModelBindingValidation,
} from '#core/transforms/binding-checks/schema/model-binding-validation.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { openFields, startBindings } from './start-bindings.ts'

const models = [...catalog].flatMap(({ serviceName: service, models: all }) =>
  all
    .toArray()
    .filter((model) => model.dataKind === 'masterData' || catalog.isRootModel({ service, modelName: model.name }))
    .map((model) => {
      const location = { service, modelName: model.name }
      // Keys go in as skipped bindings so that they count as held: openFields drops a field once a
      // binding sits at or below its path, so a key gets no start value and is not listed as open.
      const keys = model.keys.map(({ fieldName }) => ({
        kind: 'skip' as const,
        parameterName: BindingParameterPath.trusted(fieldName),
      }))
      const schema = Result.unwrap(modelRowSchema(catalog, location))
      return { location, schema, bindings: startBindings(schema.properties, keys) }
    }),
)

const startOf = (name: string) => {
  const found = models.find(({ location }) => formatModel(location.service, location.modelName) === name)
  if (found === undefined) throw new Error(`The catalog has no ${name}`)
  // Skipped keys carry no value, so only static bindings reach the result.
  const values = found.bindings.flatMap((binding) =>
    binding.kind === 'static' ? [[binding.parameterName, binding.value]] : [],
  )
  return {
    values: Object.fromEntries(values),
    open: openFields(found.schema.properties, found.bindings).map(({ name: field }) => field),
  }
}

test('a new resource has only values that the catalog or nobody has to choose', () => {
  expect(startOf('inventory/InventoryModel')).toEqual({ values: {}, open: ['initialCapacity', 'maxCapacity'] })
  expect(startOf('inventory/ItemModel')).toEqual({
    values: { allowMultipleStacks: false },
    open: ['stackingLimit', 'sortValue'],
  })
  // Nobody can enter a value for a notification of which all parts may be left out.
  expect(startOf('mission/Namespace')).toMatchObject({ values: { completeNotification: {} }, open: [] })
  const numbers = models.flatMap(({ location, schema, bindings }) =>
    bindings.flatMap((binding) => {
      const slot = schema.properties.find(({ name }) => `${name}` === binding.parameterName)
      // A static 0 passes only if the slot's own default is 0. Switches pass, since false !== 0.
      // For a binding inside an object no top-level slot matches, so a nested 0 is reported
      // whatever its member's default.
      const isChosen = binding.kind !== 'static' || binding.value !== 0 || slot?.defaultValue === 0
      return isChosen ? [] : [[formatModel(location.service, location.modelName), binding.parameterName]]
    }),
  )
  expect(numbers).toEqual([])
})

test('no model starts with a wrong value', () => {
  const faults = models.flatMap(({ location, bindings }) => {
    const { result } = runModelBindingValidation({ catalog, location, bindings: ValueBindingCollection.of(bindings) })
    // A run that did not complete counts as a fault too, through its single error.
    const errors = result.kind === 'completed' ? result.bindingResult.errors : [result.error]
    // The keys are the dialog's.
    return errors.filter(({ code }) => code !== 'keyBindingMissing')
  })
  expect(faults).toEqual([])
})

test('checks and editors hide the same fields', () => {
  for (const { location, schema, bindings } of models) {
    // Both sides get the same collection, so a difference can only come from how each finds hidden
    // fields.
    const declaredBindings = ValueBindingCollection.of(bindings)
    const hidden = staticallyHiddenModelFields({ catalog, location, declaredBindings })
    const { conditions } = resolveBindingSlots({ ...schema, bindings: declaredBindings })
    expect(conditions.hiddenTopLevel).toEqual(hidden)
  }
})
