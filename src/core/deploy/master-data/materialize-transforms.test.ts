/*
 * Checks how transforms from overlay packages change the actions that a row sends as its price. A
 * core package with two exchange rates is combined with one or more packages that lay a transform
 * over the price, and the traced rows and warnings are compared. The experience value shows where
 * an action comes from: 1 is the row's own, 7 and 8 come from the property that the overlay adds.
 * One field takes a list and the other a single action, so the same transforms lead to different
 * results.
 */
import { expect, test } from 'vitest'
import { tracedRoot } from '#fixtures/built-master-data.ts'
import type { ShortPackage } from '#fixtures/project-builder.ts'

const SUBTRACT = 'KvxExperience:SubExperienceByUserId'

/**
 * Leaves out the experience value, which each use adds, so two actions of these tests differ in
 * that number alone.
 */
const REQUEST = { namespaceName: 'levels', userId: 'me', experienceName: 'player', propertyId: 'p' }

const subtract = (experienceValue: number) => ({ action: SUBTRACT, request: { ...REQUEST, experienceValue } })

type Field = 'consumeActions' | 'consumeAction'

/** Two exchange rates whose price comes from their rows, one of them without any. */
function ratesWithPrice(field: Field, price: object = {}): ShortPackage {
  // The field decides the type of the property, the model and the shape of the row's value
  // together. They have to agree, or the price would not fit its model.
  const isList = field === 'consumeActions'
  const terminal = { kind: 'direct', mountPath: { kind: 'local', typeId: 'dt_Rate' }, propertyId: 'prop_price' }
  return {
    types: { Rate: { properties: { price: { type: isList ? 'consumeAction[]' : 'consumeAction', ...price } } } },
    rows: { Rate: { priced: { price: isList ? [subtract(1)] : subtract(1) }, free: {} } },
    masterData: {
      Exchange: { model: 'exchange/Namespace', bindings: { name: 'static shop' } },
      Rates: {
        model: isList ? 'exchange/RateModel' : 'exchange/IncrementalRateModel',
        parent: 'Exchange',
        mount: 'Rate',
        bindings: { name: 'Rate.id' },
        groups: { [field]: { kind: 'domainProperty', source: { scopes: [], terminal } } },
      },
    },
  }
}

/** Lays a transform over the price that reads a property which the overlay adds to the row. */
const overlay = (mode: 'replace' | 'append', actionCount = 1, property = 'tax'): ShortPackage => ({
  on: ['core'],
  transforms: {
    tax: {
      category: 'consume',
      parameters: { amount: 'int64' },
      outputs: Array.from({ length: actionCount }, () => ({
        action: SUBTRACT,
        request: {
          ...Object.fromEntries(Object.entries(REQUEST).map(([name, value]) => [name, `static ${value}`])),
          experienceValue: 'amount',
        },
      })),
    },
  },
  overlays: {
    Rate: {
      of: 'core.Rate',
      properties: { [property]: 'int64' },
      actionPropertyTransforms: [
        {
          targetPropertyId: 'prop_price',
          mode,
          invocation: {
            target: { kind: 'selected', transformPackageId: 'event', transformId: 'at_tax' },
            arguments: [
              { parameterName: 'amount', source: { kind: 'domainProperty', propertyId: `prop_${property}` } },
            ],
          },
        },
      ],
    },
  },
  changes: { 'core.Rate': { priced: { [property]: 7 }, free: { [property]: 8 } } },
})

/** What the rates cost, and what is said about their price. */
function pricesOf(field: Field, event?: ShortPackage) {
  // Without an event package the core package is built alone, which gives the price before any
  // transform.
  const { trace, result } = tracedRoot(ratesWithPrice(field), 'Exchange', event && { event })
  // The rates are keyed by their name, which is bound to the row id: priced and free.
  return {
    prices: Object.fromEntries(trace.rows.map(({ json }) => [json.name, json[field]])),
    warnings: result.warnings.filter((warning) => 'actionProperty' in warning),
  }
}

/**
 * The request is sent as text, so the order of its keys matters in the comparison. The experience
 * value comes last, as it does in subtract.
 */
const sent = (value: number) => ({ action: SUBTRACT, request: JSON.stringify(subtract(value).request) })

// The row priced has an action with 1 and a tax of 7, so appending gives 1 and then 7, and
// replacing gives 7 alone. The row free has no action, so both modes give 8. A replacing transform
// without outputs empties the list of priced too.
test.each([
  ['without an overlay', undefined, [sent(1)], []],
  ['after the actions of the row', overlay('append'), [sent(1), sent(7)], [sent(8)]],
  ['in place of them', overlay('replace'), [sent(7)], [sent(8)]],
  ['in place of them, though it sends none', overlay('replace', 0), [], []],
])('a transform gives actions to a list: %s', (_, event, priced, free) => {
  expect(pricesOf('consumeActions', event)).toEqual({ prices: { priced, free }, warnings: [] })
})

