import { expect, test } from 'vitest'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { tracedRoot } from '#fixtures/built-master-data.ts'
import { catalogType } from '#fixtures/catalog-models.ts'
import type { ShortPackage } from '#fixtures/project-builder.ts'
import { validateElementNumericRange } from './element-checks.ts'

type Resources = NonNullable<ShortPackage['masterData']>

const told = ({ result, trace }: ReturnType<typeof tracedRoot>) => ({
  json: result.json,
  warnings: result.warnings,
  failures: trace.failures,
})

/** Two guilds, with the given resources below them. */
const guilds = (roles: Resources, core: Partial<ShortPackage> = {}) =>
  tracedRoot(
    {
      types: { Clan: {}, ...core.types },
      rows: { Clan: { red: {}, blue: {} }, ...core.rows },
      masterData: {
        Guild: { model: 'guild/Namespace', bindings: { name: 'static "guilds"' } },
        Clans: {
          model: 'guild/GuildModel',
          parent: 'Guild',
          mount: 'Clan',
          bindings: {
            name: 'Clan.id',
            defaultMaximumMemberCount: 'static 10',
            maximumMemberCount: 'static 50',
            guildMasterRole: 'static "master"',
            guildMemberDefaultRole: 'static "member"',
          },
        },
        ...roles,
      },
    },
    'Guild',
  )

const rolesOf = ({ result: { json } }: ReturnType<typeof tracedRoot>) => {
  const models = json.guildModels as readonly {
    readonly name: string
    readonly roles?: readonly { readonly name: string }[]
  }[]
  return Object.fromEntries(models.map(({ name, roles }) => [name, roles?.map((role) => role.name)]))
}

const RANKS: Resources = {
  Ranks: {
    model: 'guild/RoleModel',
    parent: 'Clans',
    mount: 'Rank',
    bindings: { name: 'Rank.id', policyDocument: 'static "{}"' },
  },
}

test('a number is no key where the backend takes a text', () => {
  const { failures } = told(
    guilds({ Clans: { model: 'guild/GuildModel', parent: 'Guild', bindings: { name: 'static 7' } } }),
  )
  expect(failures[0]).toMatchObject({ kind: 'missingKeyField', fieldName: 'name' })
})

test('a calculation is judged in every row, since only some results may fit the field', () => {
  const half = { kind: 'expression', expression: '$defaultMaximumMemberCount / 2', inlineElements: [] }
  const bindings = { name: 'Size.id', defaultMaximumMemberCount: 'Size.count', maximumMemberCount: half }
  const build = guilds(
    { Clans: { model: 'guild/GuildModel', parent: 'Guild', mount: 'Size', bindings } },
    { types: { Size: { properties: { count: 'int32' } } }, rows: { Size: { even: { count: 4 }, odd: { count: 5 } } } },
  )
  const slotIssues = told(build).warnings.filter(({ kind }) => kind === 'bindingSlotIssue')
  expect(slotIssues).toMatchObject([{ cause: { code: 'valueTypeMismatch', parameterName: 'maximumMemberCount' } }])
})

test('rows stand below the row that they refer to', () => {
  const build = guilds(RANKS, {
    types: { Rank: { properties: { clan: 'ref Clan' } } },
    rows: { Rank: { r1: { clan: 'red' }, r2: { clan: 'red' }, r3: { clan: 'blue' } } },
  })
  expect(rolesOf(build)).toEqual({ red: ['r1', 'r2'], blue: ['r3'] })
  expect(told(build)).toMatchObject({ warnings: [], failures: [] })
})

test('rows with two references to the parent stand below every row, which is told once', () => {
  const build = guilds(RANKS, {
    types: { Rank: { properties: { clan: 'ref Clan', formerClan: 'ref Clan' } } },
    rows: { Rank: { r1: { clan: 'red' }, r2: { clan: 'red' }, r3: { clan: 'blue' } } },
  })
  expect(rolesOf(build)).toEqual({ red: ['r1', 'r2', 'r3'], blue: ['r1', 'r2', 'r3'] })
  expect(told(build).warnings).toMatchObject([
    { kind: 'ambiguousAncestorRef', direction: 'childRefToAncestor', refCount: 2, scopeResolution: 'unresolved' },
  ])
})

