import fc from 'fast-check'
import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { marksOf, spoiltCellsOf } from '#fixtures/spoilt-cells.ts'

const ALWAYS = { requirement: { kind: 'always' } }
const WHEN_RARE = {
  requirement: {
    kind: 'conditional',
    condition: { kind: 'eq', propertyName: 'grade', value: 'rare' },
    requiredWhenMet: true,
  },
}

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
          size: { type: 'int32', ...ALWAYS },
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
    },
    rows: {
      World: { north: { level: 3 }, south: { level: 4 } },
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

test.each<[string, Project]>([
  ['elements and references', WITH_ELEMENTS],
  ['keys and several packages', WITH_KEYS],
])('of a game with %s exactly that is marked for which a deployment refuses it', (_, game) => {
  expect(marksOf(game)).toEqual({ isRefused: false, rowErrorCount: 0, errorCount: 0 })
  const { choices, spoil } = spoiltCellsOf(game)
  fc.assert(
    fc.property(choices, ({ cell, value }) => {
      const { isRefused, ...counts } = marksOf(spoil(cell, value))
      expect(counts).toEqual(isRefused ? { rowErrorCount: 1, errorCount: 1 } : { rowErrorCount: 0, errorCount: 0 })
    }),
    { numRuns: 60 },
  )
})
