/*
 * Checks how conditions on catalog fields are decided from the values known so far, mostly with
 * models of the real catalog. Values enter as bindings or as a plain object, and come back as the
 * list of visible fields or as decided requirements. Small helpers reduce both to lists of names,
 * which the tests compare. The later tests follow paths into inner models and list elements, and
 * check which bindings are sent.
 */
import { expect, test } from 'vitest'
import { Requirement } from '#core/values/conditions/requirement.ts'
import type { StaticObject } from '#core/values/json/static-value.ts'
import { Result } from '#core/values/result.ts'
import { catalogModel, realCatalog } from '#fixtures/real-catalog.ts'
import {
  CatalogRequirementEvaluation,
  type ConditionBinding,
  evaluateCatalogFieldRequirements,
} from './catalog-requirement-evaluation.ts'
import { CatalogBindingFilter, resolveSchemaRequirementsFromBindings } from './requirement-resolution.ts'
import { resolveModelProperties } from './schema-resolution.ts'

const fieldsOf = (service: string, modelName: string) =>
  Result.unwrap(resolveModelProperties({ model: catalogModel(`${service}/${modelName}`), catalog: realCatalog }))

/**
 * What each binding kind tells conditions: "static" gives its value, "skip" gives nothing, and
 * "domainProperty" leaves the value open until the data is there.
 */
const contributions = { static: 'authored', skip: 'skip', domainProperty: 'computed' } as const
type Binding = ConditionBinding<keyof typeof contributions>

const fixed = (parameterName: string, value: Binding['value']): Binding => ({ kind: 'static', parameterName, value })
const fromRow = (parameterName: string): Binding => ({ kind: 'domainProperty', parameterName })

const nameOf = ({ name }: { readonly name: string }): string => name

const limitFields = fieldsOf('limit', 'LimitModel')
const conditionalNames = limitFields.filter(({ requirement }) => requirement.kind === 'conditional').map(nameOf)

function conditionalFieldsShown(...bindings: Binding[]): string[] {
  const evaluation = CatalogRequirementEvaluation.fromBindings(bindings, contributions)
  // Fields without a condition are visible whatever is bound, so they are filtered out to leave
  // only those that the bindings decide.
  return evaluation
    .visibleProperties(limitFields)
    .map(nameOf)
    .filter((name) => conditionalNames.includes(name))
}

test('a daily limit needs its hour and nothing else', () => {
  const bindings = [fixed('resetType', 'daily')]
  expect(conditionalFieldsShown(...bindings)).toEqual(['resetHour'])
  const required = resolveSchemaRequirementsFromBindings(limitFields, { bindings, contributions })
    .filter(({ requirement }) => requirement.kind === 'always')
    .map(nameOf)
  // The catalog gives resetHour only a condition; the fixed "daily" meets it, which turns the
  // requirement into "always".
  expect(required).toEqual(['name', 'resetType', 'resetHour'])
})

test('a condition over a value of the rows hides nothing', () => {
  expect(conditionalNames).toContain('resetDayOfWeek')
  // A value of the rows is indeterminate, and a field is dropped only when its condition is
  // certainly not met, so the whole conditional list stays.
  expect(conditionalFieldsShown(fromRow('resetType'))).toEqual(conditionalNames)
})

test('fields without conditions come back as the same list', () => {
  const fields = fieldsOf('exchange', 'LogCost')
  const evaluation = CatalogRequirementEvaluation.empty()
  // Identity is compared, not content: with no conditional field in the list, both methods return
  // their input without building a context or a copy.
  expect(evaluation.visibleProperties(fields)).toBe(fields)
  expect(evaluation.fieldRequirements(fields)).toBe(fields)
})

// Each row holds service, model, known values, the field looked at and its expected state.
// "optional" stands for a condition that is met but does not make the field required.
test.each([
  ['lottery', 'Prize', { type: 'action', drawnLimit: 3 }, 'limitFailOverPrizeId', 'required'],
  ['lottery', 'Prize', { type: 'action', drawnLimit: 0 }, 'limitFailOverPrizeId', 'hidden'],
  ['lottery', 'Prize', { type: 'prize_table', drawnLimit: 3 }, 'limitFailOverPrizeId', 'hidden'],
  // Unset fields: the empty text, and the catalog's default "immediate".
  ['loginReward', 'BonusModel', {}, 'resetHour', 'required'],
  ['loginReward', 'BonusModel', { periodEventId: 'zuq:kvx:event' }, 'resetHour', 'hidden'],
  ['exchange', 'RateModel', {}, 'lockTime', 'hidden'],
  ['exchange', 'RateModel', { timingType: null }, 'lockTime', 'hidden'],
  ['exchange', 'RateModel', { timingType: 'await' }, 'lockTime', 'required'],
  // A blank word, in the place of which the backend takes the default "simple".
  ['enhance', 'UnleashRateEntryModel', { type: ' ' }, 'needCount', 'required'],
  ['account', 'ScriptSetting', { doneTriggerTargetType: 'kvx_script' }, 'doneTriggerScriptId', 'optional'],
  // The field that the condition reads does not apply itself.
  ['guild', 'TransactionSetting', { transactionUseDistributor: true }, 'commitScriptResultInUseDistributor', 'hidden'],
] as const)('%s %s with %j: %s is %s', (service, model, row: StaticObject, name, expected) => {
  const fields = fieldsOf(service, model)
  const isShown = CatalogRequirementEvaluation.fromObject(row).visibleProperties(fields).map(nameOf).includes(name)
  expect(isShown).toBe(expected !== 'hidden')
  // Here values are looked up by field name, while the evaluation above walks paths through the
  // object; both must judge the same row alike.
  const judged = evaluateCatalogFieldRequirements(fields, (field) => row[field.name])
  const requirement = judged.find((field) => field.name === name)?.requirement
  // "hidden" and "optional" both end as "never", since a decided requirement does not tell them
  // apart; only the visibility check above does.
  expect(requirement).toEqual({ kind: expected === 'required' ? 'always' : 'never' })
})