test('a list with too many rows is left out whole, with its rows told as omitted', () => {
  const ranks = Object.fromEntries(Array.from({ length: 11 }, (_, index) => [`r${index}`, { clan: 'red' }]))
  const build = guilds(RANKS, {
    types: { Rank: { properties: { clan: 'ref Clan' } } },
    rows: { Rank: { ...ranks, b1: { clan: 'blue' } } },
  })
  expect(rolesOf(build)).toEqual({ red: [], blue: ['b1'] })
  expect(build.trace.failures).toMatchObject([{ kind: 'itemCountAboveMaximum', elementName: 'roles', actual: 11 }])
  expect(build.trace.unplaced).toHaveLength(11)
  expect(build.trace.unplaced[0]).toMatchObject({ instanceId: 'r0', reason: { kind: 'itemCountExceeded' } })
})

test('a list with too few rows names the row that holds it; only the first tells what was said before', () => {
  const ranks: Resources = {
    Ranks: { model: 'guild/RoleModel', parent: 'Clans', mount: 'Rank', bindings: { name: 'Rank.id' } },
  }
  const build = guilds(ranks, {
    types: { Rank: { properties: { clan: 'ref Clan' } } },
    rows: { Clan: { red: {}, blue: {}, green: {} }, Rank: { r1: { clan: 'red' } } },
  })
  const tooFew = { kind: 'itemCountBelowMinimum', elementName: 'roles', resourceId: 'md_Clans', actual: 0 }
  expect(build.trace.failures).toMatchObject([
    { ...tooFew, instanceId: 'blue', relatedWarnings: [{ kind: 'requiredFieldMissing', instanceId: 'r1' }] },
    { ...tooFew, instanceId: 'green', relatedWarnings: [] },
  ])
})

test('an element that nothing fills is told once and not counted besides', () => {
  expect(told(guilds({}))).toMatchObject({ warnings: [{ kind: 'noResourceForElement' }], failures: [] })
})

test('two rows with one key are a failure that names both', () => {
  const { failures } = told(
    guilds({
      Other: {
        model: 'guild/GuildModel',
        parent: 'Guild',
        bindings: {
          name: 'static "red"',
          guildMasterRole: 'static "master"',
          guildMemberDefaultRole: 'static "member"',
        },
      },
    }),
  )
  expect(failures).toMatchObject([
    {
      kind: 'duplicateKey',
      keyValues: new Map([['guildModelName', 'red']]),
      rows: [{ resourceId: 'md_Clans', instanceId: 'red' }, { resourceId: 'md_Other' }],
    },
  ])
})

const ranksOfExperience = (values: string, rate: Resources[string]['bindings']) =>
  told(
    tracedRoot(
      {
        masterData: {
          Root: { model: 'experience/Namespace', bindings: { name: 'static "xp"' } },
          Level: {
            model: 'experience/ExperienceModel',
            parent: 'Root',
            bindings: { name: 'static "level"', defaultRankCap: 'static 5', maxRankCap: 'static 9' },
          },
          Thresholds: {
            model: 'experience/Threshold',
            parent: 'Level',
            bindings: { values: values },
          },
          Rate: {
            model: 'experience/AcquireActionRate',
            parent: 'Level',
            bindings: { name: 'static "normal"', ...rate },
          },
        },
      },
      'Root',
    ),
  )

test('a slot for one row holds the row itself, and fields that do not apply are not missed', () => {
  const { json, warnings, failures } = ranksOfExperience('static [10,20]', {
    mode: 'static "double"',
    rates: 'static [1,2]',
  })
  expect(json.experienceModels).toEqual([
    {
      name: 'level',
      defaultRankCap: 5,
      maxRankCap: 9,
      rankThreshold: { values: [10, 20] },
      acquireActionRates: [{ name: 'normal', mode: 'double', rates: [1, 2] }],
    },
  ])
  expect({ warnings, failures }).toEqual({ warnings: [], failures: [] })
})

