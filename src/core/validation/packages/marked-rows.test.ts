import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { gives, takes } from '#fixtures/shop-resources.ts'
import { directSourceOf, transformTargetOf } from '#fixtures/short-form/references.ts'
import { poorlyToldCellsOf, refusalsOf, unequalBlankCellsOf } from '#fixtures/spoilt-cells.ts'

const ALWAYS = { requirement: { kind: 'always' } }
const WHEN_RARE = {
  requirement: {
    kind: 'conditional',
    condition: { kind: 'eq', propertyName: 'grade', value: 'rare' },
    requiredWhenMet: true,
  },
}

const energy = (consumeValue: number) => ({
  action: 'KvxStamina:ConsumeStaminaByUserId',
  request: { namespaceName: 'stamina', staminaName: 'energy', userId: '#{userId}', consumeValue },
})
const experience = (experienceValue: number) => ({
  action: 'KvxExperience:AddExperienceByUserId',
  request: {
    namespaceName: 'experience',
    experienceName: 'hero',
    userId: '#{userId}',
    propertyId: 'hero',
    experienceValue,
  },
})

const NAMESPACE = { model: 'guild/Namespace', bindings: { name: 'static guilds' } }
const ROLES = { guildMasterRole: 'static master', guildMemberDefaultRole: 'static member' }

/** Reads a property of the place that a guild refers to. */
const REGION = {
  kind: 'domainProperty',
  source: {
    scopes: [],
    terminal: {
      kind: 'idRef',
      refChain: [{ refPropertyId: 'prop_place', targetMountPath: { kind: 'local', typeId: 'dt_Place' } }],
      propertyId: 'prop_region',
    },
  },
}

const WITH_ELEMENTS = buildProject({
  game: {
    types: {
      Place: { properties: { region: 'string' } },
      Guild: {
        properties: {
          title: { type: 'string', ...ALWAYS },
          size: 'int32',
          rarity: 'enum common rare',
          place: 'ref Place',
          places: 'ref Place[]',
          unread: 'int32',
          ranks: {
            elements: { name: { type: 'string', bindingHint: 'masterData', ...ALWAYS }, policy: 'string' },
            key: ['name'],
          },
        },
      },
      Role: { properties: { guild: { type: 'ref Guild', ...ALWAYS }, policy: { type: 'string', ...ALWAYS } } },
    },
    rows: {
      Place: { home: { region: 'north' } },
      Guild: {
        red: { title: 'Red', size: 5, rarity: 'rare', place: 'home', places: ['home'], unread: 5 },
        blue: { title: 'Blue', size: 5, place: 'home', ranks: [{ name: 'b', policy: 'x' }] },
      },
      Role: { master: { guild: 'red', policy: '{}' }, member: { guild: 'blue', policy: '{}' } },
    },
    masterData: {
      Guilds: NAMESPACE,
      Clans: {
        model: 'guild/GuildModel',
        parent: 'Guilds',
        mount: 'Guild',
        bindings: {
          ...ROLES,
          name: 'Guild.id',
          metadata: REGION,
          defaultMaximumMemberCount: 'Guild.size',
          maximumMemberCount: 'static 50',
          guildMasterRole: 'Guild.title',
        },
      },
      Ranks: {
        model: 'guild/RoleModel',
        parent: 'Clans',
        mount: 'Guild/ranks',
        bindings: { name: 'Guild/ranks.name', policyDocument: 'Guild/ranks.policy' },
      },
      Roles: {
        model: 'guild/RoleModel',
        parent: 'Clans',
        mount: 'Role',
        bindings: { name: 'Role.id', policyDocument: 'Role.policy' },
      },
    },
  },
})