const tooMany = (instanceId: string, matchedCount: number) =>
  expect.objectContaining({ kind: 'transformMultipleOutputsNonList', instanceId, matchedCount })

// Appending to priced would make two actions, 1 and 7, so its own one is kept with a warning. For
// free the appended 8 is the only one and is taken. Two replacing outputs leave the field unset,
// since neither is chosen.
test.each([
  ['the only one', overlay('replace'), sent(7), sent(8), []],
  ["the row's own one stays", overlay('append'), sent(1), sent(8), [tooMany('priced', 2)]],
  ['none of two', overlay('replace', 2), undefined, undefined, [tooMany('priced', 2)]],
])('a field of one action takes no second one: %s', (_, event, priced, free, warnings) => {
  expect(pricesOf('consumeAction', event)).toEqual({ prices: { priced, free }, warnings })
})

test('packages that replace the same property leave the row as it is', () => {
  // The two overlays add different properties, tax and duty, so the conflict comes from the shared
  // target property and not from a clash of names.
  const others = { event: overlay('replace'), season: overlay('replace', 1, 'duty') }
  const { trace, result } = tracedRoot(ratesWithPrice('consumeActions'), 'Exchange', others)
  // Neither replacement is applied: priced keeps its own action with 1, and free keeps an empty
  // list.
  expect(trace.rows.map(({ json }) => json.consumeActions)).toEqual([[sent(1)], []])
  expect(result.warnings).toEqual([
    expect.objectContaining({ kind: 'transformReplaceConflict', hostPackageIds: ['event', 'season'] }),
  ])
})

test('a price that a transform gives to one row does not hide that another lacks it', () => {
  const rates = ratesWithPrice('consumeActions', { requirement: { kind: 'always' } })
  const event = overlay('append')
  // The condition lets the output through for an amount of 7 only. The row priced has 7 and gets
  // an action, while free has 8 and gets none.
  const outputs = event.transforms?.tax?.outputs?.map((output) => ({
    ...output,
    conditions: [{ sourceParameter: 'amount', operator: 'eq', value: 7 }],
  }))
  // Neither row has a price of its own although one is required, so whatever is sent must come
  // from the transform.
  const core = { ...rates, rows: { Rate: { priced: {}, free: {} } } }
  const { result, trace } = tracedRoot(core, 'Exchange', {
    event: { ...event, transforms: { tax: { ...event.transforms?.tax, outputs } } },
  })
  expect(trace.rows.map(({ json }) => json.consumeActions)).toEqual([[sent(7)], []])
  // The list is compared with its length, so a further warning about priced would fail the test.
  expect(result.warnings).toMatchObject([{ kind: 'propertyNotFound', instanceId: 'free' }])
})

test('a transform takes a reference as the id under which its row is sent', () => {
  const { types, rows, masterData } = ratesWithPrice('consumeActions')
  const { price } = types?.Rate?.properties ?? {}
  // The level row is keyed by its code, so a change of the code also changes the id under which it
  // is sent.
  const core = {
    types: {
      Rate: { properties: { price, level: 'ref Level' } },
      Level: { key: ['code'], properties: { code: 'string' } },
    },
    rows: { ...rows, Rate: { priced: { level: 'low' } }, Level: { low: { code: 'low' } } },
    masterData,
  } as ShortPackage
  // Fixed values are written as 'static ...' texts. The property id among them is replaced below
  // by the parameter, so it alone depends on the reference.
  const fixed = Object.entries({ ...REQUEST, experienceValue: 7 }).map(([name, value]) => [name, `static ${value}`])
  const outputs = [{ action: SUBTRACT, request: { ...Object.fromEntries(fixed), propertyId: 'amount' } }]
  // The overlay is taken apart because level already belongs to the core type here. Its added
  // properties are emptied, and its row changes give way to one for the level.
  const { overlays, ...event } = overlay('append', 1, 'level')
  const { trace } = tracedRoot(core, 'Exchange', {
    event: {
      ...event,
      overlays: { Rate: { ...overlays?.Rate, of: 'core.Rate', properties: {} } },
      transforms: { tax: { category: 'consume', parameters: { amount: 'string' }, outputs } },
      changes: { 'core.Level': { low: { code: 'first' } } },
    },
  })
  // The event package changes the code from low to first, and the request must carry first.
  // Overriding the property id in the spread keeps its place among the keys, so the text matches.
  const request = JSON.stringify({ ...REQUEST, propertyId: 'first', experienceValue: 7 })
  expect(trace.rows.map(({ json }) => json.consumeActions)).toEqual([[{ action: SUBTRACT, request }]])
})
