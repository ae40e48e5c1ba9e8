/** Rows with several records, of which one lies inside another, and records that take values from the row above. */
import { buildProject } from '#fixtures/project-builder.ts'
import { bindingFromAbove, type Stored, transformTargetOf, writtenInto } from '#fixtures/short-form/references.ts'
import { namedResource, type ShortBindings, type ShortUserData } from '#fixtures/short-form/resources.ts'

const ofPlayers = (type: string) => ({ type, bindingHint: 'userData' })
const sent = (type: string) => ({ type, requirement: { kind: 'always' }, bindingHint: 'masterData' })
const CONTENT = { content: 'string', owned: ofPlayers('string') }

/** An inventory for each row, with the same row as the item in it. */
function inventoriesOf(mount: string, name: string, inventory: ShortBindings, item: ShortBindings) {
  return {
    [`${name}Space`]: namedResource('inventory/Namespace', name.toLowerCase()),
    [`${name}s`]: { model: 'inventory/BigInventoryModel', parent: `${name}Space`, mount, bindings: inventory },
    [`${name}Items`]: { model: 'inventory/BigItemModel', parent: `${name}s`, mount, bindings: item },
  }
}

const ownedOf = (mount: string): ShortUserData => ({
  model: 'inventory/BigItem',
  master: `${mount}Items`,
  mount,
  bindings: { count: `${mount}.owned` },
})

const give = (itemName: string, acquireCount: string | Stored) => ({
  action: 'KvxInventory:AcquireItemSetByUserId',
  request: {
    userId: 'static "#{userId}"',
    namespaceName: 'static "things"',
    inventoryName: 'static "bag"',
    itemName: `static "${itemName}"`,
    acquireCount,
  },
})

export const lockersProject = buildProject(
  {
    game: {
      types: {
        Locker: { properties: { label: 'string', lock: 'string', ...CONTENT } },
        Crate: { properties: { code: sent('string'), ...CONTENT } },
        Chest: { properties: { parts: { elements: { side: sent('string'), content: 'string' }, key: ['side'] } } },
        Quest: {
          properties: {
            title: 'string',
            hint: 'string',
            gold: 'int64',
            gems: 'int64',
            gifts: 'acquireAction[]',
            done: ofPlayers('bool'),
          },
          delegatedActions: [
            {
              methodName: 'Start',
              targetActionKey: 'KvxQuest:QuestModel:Start',
              targetResource: { sourcePackageId: 'game', resourceKind: 'masterData', resourceId: 'md_Steps' },
              parameterOverrides: [],
            },
          ],
        },
        Realm: { properties: { size: 'int64', shelf: 'int32' } },
      },
      rows: {
        Locker: { red: { label: 'Red', lock: 'Iron', content: 'Rope' }, blue: { label: 'Blue', content: 'Torch' } },
        Crate: { wood: { code: 'c1', content: 'Nails' }, iron: { code: 'c2', content: 'Bolts' } },
        Chest: {
          old: {
            parts: [
              { side: 'left', content: 'Map' },
              { side: 'right', content: 'Key' },
            ],
          },
        },
        Quest: {
          run: { title: 'Run', hint: 'Fast', gold: 7, gems: 3 },
          walk: { title: 'Walk', hint: 'Slow', gold: 5, gems: 2 },
        },
        Realm: { sea: { size: 3, shelf: 1 }, sky: { size: 5, shelf: 2 } },
      },
      transforms: { giveGold: { parameters: { count: 'int64' }, outputs: [give('gold', 'count')] } },
      masterData: {
        ...inventoriesOf(
          'Locker',
          'Locker',
          { name: 'Locker.id', metadata: 'Locker.label' },
          { name: bindingFromAbove('Lockers', 'Locker.id'), metadata: bindingFromAbove('Lockers', 'Locker.content') },
        ),
        ...inventoriesOf('Crate', 'Crate', { name: 'Crate.code' }, { name: 'Crate.id', metadata: 'Crate.content' }),
        // It names no rows, since it has those of its locker.
        Locks: {
          model: 'inventory/BigItemModel',
          parent: 'Lockers',
          bindings: { name: 'static "lock"', metadata: bindingFromAbove('Lockers', 'Locker.lock') },
        },
        ...inventoriesOf(
          'Chest/parts',
          'Chest',
          { name: 'Chest/parts.id' },
          { name: 'Chest/parts.id', metadata: 'Chest/parts.content' },
        ),
        Quests: namedResource('quest/Namespace', 'quests'),
        Groups: {
          model: 'quest/QuestGroupModel',
          parent: 'Quests',
          mount: 'Quest',
          bindings: { name: 'Quest.id', metadata: 'Quest.title' },
        },
        Steps: {
          model: 'quest/QuestModel',
          parent: 'Groups.quests.0',
          mount: 'Quest',
          bindings: { name: 'Quest.id' },
          groups: {
            firstCompleteAcquireActions: give('gem', bindingFromAbove('Groups', 'Quest.gems')),
          },
        },
        Contents: {
          model: 'quest/Contents',
          parent: 'Steps.contents.0',
          bindings: { weight: 'static 1', metadata: bindingFromAbove('Groups', 'Quest.hint') },
          groups: {
            completeAcquireActions: { ...bindingFromAbove('Steps', 'Quest.gifts'), kind: 'domainProperty' },
          },
        },
        Worlds: namedResource('inventory/Namespace', 'worlds'),
        Realms: {
          model: 'inventory/InventoryModel',
          parent: 'Worlds',
          mount: 'Realm',
          bindings: { name: 'Realm.id', initialCapacity: 'static 5', maxCapacity: 'static 50' },
        },
        // Each realm holds all realms.
        Neighbours: {
          model: 'inventory/ItemModel',
          parent: 'Realms',
          mount: 'Realm',
          rowSelection: { kind: 'allRows' },
          bindings: {
            name: 'Realm.id',
            stackingLimit: 'Realm.size',
            allowMultipleStacks: 'static false',
            sortValue: bindingFromAbove('Realms', 'Realm.shelf'),
          },
        },
      },
      userData: {
        LockerOwned: ownedOf('Locker'),
        CrateOwned: ownedOf('Crate'),
        Done: {
          model: 'quest/CompletedQuestList',
          master: 'Groups',
          projectionBindings: [
            {
              kind: 'arrayMembership',
              parameterName: 'completeQuestNames',
              targetKeyPropertyId: 'id',
              ...writtenInto('Quest', 'done'),
            },
          ],
        },
      },
    },
    event: {
      on: ['game'],
      overlays: {
        Quest: {
          of: 'game.Quest',
          actionPropertyTransforms: [
            {
              targetPropertyId: 'prop_gifts',
              mode: 'replace',
              invocation: {
                target: transformTargetOf('giveGold', 'game'),
                arguments: [{ parameterName: 'count', source: { kind: 'domainProperty', propertyId: 'prop_gold' } }],
              },
            },
          ],
        },
      },
    },
  },
  'Game',
)