/** Ids that refer to other rows, and a package that changes one row, hides another and adds a third. */
const WITH_KEYS = buildProject({
  base: {
    types: {
      World: { properties: { level: { type: 'int32', ...ALWAYS } } },
      Clan: {
        key: ['code', 'world'],
        properties: {
          code: { type: 'string', ...ALWAYS },
          world: 'ref World',
          grade: 'enum common rare',
          level: { type: 'int32', ...WHEN_RARE },
          bonus: { type: 'int32', ...ALWAYS },
        },
      },
      Duty: { properties: { clan: { type: 'ref Clan', ...ALWAYS }, text: { type: 'string', ...ALWAYS } } },
      Floor: { key: ['number', 'tower'], properties: { number: 'int32', tower: 'enum red blue' } },
    },
    rows: {
      World: { north: { level: 3 }, south: { level: 4 } },
      Floor: { '7.red': { number: 7, tower: 'red' } },
      Clan: {
        'red.north': { code: 'red', world: 'north', grade: 'rare', level: 3, bonus: 5 },
        'blue.south': { code: 'blue', world: 'south', grade: 'common', bonus: 5 },
        'grey.south': { code: 'grey', world: 'south', bonus: 5 },
      },
      Duty: { master: { clan: 'red.north', text: 'x' }, member: { clan: 'blue.south', text: 'y' } },
    },
    masterData: {
      Guilds: NAMESPACE,
      Clans: {
        model: 'guild/GuildModel',
        parent: 'Guilds',
        mount: 'Clan',
        bindings: {
          ...ROLES,
          name: 'Clan.id',
          defaultMaximumMemberCount: { kind: 'expression', expression: '$maximumMemberCount + 1', inlineElements: [] },
          maximumMemberCount: 'Clan.bonus',
          inactivityPeriodDays: 'Clan.level',
        },
      },
      Bags: { model: 'inventory/Namespace', bindings: { name: 'static bags' } },
      Floors: {
        model: 'inventory/InventoryModel',
        parent: 'Bags',
        mount: 'Floor',
        bindings: { name: 'Floor.id', initialCapacity: 'static 5', maxCapacity: 'static 5' },
      },
      Duties: {
        model: 'guild/RoleModel',
        parent: 'Clans',
        mount: 'Duty',
        bindings: { name: 'Duty.id', policyDocument: 'Duty.text' },
      },
    },
  },
  event: {
    on: ['base'],
    rows: {
      'base.Clan': { 'gold.north': { code: 'gold', world: 'north', grade: 'common', bonus: 1 } },
      'base.Duty': { chief: { clan: 'gold.north', text: 'z' } },
    },
    changes: { 'base.Clan': { 'blue.south': { bonus: 7 }, 'grey.south': 'hidden' } },
  },
})

/** Nothing is required by the types themselves. */
const WITH_DEMANDS = buildProject({
  game: {
    types: {
      Level: { properties: { steps: 'int32[]', rankCap: 'int32', fee: 'int32' } },
      Cap: {
        properties: {
          reset: 'enum daily weekly days',
          hour: 'int32',
          day: 'enum monday sunday',
          price: 'int32',
          title: 'string',
        },
      },
    },
    rows: {
      Level: { beginner: { steps: [5, 10], rankCap: 5, fee: 1 }, expert: { steps: [1], rankCap: 7, fee: 1 } },
      Cap: {
        gold: { reset: 'daily', hour: 5, price: 5 },
        silver: { reset: 'weekly', hour: 5, day: 'monday', price: 4 },
      },
    },
    transforms: {
      pay: {
        category: 'consume',
        parameters: { price: 'int32' },
        outputs: [
          {
            action: 'KvxMoney2:WithdrawByUserId',
            request: {
              namespaceName: 'static money',
              userId: 'static #{userId}',
              slot: 'static 0',
              withdrawCount: 'price',
            },
          },
        ],
      },
    },
    masterData: {
      Experiences: { model: 'experience/Namespace', bindings: { name: 'static experience' } },
      Levels: {
        model: 'experience/ExperienceModel',
        parent: 'Experiences',
        mount: 'Level',
        bindings: {
          name: 'Level.id',
          defaultRankCap: 'Level.rankCap',
          maxRankCap: 'static 9',
          'rankThreshold.values': 'Level.steps',
        },
      },
      Limits: { model: 'limit/Namespace', bindings: { name: 'static limit' } },
      Caps: {
        model: 'limit/LimitModel',
        parent: 'Limits',
        mount: 'Cap',
        bindings: {
          name: 'Cap.id',
          resetType: 'Cap.reset',
          resetHour: 'Cap.hour',
          resetDayOfWeek: 'Cap.day',
          metadata: 'Cap.title',
        },
      },
      Exchanges: { model: 'exchange/Namespace', bindings: { name: 'static exchange' } },
      Trades: {
        model: 'exchange/RateModel',
        parent: 'Exchanges',
        mount: 'Cap',
        bindings: { name: 'Cap.id' },
        groups: { consumeActions: { transform: 'pay', arguments: { price: 'Cap.price' } } },
      },
      Fees: {
        model: 'exchange/RateModel',
        parent: 'Exchanges',
        mount: 'Level',
        bindings: { name: 'Level.id' },
        groups: {
          consumeActions: {
            action: 'KvxStamina:ConsumeStaminaByUserId',
            request: {
              namespaceName: 'static stamina',
              staminaName: 'static energy',
              userId: 'static #{userId}',
              consumeValue: 'Level.fee',
            },
          },
        },
      },
    },
  },
})

