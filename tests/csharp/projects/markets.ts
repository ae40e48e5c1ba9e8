/** Methods that run backend actions on records of a row: in two markets, on elements, and with values of the row. */
import { buildProject } from '#fixtures/project-builder.ts'
import type { Stored } from '#fixtures/short-form/references.ts'
import { namedResource } from '#fixtures/short-form/resources.ts'

const always = (type: string) => ({ type, requirement: { kind: 'always' } })
const sent = (type: string) => ({ ...always(type), bindingHint: 'masterData' })
const method = (
  methodName: string,
  targetActionKey: string,
  resourceId: string,
  overrides: Record<string, Stored> = {},
) => ({
  methodName,
  targetActionKey,
  targetResource: {
    sourcePackageId: 'game',
    resourceKind: resourceId.startsWith('md') ? 'masterData' : 'userData',
    resourceId,
  },
  parameterOverrides: Object.entries(overrides).map(([parameterName, source]) => ({ parameterName, source })),
})
const own = (name: string) => ({ kind: 'domainProperty', propertyId: `prop_${name}` })

export const marketsProject = buildProject(
  {
    game: {
      types: {
        Offer: {
          properties: {
            amount: { type: 'int32', bindingHint: 'assetDelivery' },
            shelves: {
              elements: { side: sent('string') },
              key: ['side'],
              delegatedActions: [method('Take', 'KvxExchange:RateModel:Exchange', 'md_Shelves')],
            },
          },
          delegatedActions: [
            method('Buy', 'KvxExchange:RateModel:Exchange', 'md_Bazaar'),
            method('BuyAll', 'KvxExchange:RateModel:Exchange', 'md_Market', { count: own('amount') }),
          ],
        },
        Chapter: {},
        Quest: {
          properties: { chapter: always('ref Chapter'), hint: always('string') },
          delegatedActions: [method('Start', 'KvxQuest:QuestModel:Start', 'md_Quests')],
        },
        Trial: {
          properties: { chapter: always('ref Chapter'), hint: always('string') },
          delegatedActions: [
            method('Start', 'KvxQuest:QuestModel:Start', 'md_Trials', {
              force: { kind: 'static', value: true },
              config: {
                kind: 'listEntries',
                entries: [
                  {
                    kind: 'fields',
                    fields: [
                      { name: 'key', source: { kind: 'static', value: 'hint' } },
                      { name: 'value', source: own('hint') },
                    ],
                  },
                ],
              },
            }),
          ],
        },
        Letter: {
          properties: { text: { type: 'string', bindingHint: 'userData' } },
          delegatedActions: [method('Read', 'KvxInbox:Message:ReadMessage', 'ud_Letters')],
        },
      },
      rows: {
        Offer: { sword: { amount: 7, shelves: [{ side: 'left' }] } },
        Chapter: { first: {} },
        Quest: { walk: { chapter: 'first', hint: 'Go' } },
        Trial: { run: { chapter: 'first', hint: 'Run' } },
      },
      masterData: {
        MarketSpace: namedResource('exchange/Namespace', 'market'),
        Market: { model: 'exchange/RateModel', parent: 'MarketSpace', mount: 'Offer', bindings: { name: 'Offer.id' } },
        BazaarSpace: namedResource('exchange/Namespace', 'bazaar'),
        Bazaar: { model: 'exchange/RateModel', parent: 'BazaarSpace', mount: 'Offer', bindings: { name: 'Offer.id' } },
        ShelfSpace: namedResource('exchange/Namespace', 'shelves'),
        Shelves: {
          model: 'exchange/RateModel',
          parent: 'ShelfSpace',
          mount: 'Offer/shelves',
          bindings: { name: 'Offer/shelves.id' },
        },
        QuestSpace: namedResource('quest/Namespace', 'quests'),
        Chapters: {
          model: 'quest/QuestGroupModel',
          parent: 'QuestSpace',
          mount: 'Chapter',
          bindings: { name: 'Chapter.id' },
        },
        Quests: {
          model: 'quest/QuestModel',
          parent: 'Chapters.quests.0',
          mount: 'Quest',
          bindings: { name: 'Quest.id', metadata: 'Quest.hint' },
        },
        Trials: {
          model: 'quest/QuestModel',
          parent: 'Chapters.quests.1',
          mount: 'Trial',
          bindings: { name: 'Trial.id', metadata: 'Trial.hint' },
        },
        Inbox: namedResource('inbox/Namespace', 'letters'),
      },
      userData: {
        Letters: { model: 'inbox/Message', mount: 'Letter', bindings: { name: 'Letter.id', metadata: 'Letter.text' } },
      },
    },
  },
  'Game',
)
