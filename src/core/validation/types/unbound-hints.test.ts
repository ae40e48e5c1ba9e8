import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { mountPathOf } from '#fixtures/short-form/references.ts'
import { detectUnboundBindingHintProperties } from './unbound-hints.ts'

const ofMaster = (type: string) => ({ type, bindingHint: 'masterData' })
const ofPlayer = (type: string) => ({ type, bindingHint: 'userData' })
const GUILDS = { model: 'guild/Namespace', bindings: { name: 'static guilds' } }
const clans = (bindings: Readonly<Record<string, string>>) => ({
  Guilds: GUILDS,
  Clans: { model: 'guild/GuildModel', parent: 'Guilds', mount: 'Clan', bindings },
})

/** Names of the properties, those of elements as in "ranks.bonus". */
function unboundIn(game: ShortPackage, others: Readonly<Record<string, ShortPackage>> = {}): readonly string[] {
  const bound = requirePackage(buildProject({ ...others, game }), PackageId.trusted('game'))
  const found = Result.unwrap(detectUnboundBindingHintProperties(bound, catalog))
  return [...found.values()]
    .flat()
    .map((hint) => [...hint.lists, hint].map(({ propertyName }) => propertyName).join('.'))
}

test.each<[string, ShortPackage, readonly string[]]>([
  [
    'that no resource reads, unless they are meant for nothing or for assets',
    {
      types: {
        Clan: {
          properties: {
            title: ofMaster('string'),
            free: 'string',
            icon: { type: 'string', bindingHint: 'assetDelivery' },
          },
        },
      },
    },
    ['title'],
  ],
  [
    'for players that only master data reads',
    {
      types: { Clan: { properties: { title: ofMaster('string'), score: ofPlayer('int32') } } },
      masterData: clans({ metadata: 'Clan.title', maximumMemberCount: 'Clan.score' }),
    },
    ['score'],
  ],
  [
    'but those that player data reads',
    {
      types: { Clan: { properties: { title: ofMaster('string'), score: ofPlayer('int32'), old: ofPlayer('int32') } } },
      userData: {
        Stamina: { model: 'stamina/Stamina', mount: 'Clan', bindings: { value: 'Clan.score', maxValue: 'Clan.title' } },
      },
    },
    ['old'],
  ],
  [
    'but those of elements that a list of a player becomes',
    {
      types: {
        Gift: { properties: { amount: ofPlayer('int32'), kind: ofPlayer('string') } },
        Quest: { properties: { rewards: ofPlayer('inline Gift[]') } },
      },
      masterData: {
        Quests: { model: 'quest/Namespace', bindings: { name: 'static quests' } },
        Chapter: { model: 'quest/QuestGroupModel', parent: 'Quests', bindings: { name: 'static first' } },
        Steps: {
          model: 'quest/QuestModel',
          parent: 'Chapter.quests.0',
          mount: 'Quest',
          bindings: { name: 'Quest.id' },
        },
      },
      userData: {
        Progress: {
          model: 'quest/Progress',
          master: 'Steps',
          bindings: {
            rewards: {
              kind: 'modelArrayDecode',
              targetMountPath: mountPathOf('Quest'),
              targetPropertyId: 'prop_rewards',
              fieldMappings: [{ fieldName: 'value', targetPropertyId: 'prop_amount' }],
            },
          },
        },
      },
    },
    ['kind'],
  ],
  [
    'but keys and references that place rows',
    {
      types: {
        Clan: { key: ['code'], properties: { code: ofMaster('string') } },
        Role: { properties: { clan: ofMaster('ref Clan'), other: ofMaster('string') } },
      },
      masterData: {
        ...clans({ name: 'Clan.id' }),
        Roles: { model: 'guild/RoleModel', parent: 'Clans', mount: 'Role', bindings: { name: 'Role.id' } },
      },
    },
    ['other'],
  ],
  [
    'but those that decide whether another one applies',
    {
      types: {
        Clan: {
          properties: {
            isOpen: ofMaster('bool'),
            isFull: ofPlayer('bool'),
            title: {
              ...ofMaster('string'),
              requirement: {
                kind: 'conditional',
                requiredWhenMet: false,
                condition: {
                  kind: 'and',
                  children: ['isOpen', 'isFull'].map((propertyName) => ({ kind: 'eq', propertyName, value: true })),
                },
              },
            },
          },
        },
      },
      masterData: clans({ metadata: 'Clan.title' }),
    },
    ['isFull'],
  ],
  [
    'of elements, while a resource reads their list',
    {
      types: {
        Clan: {
          properties: {
            ranks: {
              type: { elements: { name: ofMaster('string'), bonus: ofMaster('int32') }, key: ['name'] },
              bindingHint: 'masterData',
            },
          },
        },
      },
      masterData: {
        ...clans({ name: 'Clan.id' }),
        Ranks: {
          model: 'guild/RoleModel',
          parent: 'Clans',
          mount: 'Clan/ranks',
          bindings: { name: 'Clan/ranks.name' },
        },
      },
    },
    ['ranks.bonus'],
  ],
])('properties are unbound %s', (_, game, expected) => {
  expect(unboundIn(game)).toEqual(expected)
})

test('an overlay answers for what it adds, and only its own resources count', () => {
  const core = {
    types: { Clan: { properties: { title: ofMaster('string') } } },
    masterData: clans({ metadata: 'Clan.title' }),
  }
  const game = { on: ['core'], overlays: { Clan: { of: 'core.Clan', properties: { glow: ofMaster('string') } } } }
  expect(unboundIn(game, { core })).toEqual(['glow'])
})
