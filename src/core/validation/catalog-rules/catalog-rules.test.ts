/*
 * Runs instance validation on small projects built around one type, Cap, against resources of a
 * real catalog, and compares the messages told for its rows. A project is put together from the
 * shared GAME package and the master data that a case needs; `told` then flattens the errors into
 * short lines, so that an expectation shows place, kind of cause, field and tier at once. The
 * table covers demands on a single package, and the tests after it cover what is told at the
 * resource instead and what differs between an earlier and a later package.
 */
import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { cachedInstanceValidation } from '#core/validation/instances/instance-validation.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'

const ALWAYS = { requirement: { kind: 'always' } }

/** Nothing of it is required but the number of days. */
const GAME: ShortPackage = {
  types: {
    Cap: {
      properties: {
        reset: 'enum daily weekly days never',
        hour: 'int32',
        day: 'enum monday sunday',
        days: { type: 'int32', ...ALWAYS },
        steps: 'int32[]',
        price: 'int32',
        target: 'string',
        rate: 'float32',
        tiers: { elements: { code: 'string', steps: 'int32[]' }, key: ['code'] },
      },
    },
  },
  transforms: {
    pay: {
      category: 'consume',
      parameters: { price: 'int32', bonus: { required: false } },
      outputs: [{ action: 'KvxMoney2:WithdrawByUserId', request: { withdrawCount: 'price' } }],
    },
  },
}

/**
 * The given resources become the master data of GAME and the rows go under Cap, keyed by their id.
 * As the result is a plain object, a test can spread it and put a second package beside `game`.
 */
const gameWith = (
  resources: ShortPackage['masterData'],
  rows: Readonly<Record<string, Readonly<Record<string, unknown>>>>,
): ShortProject => ({
  game: { ...GAME, masterData: resources, rows: { Cap: rows } },
})

/** A namespace with one resource that reads the caps. */
const sent = (model: string, resource: object): ShortPackage['masterData'] => {
  // The namespace comes from the same service as the model: `limit/LimitModel` gives
  // `limit/Namespace`. `resource` is spread last, so a case adds its bindings or groups there and
  // could also replace the parent or the mount.
  const namespace = `${model.split('/')[0]}/Namespace`
  return {
    Main: { model: namespace, bindings: { name: 'static main' } },
    Caps: { model, parent: 'Main', mount: 'Cap', ...resource },
  }
}

/** As in "day catalogRequired resetDayOfWeek error". */
function told(project: Project, packageId = 'game'): readonly string[] {
  const pkg = project.getPackage(PackageId.trusted(packageId)) ?? expect.fail(`The project has no ${packageId}`)
  // The type stays the one of `game` even if another package is asked for. That way the same rows
  // can be judged as a later package reads them.
  const type = { packageId: PackageId.trusted('game'), domainTypeId: DomainTypeId.trusted('dt_Cap') }
  return cachedInstanceValidation({ project, catalog, pkg, type }).errors.map(
    ({ propertyName, element, cause, tier }) => {
      // An error in a list is placed by its path alone: tiers at 0 and then steps at 1 give
      // `tiers.0.steps.1`. The name of the property is used only where there is no path, so a
      // missing member of the second tier reads `tiers.1`, with the field named after it.
      const steps = (element?.path ?? []).map(({ listPropertyName, index }) => `${listPropertyName}.${index}`)
      const place = steps.length === 0 ? propertyName : steps.join('.')
      // A field inside an object is told with its object in front: path `rankThreshold` and field
      // `values` give `rankThreshold.values`.
      const fields = 'fieldName' in cause ? [...(cause.path ?? []), cause.fieldName] : []
      // Causes name their field in different ways, so the argument of a transform is tried first,
      // then the path of an id field, then the joined names. A cause with none of these, such as
      // `valueOutOfRange`, gives an empty word, which the filter drops.
      const field =
        'argumentName' in cause ? cause.argumentName : 'fieldPath' in cause ? cause.fieldPath : fields.join('.')
      return [place, cause.kind, field, tier].filter((word) => word !== '').join(' ')
    },
  )
}

