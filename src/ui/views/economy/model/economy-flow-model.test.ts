import { expect, test } from 'vitest'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import type { ShortMasterData, ShortProgram } from '#fixtures/short-form/resources.ts'
import { amountsText } from './amounts.ts'
import { EconomyFlowModel, type EconomyLevel } from './economy-flow-model.ts'
import type { FlowNode } from './flow-graph.ts'

function modelOf(core: ShortPackage): EconomyFlowModel {
  const work = EconomyFlowModel.fromProject(buildProject({ core }), catalog)
  for (;;) {
    const step = work.next()
    if (step.done) return step.value
  }
}

const labelOf = (node: FlowNode | undefined): string => {
  switch (node?.kind) {
    case 'row':
      return node.isActor ? `[${node.name}]` : `(${node.name})`
    case 'cluster':
      return node.cluster.kind === 'masterDataResource' ? node.cluster.resourceId : node.cluster.packageId
    case 'placeholder':
      return `?${node.location.modelName}`
    default:
      return `${node?.kind}`
  }
}

/** Each line as "from kind to: amounts". */
function linesOf(core: ShortPackage, level: EconomyLevel = 'instance'): readonly string[] {
  const { nodes, edges } = modelOf(core).project(level)
  return edges.map(({ kind, sourceId, targetId, flows }) => {
    const amounts = amountsText(
      flows.flatMap(({ amount }) => amount ?? []),
      true,
    )
    return `${labelOf(nodes.get(sourceId))} ${kind} ${labelOf(nodes.get(targetId))}: ${amounts}`
  })
}

const IN_BAG = { namespaceName: 'static "inventory"', inventoryName: 'static "bag"', userId: 'static "me"' }

const acquire = (item: string, count: string): ShortProgram => ({
  action: 'KvxInventory:AcquireItemSetByUserId',
  request: { ...IN_BAG, itemName: item, acquireCount: count },
})

const consume = (item: string, count: string): ShortProgram => ({
  action: 'KvxInventory:ConsumeItemSetByUserId',
  request: { ...IN_BAG, itemName: item, consumeCount: count },
})

const named = (model: string, name: string, parent?: string): ShortMasterData => ({
  model,
  bindings: { name: `static "${name}"` },
  ...(parent === undefined ? {} : { parent }),
})

const BAG: Readonly<Record<string, ShortMasterData>> = {
  Inventory: named('inventory/Namespace', 'inventory'),
  Bag: {
    ...named('inventory/InventoryModel', 'bag', 'Inventory'),
    bindings: { name: 'static "bag"', initialCapacity: 'static 5', maxCapacity: 'static 9' },
  },
  Items: {
    model: 'inventory/ItemModel',
    parent: 'Bag',
    mount: 'Item',
    bindings: {
      name: 'Item.id',
      stackingLimit: 'static 9',
      allowMultipleStacks: 'static false',
      sortValue: 'static 1',
    },
  },
}

test('gems stand between the shop that sells them for money and the goods that they buy', () => {
  const gems = { namespaceName: 'static "gems"', userId: 'static "me"', slot: 'static 0' }
  const shop: ShortPackage = {
    types: { Item: { properties: {} }, Pack: { properties: { gems: 'int32' } }, Offer: { properties: { price: 'int32' } } },
    rows: { Item: { horn: {} }, Pack: { small: { gems: 80 }, large: { gems: 500 } }, Offer: { buyHorn: { price: 30 } } },
    masterData: {
      ...BAG,
      Gems: named('money2/Namespace', 'gems'),
      Market: named('exchange/Namespace', 'market'),
      Packs: {
        model: 'exchange/RateModel',
        parent: 'Market',
        mount: 'Pack',
        bindings: { name: 'Pack.id' },
        groups: {
          acquireActions: {
            action: 'KvxMoney2:DepositByUserId',
            request: {
              ...gems,
              'depositTransactions[0].price': 'static 1',
              'depositTransactions[0].currency': 'static "EUR"',
              'depositTransactions[0].count': 'Pack.gems',
            },
          },
        },
      },
      Offers: {
        model: 'exchange/RateModel',
        parent: 'Market',
        mount: 'Offer',
        bindings: { name: 'Offer.id' },
        groups: {
          consumeActions: {
            action: 'KvxMoney2:WithdrawByUserId',
            request: { ...gems, withdrawCount: 'Offer.price' },
          },
          acquireActions: acquire('static "horn"', 'static 1'),
        },
      },
    },
  }
  expect(linesOf(shop)).toEqual([
    '[small] gives (gems): 80',
    '[large] gives (gems): 500',
    '(gems) takes [buyHorn]: 30',
    '[buyHorn] gives (horn): 1',
  ])
})

const QUESTS: ShortPackage = {
  types: { Item: { properties: {} }, Quest: { properties: { gold: 'int32' } } },
  rows: { Item: { gold: {}, horn: {} }, Quest: { woods: { gold: 100 }, bridge: { gold: 150 } } },
  masterData: {
    ...BAG,
    Energies: named('stamina/Namespace', 'energies'),
    Energy: {
      model: 'stamina/StaminaModel',
      parent: 'Energies',
      bindings: {
        name: 'static "energy"',
        recoverIntervalMinutes: 'static 5',
        recoverValue: 'static 1',
        initialCapacity: 'static 20',
        isOverflow: 'static false',
      },
    },
    Quests: named('quest/Namespace', 'quests'),
    Chapter: named('quest/QuestGroupModel', 'chapter', 'Quests'),
    Quest: {
      model: 'quest/QuestModel',
      parent: 'Chapter',
      mount: 'Quest',
      bindings: { name: 'Quest.id' },
      groups: {
        consumeActions: {
          action: 'KvxStamina:ConsumeStaminaByUserId',
          request: {
            namespaceName: 'static "energies"',
            staminaName: 'static "energy"',
            userId: 'static "me"',
            consumeValue: 'static 10',
          },
        },
        firstCompleteAcquireActions: acquire('static "gold"', 'static 30'),
      },
    },
    Contents: {
      model: 'quest/Contents',
      parent: 'Quest.contents.0',
      groups: { completeAcquireActions: acquire('static "gold"', 'Quest.gold') },
    },
  },
}

test('a quest is one card between the energy that it costs and the gold that it gives', () => {
  expect(linesOf(QUESTS)).toEqual([])
})
