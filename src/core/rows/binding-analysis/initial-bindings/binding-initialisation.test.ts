import { expect, test } from 'vitest'
import { CatalogSchemaProperty } from '#core/catalog/schema/schema-path.ts'
import { createStaticValueValidationContext } from '#core/catalog/values/static-slot-check.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import { DomainPropertyBinding, type RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { storedModel, storedProperty } from '#fixtures/catalog-models.ts'
import { catalogOfFiles } from '#fixtures/catalog-of-files.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { smallCatalogFiles } from '#fixtures/small-catalog.ts'
import { staticValueBinding } from './binding-defaults.ts'
import {
  autoInitializeBindings,
  autoInitializeBindingsKeepingAuthoredNulls,
  masterDataBindingInitializationPolicy,
  repeatUntilStable,
} from './binding-initialisation.ts'

const required = (type: string, more: object = {}) => storedProperty(type, { required: true, ...more })
const zuqFormat = 'zuq:kvx:{region}:{ownerId}:quest:{namespaceName}:event:{eventName}'
const files = smallCatalogFiles({
  'quest/models.json': {
    Namespace: storedModel({ name: 'string' }),
    Price: storedModel({
      amount: required('int32'),
      since: required('timestamp'),
      note: 'string',
      taxes: '[]quest::Tax',
    }),
    Tax: storedModel({ rate: 'int32' }),
    Stage: storedModel({ name: 'string' }, { isMasterData: true }),
    QuestModel: storedModel({
      kind: required('string'),
      opensAt: required('timestamp'),
      price: required('quest::Price', { condition: '{kind} == "paid"' }),
      fee: 'quest::Price',
      stage: required('quest::Stage'),
      event: storedProperty('zuq::quest::QuestModel', { zuqFormat }),
      previous: '[]string',
    }),
    Riddle: storedModel({
      left: required('quest::Price', { condition: '{right} == null' }),
      right: required('quest::Price', { condition: '{left} == null' }),
    }),
  },
  'quest/actions.json': {},
})
const catalog = catalogOfFiles((path) => files[path])

const schemaOf = (modelName: string) => {
  const model = catalog.getService(KvxServiceName.trusted('quest'))?.models.get(KvxModelName.trusted(modelName))
  if (model === undefined) throw new Error(`No model ${modelName}`)
  return Result.unwrap(catalog.resolveResourceModelProperties(model, 'masterData'))
}
const quest = schemaOf('QuestModel')
const mounted = masterDataBindingInitializationPolicy(true)

type Values = Readonly<Record<string, StaticValue>>
const bindingsOf = (values: Values) =>
  Object.entries(values).map(([path, value]) => staticValueBinding(BindingParameterPath.trusted(path), value))
const valuesOf = (bindings: readonly RuntimeValueBinding[] | undefined) =>
  bindings && Object.fromEntries(bindings.map((b) => [b.parameterName, b.kind === 'static' ? b.value : b.kind]))

/** What every quest without a price starts with. */
const free = { kind: '', price: null, fee: null, event: null }
const eventKeys = ['event.{namespaceName}', 'event.{eventName}'] as const

test.each<[string, Values, Values]>([
  ['nothing', {}, free],
  [
    'a condition that is met',
    { kind: 'paid' },
    { kind: 'paid', 'price.amount': 0, 'price.note': '', fee: null, event: null },
  ],
  [
    'one part of an optional field',
    { ...free, fee: { amount: 5, taxes: [{ rate: 1 }] } },
    { kind: '', price: null, 'fee.amount': 5, 'fee.taxes': [{ rate: 1 }], event: null, 'fee.note': '' },
  ],
  [
    'one key of a resource name',
    { kind: '', price: null, fee: null, [eventKeys[0]]: 'main' },
    { kind: '', price: null, fee: null, [eventKeys[0]]: 'main', [eventKeys[1]]: '' },
  ],
  ['places that fields do not have', { ...free, 'event.{questName}': 'a', 'kind.first': 'b' }, free],
  ['parts of a field that is left out', { ...free, 'fee.amount': 5 }, free],
  ['a needed field that is left out', { ...free, kind: null }, { price: null, fee: null, event: null, kind: '' }],
])('completes bindings that hold %s', (_, values, expected) => {
  const completed = autoInitializeBindings(bindingsOf(values), quest, mounted)
  expect(valuesOf(completed)).toEqual(expected)
  expect(autoInitializeBindings(completed ?? [], quest, mounted)).toBeUndefined()
})

test.each([
  ['that are right', { ...free, 'previous[0]': 'first' }],
  ['of which one names no field', { nothing: 1 }],
])('leaves bindings alone %s', (_, values: Values) => {
  expect(autoInitializeBindings(bindingsOf(values), quest, mounted)).toBeUndefined()
})

test('fills no place that is reserved, nor anything inside it', () => {
  const reserved = new Set(['kind', 'fee', 'event.{eventName}'])
  expect(valuesOf(autoInitializeBindings([], quest, mounted, reserved))).toEqual({
    price: null,
    'event.{namespaceName}': '',
  })
})

test('a fixed value takes the place of a property where there are no rows', () => {
  const source = BindingSource.direct(MountPath.local(DomainTypeId.trusted('Item')), PropertyId.trusted('kind'))
  const binding = DomainPropertyBinding.of(BindingParameterPath.trusted('kind'), source)
  const complete = (isMounted: boolean) =>
    valuesOf(autoInitializeBindings([binding], quest, masterDataBindingInitializationPolicy(isMounted)))
  expect([complete(true)?.kind, complete(false)?.kind]).toEqual(['domainProperty', ''])
})

test('what an author leaves out stays left out', () => {
  const keep = (values: Values) =>
    autoInitializeBindingsKeepingAuthoredNulls(bindingsOf(values), quest, mounted, { isAuthoredStaticNull: () => true })
  expect(Object.entries(valuesOf(keep({ kind: null })) ?? {})).toEqual([
    ['price', null],
    ['fee', null],
    ['event', null],
    ['kind', null],
  ])
  expect(keep({ ...free, kind: null })).toBeUndefined()
})

test('two fields that hide each other come to an end', () => {
  expect(valuesOf(autoInitializeBindings([], schemaOf('Riddle'), mounted))).toEqual({ left: null, right: null })
  const alternating = { start: 1, pass: (state: number) => -state, equals: Object.is }
  expect(repeatUntilStable(alternating)).toBeUndefined()
})

test('every model of the catalog starts with values that fit, and needs no second repair', () => {
  const { findSlotIssues } = createStaticValueValidationContext('authored')
  const models = [...realCatalog]
    .flatMap(({ models }) => models.toArray())
    .filter(({ dataKind }) => dataKind === 'masterData')
  const faults = models.flatMap((model) => {
    const schema = Result.unwrap(realCatalog.resolveResourceModelProperties(model, 'masterData'))
    const started = autoInitializeBindings([], schema, mounted) ?? []
    const errors = started.flatMap((binding) => {
      const slot = CatalogSchemaProperty.resolvePathString(schema, binding.parameterName)
      if (slot === undefined || binding.kind !== 'static') return []
      return findSlotIssues({ ...binding, slot, owner: 'binding' }).errors
    })
    const isUnstable = autoInitializeBindings(started, schema, mounted) !== undefined
    return errors.length > 0 || isUnstable ? [`${model.serviceName}/${model.name}`] : []
  })
  expect(faults).toEqual([])
})