/**
 * Binds the fields whose need hangs on `resetType`, so that a single cell moves the demand:
 * `weekly` asks for hour and day, `never` for neither.
 */
const LIMITS = {
  name: 'Cap.id',
  resetType: 'Cap.reset',
  resetHour: 'Cap.hour',
  resetDayOfWeek: 'Cap.day',
  days: 'Cap.days',
}
/**
 * Both caps are static, so that only the `rankThreshold` object is left for the row to get wrong.
 */
const LEVELS = { name: 'Cap.id', defaultRankCap: 'static 1', maxRankCap: 'static 1' }
/**
 * The case with a child resource replaces `targetType` by `Cap.target`, as there the cell has to
 * decide whether the child needs its field.
 */
const BUFFS = { name: 'Cap.id', expression: 'static rate_add', priority: 'static 1', targetType: 'static model' }

// Two pairs of cases are best read together. Without any member, `rankThreshold` is asked for as a
// whole, at `target`; once `target` is 'x', only the lacking member `rankThreshold.values` is
// asked for, at `steps`. Likewise an empty `hour` is told at `hour` if it is bound, but at
// `reset`, the cell that caused the need, if nothing fills `resetHour`.
test.each<[string, ShortPackage['masterData'], object, readonly string[]]>([
  [
    'no value that the backend needs',
    sent('limit/LimitModel', { bindings: LIMITS }),
    {},
    ['reset catalogRequired resetType error'],
  ],
  [
    'a value by which it needs others',
    sent('limit/LimitModel', { bindings: LIMITS }),
    { reset: 'weekly' },
    ['day catalogRequired resetDayOfWeek error', 'hour catalogRequired resetHour error'],
  ],
  [
    'a value by which it needs a field that nothing fills',
    sent('limit/LimitModel', { bindings: { name: 'Cap.id', resetType: 'Cap.reset' } }),
    { reset: 'daily' },
    ['reset catalogRequiredUnbound resetHour error'],
  ],
  ['no need for more', sent('limit/LimitModel', { bindings: LIMITS }), { reset: 'never' }, []],
  [
    'no value that its type asks for as well',
    sent('limit/LimitModel', { bindings: LIMITS }),
    { reset: 'never', days: null },
    ['days required warning'],
  ],
  [
    'numbers out of range, and none of an object',
    sent('experience/ExperienceModel', { bindings: { ...LEVELS, 'rankThreshold.values': 'Cap.steps' } }),
    { steps: [5, 0, 7, -1] },
    ['steps.1 valueOutOfRange error', 'steps.3 valueOutOfRange error'],
  ],
  [
    'no member of an object that the backend needs',
    sent('experience/ExperienceModel', {
      bindings: { ...LEVELS, 'rankThreshold.values': 'Cap.steps', 'rankThreshold.metadata': 'Cap.target' },
    }),
    {},
    ['target catalogRequired rankThreshold error'],
  ],
  [
    'one member of it and not the needed one',
    sent('experience/ExperienceModel', {
      bindings: { ...LEVELS, 'rankThreshold.values': 'Cap.steps', 'rankThreshold.metadata': 'Cap.target' },
    }),
    { target: 'x' },
    ['steps catalogRequired rankThreshold.values error'],
  ],
  [
    'no price for a transform',
    sent('exchange/RateModel', {
      bindings: { name: 'Cap.id' },
      groups: { consumeActions: { transform: 'pay', arguments: { price: 'Cap.price', bonus: 'Cap.hour' } } },
    }),
    {},
    ['price transformArgumentEmpty price error'],
  ],
  [
    'no value for the request of an action',
    sent('exchange/RateModel', {
      bindings: { name: 'Cap.id' },
      groups: {
        consumeActions: {
          action: 'KvxMoney2:WithdrawByUserId',
          request: { withdrawCount: 'Cap.price', paidOnly: 'Cap.hour' },
        },
      },
    }),
    {},
    ['price catalogRequired withdrawCount error'],
  ],
  [
    'an ID that is no number, for fields of the model and of a request',
    sent('exchange/RateModel', {
      bindings: { name: 'Cap.id', timingType: 'static await', lockTime: 'Cap.id' },
      groups: {
        consumeActions: { action: 'KvxMoney2:WithdrawByUserId', request: { withdrawCount: 'Cap.id' } },
      },
    }),
    {},
    ['id idNotNumber lockTime error', 'id idNotNumber withdrawCount error'],
  ],
  [
    'elements without what their resource needs',
    {
      ...sent('grade/GradeModel', { bindings: { name: 'Cap.id' } }),
      Rates: {
        model: 'grade/AcquireActionRate',
        parent: 'Caps',
        mount: 'Cap/tiers',
        bindings: { name: 'Cap/tiers.code', mode: 'static double', rates: 'Cap/tiers.steps' },
      },
    },
    { tiers: [{ code: 'a', steps: [1, 0] }, { code: 'b' }] },
    ['tiers.0.steps.1 valueOutOfRange error', 'tiers.1 catalogRequired rates error'],
  ],
  [
    'a resource below it that lacks a field',
    {
      ...sent('buff/BuffEntryModel', { bindings: { ...BUFFS, targetType: 'Cap.target' } }),
      Targets: {
        model: 'buff/BuffTargetModel',
        parent: 'Caps',
        bindings: { targetModelName: 'static a', targetFieldName: 'static b', conditionZuqs: 'static [{}]' },
      },
    },
    { target: 'model' },
    ['target catalogRequiredUnbound targetModel.rate error'],
  ],
])('a row with %s', (_, resources, row, expected) => {
  // `days: 1` comes before the case's own cells, so that the type's own requirement stays quiet
  // unless a case sets `days` to null. The comparison includes the order of the errors.
  expect(told(buildProject(gameWith(resources, { gold: { days: 1, ...row } })))).toEqual(expected)
})

