/** Rows that the backend has only as actions: of an offer, of a letter, and of a quest that the player is on. */
import { buildProject } from '#fixtures/project-builder.ts'
import { writtenInto } from '#fixtures/short-form/references.ts'
import { namedResource } from '#fixtures/short-form/resources.ts'

const ofPlayers = (type: string) => ({ type, bindingHint: 'userData' })
const always = (type: string) => ({ type, requirement: { kind: 'always' } })
const BAG = { userId: 'static "#{userId}"', namespaceName: 'static "things"', inventoryName: 'static "bag"' }
const give = (itemName: string, acquireCount: string) => ({
  action: 'KvxInventory:AcquireItemSetByUserId',
  request: { ...BAG, itemName, acquireCount },
})
const ofElement = (property: string) => ({ kind: 'domainProperty', propertyId: `prop_${property}` })

export const rewardsProject = buildProject(
  {
    game: {
      types: {
        Offer: { properties: { title: 'string' } },
        Item: { properties: { title: 'string' } },
        Reward: {
          key: ['offer', 'item'],
          properties: { offer: 'ref Offer', item: 'ref Item', count: 'int64', until: 'timestamp' },
        },
        Step: { properties: { hint: 'string', prize: 'ref Item', amount: 'int64', bonus: 'int64' } },
        Cost: { properties: { price: 'int64' } },
        Gift: { properties: { item: 'string', count: { ...always('int64'), bindingHint: 'userData' } } },
        Letter: { properties: { text: ofPlayers('string'), gifts: ofPlayers('inline Gift[]') } },
        Player: { properties: { seed: ofPlayers('int64'), rewards: ofPlayers('inline Gift[]') } },
      },
      rows: {
        Offer: { starter: { title: 'Starter' }, empty: { title: 'Empty' } },
        Item: { sword: { title: 'Sword' }, gem: { title: 'Gem' } },
        Cost: { wood: { price: 4 } },
        Step: { run: { hint: 'Run!', prize: 'gem', amount: 5, bonus: 2 } },
        Reward: {
          a: { offer: 'starter', item: 'sword', count: 1, until: '2030-01-01T00:00:00Z' },
          b: { offer: 'starter', item: 'gem', count: 50, until: '2031-01-01T00:00:00Z' },
        },
      },
      transforms: {
        giveItem: {
          parameters: { item: { type: { kind: 'primitive', primitiveType: 'string' } }, count: 'int64' },
          outputs: [
            {
              action: 'KvxInventory:AcquireItemSetByUserId',
              request: { ...BAG, itemName: 'item', acquireCount: 'count' },
            },
          ],
        },
      },
      masterData: {
        Markets: namedResource('exchange/Namespace', 'market'),
        Offers: {
          model: 'exchange/RateModel',
          parent: 'Markets',
          mount: 'Offer',
          bindings: { name: 'Offer.id', metadata: 'Offer.title', timingType: 'static "immediate"' },
        },
        Rewards: {
          model: 'transaction/AcquireAction',
          parent: 'Offers.acquireActions.0',
          mount: 'Reward',
          program: {
            action: 'KvxInventory:AcquireItemSetByUserId',
            request: {
              ...BAG,
              itemName: 'Reward.item',
              acquireCount: 'Reward.count',
              expiresAt: 'Reward.until',
            },
          },
        },
        // Its price is a single action.
        Costs: {
          model: 'exchange/IncrementalRateModel',
          parent: 'Markets',
          mount: 'Cost',
          bindings: {
            name: 'Cost.id',
            calculateType: 'static linear',
            baseValue: 'static 1',
            coefficientValue: 'static 1',
            exchangeCountId: 'static ""',
            maximumExchangeCount: 'static 10',
          },
          groups: {
            consumeAction: {
              action: 'KvxInventory:ConsumeItemSetByUserId',
              request: { ...BAG, itemName: 'static gold', consumeCount: 'Cost.price' },
            },
          },
        },
        // The same price for those who buy one only.
        OneCosts: {
          model: 'exchange/RateModel',
          parent: 'Markets',
          mount: 'Cost',
          bindings: { name: 'Cost.id', timingType: 'static "immediate"' },
          groups: {
            consumeActions: {
              action: 'KvxInventory:ConsumeItemSetByUserId',
              request: { ...BAG, itemName: 'static gold', consumeCount: 'Cost.price' },
            },
          },
        },
        Inbox: namedResource('inbox/Namespace', 'letters'),
        Quests: namedResource('quest/Namespace', 'quests'),
        Group: namedResource('quest/QuestGroupModel', 'main', 'Quests'),
        Quest: namedResource('quest/QuestModel', 'walk', 'Group.quests.0'),
        Steps: {
          model: 'quest/QuestModel',
          parent: 'Group.quests.1',
          mount: 'Step',
          bindings: { name: 'Step.id' },
          groups: { firstCompleteAcquireActions: give('static gold', 'Step.bonus') },
        },
        // Actions of a record that lies inside the one of the step.
        Contents: {
          model: 'quest/Contents',
          parent: 'Steps.contents.0',
          mount: 'Step',
          bindings: { metadata: 'Step.hint', weight: 'static 1' },
          groups: { completeAcquireActions: give('Step.prize', 'Step.amount') },
        },
      },
      userData: {
        Letters: {
          model: 'inbox/Message',
          mount: 'Letter',
          bindings: {
            name: 'Letter.id',
            metadata: 'Letter.text',
            readAcquireActions: {
              kind: 'transformDecode',
              ...writtenInto('Letter', 'gifts'),
              entries: [
                {
                  target: { kind: 'selected', transformPackageId: 'game', transformId: 'at_giveItem' },
                  arguments: [
                    { parameterName: 'item', source: ofElement('item') },
                    { parameterName: 'count', source: ofElement('count') },
                  ],
                },
              ],
            },
          },
        },
        Progress: {
          model: 'quest/Progress',
          master: 'Quest',
          mount: 'Player',
          bindings: {
            randomSeed: 'Player.seed',
            rewards: {
              kind: 'modelArrayDecode',
              ...writtenInto('Player', 'rewards'),
              fieldMappings: [
                { fieldName: 'itemId', targetPropertyId: 'prop_item' },
                { fieldName: 'value', targetPropertyId: 'prop_count' },
              ],
            },
          },
        },
      },
    },
  },
  'Game',
)