test('numbers and lists that the backend refuses are told with their place', () => {
  const { warnings, failures } = ranksOfExperience('static [10,0]', { mode: 'static "double"' })
  expect(failures).toEqual([
    {
      kind: 'masterDataValueBelowMinimum',
      path: 'experienceModels[0].rankThreshold.values[1]',
      value: 0,
      minimum: 1,
    },
  ])
  expect(warnings).toMatchObject([
    { kind: 'primitiveArrayMissing', elementName: 'rates', parentResourceId: 'md_Rate', minimumItems: 1 },
  ])
})

test.each([
  [[1, 3], undefined],
  [[3, 4, 5], { kind: 'masterDataValueAboveMaximum', path: 'ranks[1]', value: 4, maximum: 3 }],
  [[1, 0], { kind: 'masterDataValueBelowMinimum', path: 'ranks[1]', value: 0, minimum: 1 }],
])('of numbers from 1 to 3, %j are taken up to the first outside', (values, error) => {
  const name = KvxPropertyName.trusted('ranks')
  const bounds = { minimumItems: 0, maximumItems: 9, minimumValue: 1, maximumValue: 3 }
  const element = { name, jsonKey: name, parsedType: catalogType('int32'), ...bounds }
  expect(validateElementNumericRange(element, values, 'ranks')).toEqual(error)
})

test('actions that a row has itself stay when no resource fills their list', () => {
  const { json, warnings, failures } = told(
    tracedRoot(
      {
        masterData: {
          Root: { model: 'exchange/Namespace', bindings: { name: 'static "shop"' } },
          Rate: {
            model: 'exchange/RateModel',
            parent: 'Root',
            bindings: { name: 'static "sword"' },
            groups: {
              acquireActions: {
                action: 'KvxExperience:AddExperienceByUserId',
                request: {
                  namespaceName: 'static "xp"',
                  experienceName: 'static "level"',
                  userId: 'static "{userId}"',
                  propertyId: 'static "p"',
                  experienceValue: 'static 10',
                },
              },
            },
          },
        },
      },
      'Root',
    ),
  )
  expect(json.rateModels).toEqual([
    {
      name: 'sword',
      verifyActions: [],
      consumeActions: [],
      acquireActions: [
        {
          action: 'KvxExperience:AddExperienceByUserId',
          request:
            '{"namespaceName":"xp","experienceName":"level","userId":"{userId}","propertyId":"p","experienceValue":10}',
        },
      ],
    },
  ])
  expect({ warnings, failures }).toEqual({ warnings: [], failures: [] })
})

test('an element that takes the actions of its row has none for a row without any', () => {
  const price = { kind: 'direct', mountPath: { kind: 'local', typeId: 'dt_Rate' }, propertyId: 'prop_price' }
  const request = { namespaceName: 'xp', experienceName: 'level', userId: 'u', propertyId: 'p', experienceValue: 1 }
  const { json, warnings } = told(
    tracedRoot(
      {
        types: { Rate: { properties: { price: 'consumeAction[]' } } },
        rows: {
          Rate: { sword: { price: [{ action: 'KvxExperience:SubExperienceByUserId', request }] }, free: {} },
        },
        masterData: {
          Root: { model: 'exchange/Namespace', bindings: { name: 'static "shop"' } },
          Rates: { model: 'exchange/RateModel', parent: 'Root', mount: 'Rate', bindings: { name: 'Rate.id' } },
          Price: {
            model: 'transaction/ConsumeAction',
            parent: 'Rates.consumeActions.0',
            program: { kind: 'domainProperty', source: { scopes: [], terminal: price } },
          },
        },
      },
      'Root',
    ),
  )
  expect(json.rateModels).toMatchObject([
    { name: 'sword', consumeActions: [{ request: JSON.stringify(request) }] },
    { name: 'free', consumeActions: [] },
  ])
  expect(warnings).toEqual([])
})
