import { expect, test } from 'vitest'
import type { BindingValidationError } from '#core/transforms/binding-checks/binding-issues.ts'
import type { BindingValidationWarning } from '#core/transforms/binding-checks/binding-warnings.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import type { ShortBindings } from '#fixtures/short-form/resources.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { runModelBindingValidation } from './model-binding-validation.ts'

const item = { name: 'static sword', kind: 'static single' }
const skip = { kind: 'skip' }

const resourceWith = (bindings: ShortBindings, model = 'shop/ItemModel') => {
  const [pkg] = buildProject({ game: { masterData: { Item: { model, bindings } } } })
  const [resource] = pkg?.masterDataResources.toArray() ?? []
  if (resource === undefined) throw new Error('the fixture has no resource')
  return resource
}

const textOf = (finding: BindingValidationError | BindingValidationWarning): string =>
  ['code' in finding ? finding.code : finding.kind, 'parameterName' in finding ? finding.parameterName : ''].join(' ')

function judge(bindings: ShortBindings, model?: string) {
  const { location, declaredBindings } = resourceWith(bindings, model)
  const { result } = runModelBindingValidation({
    catalog: smallCatalog,
    location,
    bindings: declaredBindings,
  })
  if (result.kind !== 'completed') return { errors: [result.error.code], warnings: [] }
  const { errors, warnings } = result.bindingResult
  return { errors: errors.map(textOf), warnings: warnings.map(textOf) }
}

test.each<[string, ShortBindings, string[], string[]]>([
  ['all that it needs', item, [], []],
  ['nothing', {}, ['keyBindingMissing name'], ['requiredPropertyMissing kind']],
  ['fields left out', { name: skip, kind: skip }, ['keyBindingMissing name'], ['requiredPropertySkipped kind']],
  [
    'empty texts',
    { name: 'static ', kind: 'static ' },
    [],
    ['name', 'kind'].map((name) => `emptyRequiredPropertyValue ${name}`),
  ],
  [
    'a value of another type',
    { ...item, kind: 'static bundle', bundleSize: 'static five' },
    ['valueTypeMismatch bundleSize'],
    [],
  ],
  ['a wrong value where it does not matter', { ...item, bundleSize: 'static five' }, [], []],
  [
    'a placeholder without its text',
    { ...item, kind: { kind: 'placeholder', value: '' } },
    [],
    ['emptyRequiredPropertyValue kind'],
  ],
  [
    'no value for a field that another one asks for',
    { ...item, kind: 'static bundle' },
    [],
    ['requiredPropertyMissing bundleSize'],
  ],
  ['a field that the model lacks', { ...item, price: 'static 5' }, ['unknownProperty price'], []],
  ['a field in other letters', { ...item, Kind: 'static bundle' }, ['duplicateBinding Kind'], []],
  ['a list that resources fill', { ...item, prices: { kind: 'static', value: [] } }, ['unknownProperty prices'], []],
  [
    'a blank key of a resource name',
    { ...item, 'replacedItemId.{itemName}': 'static ' },
    [],
    ['emptyRequiredPropertyValue replacedItemId.{itemName}'],
  ],
  [
    'a key that would reach into the next one of a resource name',
    { ...item, 'replacedItemId.{itemName}': 'static a:b' },
    [],
    ['zuqFormatMismatch replacedItemId.{itemName}'],
  ],
  [
    'an unknown key of a resource name',
    { ...item, 'replacedItemId.{id}': 'static a' },
    ['unknownZuqKey replacedItemId.{id}'],
    [],
  ],
  [
    'a key of a field without resource name',
    { name: 'static a', 'kind.{id}': 'static a' },
    ['targetNotBindable kind.{id}'],
    [],
  ],
])('an item with %s', (_, bindings, errors, warnings) => {
  expect(judge(bindings)).toEqual({ errors, warnings })
})

test('a model that the catalog lacks is told as one error', () => {
  expect(judge({}, 'shop/GoneModel')).toEqual({ errors: ['schemaUnresolved'], warnings: [] })
})