test('fields that no row can fill are told at the resource', () => {
  // With a static `daily` the need for `resetHour` is the same for all rows, and no cell could be
  // changed to meet it.
  const resources = sent('limit/LimitModel', { bindings: { name: 'Cap.id', resetType: 'static daily' } })
  expect(told(buildProject(gameWith(resources, { gold: { days: 1 } })))).toEqual([])
})

test('values that only a later package needs are missing there', () => {
  // Only `event` has resources here. `game` does not depend on it, so its reading of the row must
  // not take over that demand.
  const project = buildProject({
    ...gameWith({}, { gold: { days: 1 } }),
    event: {
      on: ['game'],
      masterData: {
        Main: { model: 'limit/Namespace', bindings: { name: 'static main' } },
        Caps: {
          model: 'limit/LimitModel',
          parent: 'Main',
          mount: 'game.Cap',
          bindings: { name: 'game.Cap.id', resetType: 'game.Cap.reset' },
        },
      },
    },
  })
  expect(told(project)).toEqual([])
  // The same project object is read a second time, so this also fails if results cached for `game`
  // were handed to `event`.
  expect(told(project, 'event')).toEqual(['reset catalogRequired resetType error'])
})

test('a value that a later package takes away is missing there', () => {
  // The row is complete in `game`. The change in `event` sets `hour` to null, which leaves `daily`
  // without its hour for readers of `event` only.
  const project = buildProject({
    ...gameWith(sent('limit/LimitModel', { bindings: LIMITS }), { gold: { days: 1, reset: 'daily', hour: 1 } }),
    event: { on: ['game'], changes: { 'game.Cap': { gold: { hour: null } } } },
  })
  expect(told(project)).toEqual([])
  expect(told(project, 'event')).toEqual(['hour catalogRequired resetHour error'])
})