/** Records, lists and actions that stand in cells. */
const WITH_RECORDS = buildProject({
  game: {
    types: {
      Box: { properties: { size: { type: 'int32', ...ALWAYS }, next: 'ref Trade' } },
      Trade: {
        properties: {
          price: { type: 'consumeAction[]', ...ALWAYS },
          gifts: 'acquireAction[]',
          box: 'inline Box',
          title: { type: 'localizedString', bindingHint: 'assetDelivery' },
          after: 'ref Trade',
        },
      },
    },
    rows: {
      Trade: {
        small: { price: [energy(1)], gifts: [experience(5)], title: { en: 'Small', ja: '小' } },
        large: { price: [energy(2), energy(3)], box: { prop_size: 7, prop_next: 'small' }, after: 'small' },
      },
    },
    masterData: {
      Exchanges: { model: 'exchange/Namespace', bindings: { name: 'static exchange' } },
      Trades: {
        model: 'exchange/RateModel',
        parent: 'Exchanges',
        mount: 'Trade',
        bindings: { name: 'Trade.id' },
        groups: {
          consumeActions: { kind: 'domainProperty', source: directSourceOf('Trade.price') },
          acquireActions: { kind: 'domainProperty', source: directSourceOf('Trade.gifts') },
        },
      },
    },
  },
})

const WORD = 'enum small large'
const ofWord = { parameterName: 'word', source: { kind: 'domainProperty', propertyId: 'prop_word' } }

/** A choice and a time that may be missing, in a field, in a request and in a price that an extension lays. */
const WITH_OPTIONAL_WORDS = buildProject({
  game: {
    types: { Trade: { properties: { word: WORD, end: 'timestamp', price: 'consumeAction[]' } } },
    rows: { Trade: { first: { word: 'small', end: '2030-01-01T00:00:00Z' } } },
    masterData: {
      Exchanges: { model: 'exchange/Namespace', bindings: { name: 'static exchange' } },
      Trades: {
        model: 'exchange/RateModel',
        parent: 'Exchanges',
        mount: 'Trade',
        bindings: { name: 'Trade.id', metadata: 'Trade.word' },
        groups: {
          consumeActions: { kind: 'domainProperty', source: directSourceOf('Trade.price') },
          acquireActions: gives('static gold', 'static 1'),
        },
      },
    },
  },
  event: {
    on: ['game'],
    overlays: {
      Trade: {
        of: 'game.Trade',
        actionPropertyTransforms: [
          {
            targetPropertyId: 'prop_price',
            mode: 'append',
            invocation: { target: transformTargetOf('pay', 'event'), arguments: [ofWord] },
          },
        ],
      },
    },
    transforms: {
      pay: {
        category: 'consume',
        parameters: { word: { type: { kind: 'enum', values: ['small', 'large'] }, required: false } },
        outputs: [takes('word', 'static 5')],
      },
    },
  },
})

const GAMES: readonly (readonly [string, Project])[] = [
  ['elements and references', WITH_ELEMENTS],
  ['keys and several packages', WITH_KEYS],
  ['values that only the backend asks for', WITH_DEMANDS],
  ['records and actions in cells', WITH_RECORDS],
]

test.each(GAMES)('of a game with %s exactly that is marked for which a deployment refuses it', (_, game) => {
  expect(poorlyToldCellsOf(game)).toEqual([])
})

test.each([...GAMES, ['optional choices and times', WITH_OPTIONAL_WORDS] as const])(
  'in a game with %s an emptied cell is told and sent like one that was never filled',
  (_, game) => {
    expect(unequalBlankCellsOf(game)).toEqual([])
  },
)

test('a number in a key that is written as text is refused, and a misspelt choice that takes out another value', () => {
  const game = buildProject({
    game: {
      types: {
        Floor: {
          key: ['number'],
          properties: { number: 'int32', grade: 'enum common rare', note: { type: 'string', ...WHEN_RARE } },
        },
      },
      rows: { Floor: { 5: { number: '5' }, 6: { number: 6, grade: 'Rare', note: 'wide' } } },
      masterData: {
        Bags: { model: 'inventory/Namespace', bindings: { name: 'static bags' } },
        Floors: {
          model: 'inventory/InventoryModel',
          parent: 'Bags',
          mount: 'Floor',
          bindings: {
            name: 'Floor.id',
            metadata: 'Floor.note',
            initialCapacity: 'static 5',
            maxCapacity: 'static 5',
          },
        },
      },
    },
  })
  expect(refusalsOf(game)).toEqual([
    'game › Floor › number: The value is not a whole number. Enter another value. Rows: 5',
    'game › Floor › grade: The value is not one of the choices. Choose another value. Rows: 6',
  ])
})