/** The parameter names of those that are sent. */
function sentOf(fields: ReturnType<typeof fieldsOf>, bindings: readonly Binding[]): readonly string[] {
  const filter = CatalogBindingFilter.of(fields, { bindings, contributions })
  return bindings.map(({ parameterName }) => parameterName).filter((name) => filter.isSent(name))
}

test('bindings of fields that do not apply are not sent, also inside inner models', () => {
  const tasks = fieldsOf('mission', 'MissionTaskModel')
  const target = [
    fixed('targetCounter.scopeType', 'resetTiming'),
    fixed('targetCounter.resetType', 'daily'),
    fixed('targetCounter.conditionName', 'event'),
  ]
  const sent = (type: Binding) => sentOf(tasks, [type, ...target])
  // With "counter" the inner model applies, and its own conditions are judged next: scopeType
  // "resetTiming" keeps resetType and rules out conditionName.
  expect(sent(fixed('verifyCompleteType', 'counter'))).toEqual([
    'verifyCompleteType',
    'targetCounter.scopeType',
    'targetCounter.resetType',
  ])
  // Once targetCounter itself does not apply, everything bound below it goes too, whatever the
  // inner conditions say.
  expect(sent(fixed('verifyCompleteType', 'verifyActions'))).toEqual(['verifyCompleteType'])
  // The type is open, so targetCounter may apply and stays. The fixed scopeType still rules out
  // conditionName, which leaves three of the four bindings.
  expect(sent(fromRow('verifyCompleteType'))).toHaveLength(3)
})

test('bindings inside list elements are judged by their element, and unknown names are left to other checks', () => {
  const counters = fieldsOf('mission', 'CounterModel')
  const daily = fixed('scopes[0].resetType', 'daily')
  const hour = fixed('scopes[0].resetHour', 3)
  const dayOfMonth = fixed('scopes[0].resetDayOfMonth', 1)
  // The hour and the day of month are judged by the resetType bound in the same element,
  // scopes[0]: "daily" calls for the hour only.
  expect(sentOf(counters, [daily, hour, dayOfMonth])).toEqual(['scopes[0].resetType', 'scopes[0].resetHour'])
  const unknown = [fixed('scopes[0].unknown', 1), fixed('no path', 1)]
  // The three are resetType and both unknown names; a name that leads to no field is kept, not
  // dropped.
  expect(sentOf(counters, [daily, ...unknown])).toHaveLength(3)
})

// A fixed object is read into, so its scopeType decides. A skipped one binds nothing, which leaves
// conditions with the catalog's defaults. One that comes from the rows makes each path below it
// indeterminate, so no condition can rule a field out.
test.each([
  ['a fixed object', fixed('targetCounter', { scopeType: 'verifyAction' }), ['conditionName']],
  ['an object that is left out', { kind: 'skip', parameterName: 'targetCounter' }, ['resetType']],
  ['an object of the rows', fromRow('targetCounter'), ['resetType', 'conditionName']],
] as const)('conditions inside an inner model read %s', (_, binding: Binding, expected) => {
  const shown = CatalogRequirementEvaluation.fromBindings([binding], contributions)
    .visibleProperties(fieldsOf('mission', 'TargetCounterModel'), 'targetCounter')
    .filter(({ requirement }) => requirement.kind === 'conditional')
  expect(shown.map(nameOf)).toEqual(expected)
})

test('an object of which only members are bound is not taken for absent', () => {
  const requirement = Requirement.conditional({ kind: 'neq', propertyName: 'setting', value: '' }, false)
  const fields = [
    { name: 'setting', requirement: Requirement.never() },
    { name: 'hint', requirement },
  ]
  const shown = (...bindings: Binding[]) =>
    CatalogRequirementEvaluation.fromBindings(bindings, contributions).visibleProperties(fields).map(nameOf)
  expect(shown()).toEqual(['setting'])
  expect(shown({ kind: 'skip', parameterName: 'setting.name' })).toEqual(['setting'])
  // Binding "setting.name" marks "setting" as partly bound, which makes its value indeterminate
  // and keeps the hint. The skipped member above is passed over before that mark is set, so there
  // the setting counts as absent.
  expect(shown(fixed('setting.name', 'a'))).toEqual(['setting', 'hint'])
})

test('a field that is left out as a whole and bound in part counts as bound', () => {
  const bindings = [
    { kind: 'skip', parameterName: 'entryPeriodEventId' },
    fromRow('entryPeriodEventId.{eventName}'),
  ] as const
  // The skip is ignored, and the second path, cut at its dot, marks entryPeriodEventId as partly
  // bound. Its value is therefore open instead of missing.
  const shown = CatalogRequirementEvaluation.fromBindings(bindings, contributions)
    .visibleProperties(fieldsOf('ranking2', 'GlobalRankingModel'))
    .map(nameOf)
  expect(shown).toContain('rankingRewards')
})
