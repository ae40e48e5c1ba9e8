/*
 * Builds small projects from a short form, runs them through EconomyFlowModel with the real
 * catalog, and compares the resulting graph as readable text. modelOf makes the model, linesOf
 * projects it to a level and writes one line for an edge, and labelOf turns the nodes at both ends
 * into names. The fixtures are spread into one another and varied, so a change to BAG, QUESTS or
 * offering reaches several tests at once. Beside the lines, the tests check the problems that the
 * model collects, and the last table calls amountsText directly.
 */
import { expect, test } from 'vitest'
import { amountsText } from '#core/validation/action-targets/amounts.ts'
import { atOnce } from '#core/values/steps.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { directSourceOf } from '#fixtures/short-form/references.ts'
import { namedResource, type ShortMasterData, type ShortProgram } from '#fixtures/short-form/resources.ts'
import { EconomyFlowModel, type EconomyLevel } from './economy-flow-model.ts'
import type { FlowNode } from './flow-graph.ts'
import { graphOfRoles } from './roles.ts'

/**
 * fromProject is a generator that yields where work may pause; atOnce runs it to its end, so the
 * tests stay synchronous. A new project and model are built on every call, so two calls in one
 * test share no cached levels.
 */
const modelOf = (core: ShortPackage): EconomyFlowModel =>
  atOnce(EconomyFlowModel.fromProject(buildProject({ core }), catalog))

/**
 * The brackets carry meaning in the expected lines: [name] is a row that acts, (name) is a row
 * that is given, taken or affected, ?Model is a placeholder, and a bare id is a cluster.
 */
const labelOf = (node: FlowNode | undefined): string => {
  switch (node?.kind) {
    case 'row':
      return node.isActor ? `[${node.name}]` : `(${node.name})`
    // Every level coarser than masterDataResource reads as the package id, so two services of one
    // package would have the same label here.
    case 'cluster':
      return node.cluster.kind === 'masterDataResource' ? node.cluster.resourceId : node.cluster.packageId
    case 'placeholder':
      return `?${node.location.modelName}`
    // Other nodes read as their kind, such as "realtime". An edge whose end is not in the node map
    // reads "undefined", so it shows up as a wrong line instead of throwing.
    default:
      return `${node?.kind}`
  }
}

/** Each line as "from kind to: amounts". */
function linesOf(core: ShortPackage, level: EconomyLevel = 'instance'): readonly string[] {
  const { nodes, edges } = modelOf(core).project(level)
  return edges.map(({ kind, sourceId, targetId, flows }) => {
    // A flow without an amount adds nothing to the text but still has its edge, which is why some
    // expected lines end right after the colon. The true asks for the wording of a single row,
    // which lists a few amounts one by one.
    const amounts = amountsText(
      flows.flatMap(({ amount }) => amount ?? []),
      true,
    )
    // Source comes before target, so a cost reads from the thing to whoever takes it: "(gold)
    // takes [offer]".
    return `${labelOf(nodes.get(sourceId))} ${kind} ${labelOf(nodes.get(targetId))}: ${amounts}`
  })
}

/**
 * These names have to equal the ones that BAG binds, since a target is found by its names. Spread
 * it first, so that a request can add its own fields.
 */
const IN_BAG = { namespaceName: 'static "inventory"', inventoryName: 'static "bag"', userId: 'static "me"' }

/**
 * Both arguments are expressions, not plain values: 'static "gold"' is a fixed name, while
 * 'Quest.gold' is read from the row.
 */
const acquire = (item: string, count: string): ShortProgram => ({
  action: 'KvxInventory:AcquireItemSetByUserId',
  request: { ...IN_BAG, itemName: item, acquireCount: count },
})

/**
 * Items is mounted on the type Item, so each row of Item becomes an item named by its row id. A
 * package that spreads this must therefore declare that type and have rows for the items it names.
 */
const BAG: Readonly<Record<string, ShortMasterData>> = {
  Inventory: namedResource('inventory/Namespace', 'inventory'),
  Bag: {
    ...namedResource('inventory/InventoryModel', 'bag', 'Inventory'),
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
  // The deposit and the withdrawal share these fields and so meet at one card. A wallet is
  // something players hold and no resource of the project, so the deployed namespace "gems" stands
  // for it.
  const gems = { namespaceName: 'static "gems"', userId: 'static "me"', slot: 'static 0' }
  const shop: ShortPackage = {
    types: {
      Item: { properties: {} },
      Pack: { properties: { gems: 'int32' } },
      Offer: { properties: { price: 'int32' } },
    },
    rows: {
      Item: { horn: {} },
      Pack: { small: { gems: 80 }, large: { gems: 500 } },
      Offer: { buyHorn: { price: 30 } },
    },
    masterData: {
      ...BAG,
      Gems: namedResource('money2/Namespace', 'gems'),
      Market: namedResource('exchange/Namespace', 'market'),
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
  // The amounts come from the rows: 80 and 500 from Pack.gems, 30 from Offer.price. The price in
  // EUR has no line of its own.
  expect(linesOf(shop)).toEqual([
    '[small] gives (gems): 80',
    '[large] gives (gems): 500',
    '(gems) takes [buyHorn]: 30',
    '[buyHorn] gives (horn): 1',
  ])
})

/**
 * A quest's rewards lie in two resources: the 30 gold for the first completion on the quest
 * itself, and the gold of its row in Contents, which hangs below the quest and has no mount of its
 * own. Both read the same Quest row, so woods gives 100 and 30, bridge 150 and 30.
 */
const QUESTS: ShortPackage = {
  types: { Item: { properties: {} }, Quest: { properties: { gold: 'int32' } } },
  rows: { Item: { gold: {}, horn: {} }, Quest: { woods: { gold: 100 }, bridge: { gold: 150 } } },
  masterData: {
    ...BAG,
    Energies: namedResource('stamina/Namespace', 'energies'),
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
    Quests: namedResource('quest/Namespace', 'quests'),
    Chapter: namedResource('quest/QuestGroupModel', 'chapter', 'Quests'),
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
  // Energy recovers with time, hence the line from realtime, which has no amount. The two rewards
  // of a quest share one edge, with the one from Contents first.
  expect(linesOf(QUESTS)).toEqual([
    'realtime gives (energy): ',
    '[woods] gives (gold): 100, 30',
    '(energy) takes [woods]: 10',
    '[bridge] gives (gold): 150, 30',
    '(energy) takes [bridge]: 10',
  ])
  const { nodes } = modelOf(QUESTS).baseGraph
  // Two cards with the same label could not be told apart in the lines, so the nodes are counted
  // as well.
  expect([...nodes.values()].filter((node) => labelOf(node) === '[woods]')).toHaveLength(1)
})

test('so is a quest that no row describes', () => {
  const { Quest, Contents, ...others } = QUESTS.masterData ?? {}
  // Without its mount the quest is one resource instead of one for each row. expect.fail never
  // returns, which also rids the type of undefined.
  const { mount: _, ...single } = Quest ?? expect.fail('the quest is there')
  // Nothing may refer to the Quest row any more once the mount is gone, so the name and the reward
  // that were read from it become fixed values.
  const masterData = {
    ...others,
    Quest: { ...single, bindings: { name: 'static "mainQuest"' } },
    Contents: { ...Contents, groups: { completeAcquireActions: acquire('static "gold"', 'static 5') } },
  } as ShortPackage['masterData']
  expect(linesOf({ ...QUESTS, masterData })).toEqual([
    'realtime gives (energy): ',
    '[mainQuest] gives (gold): 5, 30',
    '(energy) takes [mainQuest]: 10',
  ])
})

test('on a coarser level the rows of a resource are one card, whose lines hold all their flows', () => {
  const { nodes, edges } = modelOf(QUESTS).project('masterDataResource')
  // Flows are counted here instead of worded, to show that merging edges loses none of them.
  const lines = edges.map(({ kind, sourceId, targetId, flows }) => [
    labelOf(nodes.get(sourceId)),
    kind,
    labelOf(nodes.get(targetId)),
    flows.length,
  ])
  // Two quests with two rewards each make 4 flows to md_Items, and their two costs make 2.
  // Contents has no card of its own at this level either; its rewards count for md_Quest.
  expect(lines).toEqual([
    ['realtime', 'gives', 'md_Energy', 1],
    ['md_Quest', 'gives', 'md_Items', 4],
    ['md_Energy', 'takes', 'md_Quest', 2],
  ])
  // With a single package, both ends of a flow fall on the same card, and such edges are kept.
  // Giving and taking stay separate. The four rewards 100, 30, 150 and 30 shrink to the range
  // 30–150, while two amounts are still listed, even when equal.
  expect(linesOf(QUESTS, 'package')).toEqual([
    'realtime gives core: ',
    'core gives core: 30–150',
    'core takes core: 10, 10',
  ])
})

test('rows of a resource that stand between the same things are one card', () => {
  const { nodes, edges } = modelOf(QUESTS).baseGraph
  // The second argument is a limit: with 20 the graph is folded, while with 2, at the end of this
  // test, the result is undefined, so callers must be ready for that.
  const roles = graphOfRoles({ nodes, edges }, 20)
  const lines = roles?.edges.map(({ kind, sourceId, targetId, flows }) => [
    labelOf(roles.nodes.get(sourceId)),
    kind,
    labelOf(roles.nodes.get(targetId)),
    flows.length,
  ])
  // woods and bridge both stand between energy and gold, so they fold into md_Quest. Energy and
  // gold remain single rows, unlike on the masterDataResource level, where gold would read
  // md_Items.
  expect(lines).toEqual([
    ['realtime', 'gives', '(energy)', 1],
    ['md_Quest', 'gives', '(gold)', 4],
    ['(energy)', 'takes', 'md_Quest', 2],
  ])
  // offering is a const declared further down. That works here because the body of a test runs
  // only after the whole module has loaded.
  const missing = modelOf(offering(acquire('static "gems"', 'static 1'))).baseGraph
  // A placeholder has no resource to be folded into and must survive as it is. If no graph came
  // back, the empty list would fail the check instead of throwing.
  expect(Array.from(graphOfRoles(missing, 20)?.nodes.values() ?? [], labelOf)).toContain('?ItemModel')
  expect(graphOfRoles({ nodes, edges }, 2)).toBeUndefined()
})

/** One exchange whose reward or price is the program. */
const offering = (
  program: ShortProgram,
  field = 'acquireActions',
  more: ShortPackage['masterData'] = {},
): ShortPackage => ({
  types: { Item: { properties: {} }, Offer: { properties: {} } },
  rows: { Item: { gold: {}, horn: {} }, Offer: { offer: {} } },
  masterData: {
    ...BAG,
    Market: namedResource('exchange/Namespace', 'market'),
    Offers: {
      model: field === 'consumeAction' ? 'exchange/IncrementalRateModel' : 'exchange/RateModel',
      parent: 'Market',
      mount: 'Offer',
      bindings: {
        name: 'Offer.id',
        ...(field === 'consumeAction' && {
          calculateType: 'static "linear"',
          baseValue: 'static 100',
          coefficientValue: 'static 5',
        }),
      },
      groups: { [field]: program },
    },
    ...more,
  },
})

/**
 * Plain values instead of expressions, because the action is written as JSON into a single static
 * expression of the action around it.
 */
const REWARD = {
  action: 'KvxInventory:AcquireItemSetByUserId',
  request: { namespaceName: 'inventory', inventoryName: 'bag', itemName: 'gold', userId: 'me', acquireCount: 20 },
}

/**
 * The keys of counts are request paths: either single fields such as 'acquireCounts[0].itemName',
 * or 'acquireCounts' for the whole list.
 */
const acquireSimple = (counts: Readonly<Record<string, string>>): ShortProgram => ({
  action: 'KvxInventory:AcquireSimpleItemsByUserId',
  request: {
    namespaceName: 'static "inventory"',
    inventoryName: 'static "purse"',
    userId: 'static "me"',
    ...counts,
  },
})

/**
 * Purse hangs below Inventory, which BAG declares, so this works only merged with BAG, as offering
 * does.
 */
const SIMPLE_BAG = {
  Purse: namedResource('inventory/SimpleInventoryModel', 'purse', 'Inventory'),
  Coin: namedResource('inventory/SimpleItemModel', 'coin', 'Purse'),
  Token: namedResource('inventory/SimpleItemModel', 'token', 'Purse'),
}

/**
 * The names must match the resource name in the case that uses them, which ends in quests, chapter
 * and bridge. Woods is there so that the right one of two quests has to be found.
 */
const QUEST_STEPS = {
  Quests: namedResource('quest/Namespace', 'quests'),
  Chapter: namedResource('quest/QuestGroupModel', 'chapter', 'Quests'),
  Woods: namedResource('quest/QuestModel', 'woods', 'Chapter'),
  Bridge: namedResource('quest/QuestModel', 'bridge', 'Chapter'),
}

// This table is evaluated while the module loads, so the consts it uses must be declared above it.
// Some results are not the count in the request: a growing price shows its base value 100 rather
// than consumeCount 1, and an ellipsis marks an amount that can be larger. In consumeActions the
// edge starts at the thing and ends at the offer, also for "affects", as the guild case shows.
test.each<[string, ShortPackage, readonly string[]]>([
  [
    'each item of a list has a line',
    offering(
      acquireSimple({
        'acquireCounts[0].itemName': 'static "coin"',
        'acquireCounts[0].count': 'static 3',
        'acquireCounts[1].itemName': 'static "token"',
        'acquireCounts[1].count': 'static 4',
      }),
      'acquireActions',
      SIMPLE_BAG,
    ),
    ['[offer] gives (coin): 3', '[offer] gives (token): 4'],
  ],
  [
    'an item of a list that lacks its name has none',
    offering(
      acquireSimple({
        'acquireCounts[0].itemName': 'static "coin"',
        'acquireCounts[0].count': 'static 3',
        'acquireCounts[1].count': 'static 4',
      }),
      'acquireActions',
      SIMPLE_BAG,
    ),
    ['[offer] gives (coin): 3'],
  ],
  [
    'where the list has no items, their inventory stands for them',
    offering(acquireSimple({ acquireCounts: 'static []' }), 'acquireActions', SIMPLE_BAG),
    ['[offer] gives (purse): '],
  ],
  [
    'a price that grows begins with its base value',
    offering(
      {
        action: 'KvxInventory:ConsumeItemSetByUserId',
        request: { ...IN_BAG, itemName: 'static "gold"', consumeCount: 'static 1' },
      },
      'consumeAction',
    ),
    ['(gold) takes [offer]: 100…'],
  ],
  [
    'a reward inside another action is at least what it says when that one multiplies it',
    offering({
      action: 'KvxExperience:MultiplyAcquireActionsByUserId',
      request: {
        namespaceName: 'static "levels"',
        experienceName: 'static "player"',
        userId: 'static "me"',
        propertyId: 'static "p"',
        rateName: 'static "r"',
        acquireActions: `static ${JSON.stringify([REWARD])}`,
      },
    }),
    ['[offer] gives (gold): 20…', '[offer] affects ?ExperienceModel: '],
  ],
  [
    'what changes something else moves no amount',
    offering({
      action: 'KvxInventory:AddCapacityByUserId',
      request: { ...IN_BAG, addCapacityValue: 'static 5' },
    }),
    ['[offer] affects (bag): '],
  ],
  [
    'where only the game knows the item, its inventory gives it',
    offering({
      action: 'KvxInventory:AcquireItemSetByUserId',
      request: { ...IN_BAG, itemName: { kind: 'placeholder', value: '{item}' }, acquireCount: 'static 2' },
    }),
    ['[offer] gives (bag): 2'],
  ],
  [
    'a quest that is named by its resource name is the quest itself',
    offering(
      {
        action: 'KvxQuest:CreateProgressByUserId',
        request: {
          namespaceName: 'static "quests"',
          userId: 'static "me"',
          questModelId: 'static "zuq:kvx:{region}:{ownerId}:quest:quests:group:chapter:quest:bridge"',
        },
      },
      'acquireActions',
      QUEST_STEPS,
    ),
    ['[offer] affects (bridge): '],
  ],
  [
    'a box that is filled again is the prize table, not its namespace',
    offering(
      {
        action: 'KvxLottery:ResetBoxByUserId',
        request: { namespaceName: 'static "draws"', prizeTableName: 'static "box"', userId: 'static "me"' },
      },
      'acquireActions',
      { Draws: namedResource('lottery/Namespace', 'draws'), Box: namedResource('lottery/PrizeTable', 'box', 'Draws') },
    ),
    ['[offer] affects (box): '],
  ],
  [
    'what guilds have while the game runs is shown at their model',
    offering(
      {
        action: 'KvxGuild:DecreaseMaximumCurrentMaximumMemberCountByGuildName',
        request: {
          namespaceName: 'static "guilds"',
          guildModelName: 'static "clan"',
          guildName: 'static "wolves"',
          value: 'static 1',
        },
      },
      'consumeActions',
      { Guilds: namedResource('guild/Namespace', 'guilds'), Clan: namedResource('guild/GuildModel', 'clan', 'Guilds') },
    ),
    ['(clan) affects [offer]: '],
  ],
  [
    'what does not exist has one card for its model',
    offering(acquire('static "gems"', 'static 1')),
    ['[offer] gives ?ItemModel: 1'],
  ],
])('%s', (_, core, lines) => {
  expect(linesOf(core)).toEqual(lines)
})

test('an item that exists twice is told with both', () => {
  // Items already yields a "gold" from its row. This resource binds the same name under the same
  // parent, so the name now leads to two nodes.
  const twice = offering(acquire('static "gold"', 'static 1'), 'acquireActions', {
    Gold: {
      model: 'inventory/ItemModel',
      parent: 'Bag',
      bindings: {
        name: 'static "gold"',
        stackingLimit: 'static 9',
        allowMultipleStacks: 'static false',
        sortValue: 'static 1',
      },
    },
  })
  // Neither of the two is picked: the line goes to a placeholder for the model and keeps its
  // amount.
  expect(linesOf(twice)).toEqual(['[offer] gives ?ItemModel: 1'])
  const candidates = [{ resourceId: 'md_Items' }, { resourceId: 'md_Gold' }]
  // toMatchObject ignores further properties of an object but compares the length of an array, so
  // this also proves that there is exactly one problem. The same holds for the other lists of
  // problems below.
  expect(modelOf(twice).baseGraph.problems).toMatchObject([{ kind: 'targetAmbiguous', candidates }])
})

test('an offer that names no item has no line, and is told', () => {
  const request = { ...IN_BAG, itemName: 'Offer.goods', acquireCount: 'static 1' }
  const core = offering({ action: 'KvxInventory:AcquireItemSetByUserId', request })
  // offering declares Offer without properties, so the reference has to be added to the type. The
  // row "offer" stays empty and therefore names no item.
  const offers = { ...core, types: { ...core.types, Offer: { properties: { goods: 'ref Item' } } } }
  expect(linesOf(offers)).toEqual([])
  expect(modelOf(offers).baseGraph.problems).toMatchObject([{ kind: 'actionIncomplete', rows: [{ name: 'offer' }] }])
})

test('offers of an item that does not exist are told together', () => {
  const core = offering(acquire('Offer.goods', 'static 1'))
  // Item has only the rows gold and horn, so "silver" leads nowhere for one and two, while three
  // is in order and must not be named.
  const project = {
    ...core,
    types: { ...core.types, Offer: { properties: { goods: 'ref Item' } } },
    rows: { ...core.rows, Offer: { one: { goods: 'silver' }, two: { goods: 'silver' }, three: { goods: 'gold' } } },
  }
  const rows = [{ name: 'one' }, { name: 'two' }]
  // Two rows with the same fault make one problem that lists both. The reference to the row fails
  // here, so the kind is actionFaulty, whereas a fixed name that matches nothing gives
  // targetMissing.
  expect(modelOf(project).baseGraph.problems).toMatchObject([{ kind: 'actionFaulty', rows }])
})

test('an amount of a row that is no number is missing at its line, and told', () => {
  // The whole list of actions comes from a field of the row, so its faults show only when the row
  // is read.
  const core = offering({ kind: 'domainProperty', source: directSourceOf('Offer.reward') })
  const request = {
    namespaceName: 'inventory',
    inventoryName: 'bag',
    userId: 'me',
    itemName: 'gold',
    acquireCount: '5',
  }
  // acquireCount is the text '5', not a number. The target can still be found, so the line stays
  // and lacks only its amount.
  const reward = [{ action: 'KvxInventory:AcquireItemSetByUserId', request }]
  const project = {
    ...core,
    types: { ...core.types, Offer: { properties: { reward: 'acquireAction[]' } } },
    rows: { ...core.rows, Offer: { offer: { reward } } },
  }
  expect(linesOf(project)).toEqual(['[offer] gives (gold): '])
  expect(modelOf(project).baseGraph.problems).toMatchObject([{ kind: 'actionFaulty', rows: [{ name: 'offer' }] }])
})

test('an item that does not exist and a namespace that is not deployed are told', () => {
  // Nameless has a model but no bindings, hence no name to be deployed under.
  const { problems } = modelOf(
    offering(acquire('static "gems"', 'static 1'), 'acquireActions', { Nameless: { model: 'quest/Namespace' } }),
  ).baseGraph
  expect(problems).toMatchObject([
    { kind: 'notDeployed', resourceId: 'md_Nameless', rows: [] },
    { kind: 'targetMissing', resourceId: 'md_Offers', fault: { source: { names: ['gems'] } } },
  ])
})

/** Quests below their chapters, with the given references, one of which an offer starts. */
const questsOf = (
  references: Readonly<Record<string, string>>,
  values: Readonly<Record<string, string>>,
): ShortPackage => {
  // The offer starts the quest "woods" in chapter "one" by its resource name, whatever the
  // references say. This is how a quest that is not deployed can still be the target of an action.
  const { masterData, types, rows } = offering({
    action: 'KvxQuest:CreateProgressByUserId',
    request: {
      namespaceName: 'static "quests"',
      userId: 'static "me"',
      questModelId: 'static "zuq:kvx:{region}:{ownerId}:quest:quests:group:one:quest:woods"',
    },
  })
  // references are the properties of the type Quest and values are the fields of its row woods.
  // Together they decide which row of Chapter, one or two, becomes the parent.
  return {
    types: { ...types, Chapter: { properties: {} }, Quest: { properties: references } },
    rows: { ...rows, Chapter: { one: {}, two: {} }, Quest: { woods: values } },
    masterData: {
      ...masterData,
      Quests: namedResource('quest/Namespace', 'quests'),
      Chapters: {
        model: 'quest/QuestGroupModel',
        parent: 'Quests',
        mount: 'Chapter',
        bindings: { name: 'Chapter.id' },
      },
      Steps: { model: 'quest/QuestModel', parent: 'Chapters', mount: 'Quest', bindings: { name: 'Quest.id' } },
    },
  }
}

const ofRow = (resourceId: string, kind: string, more = {}) => ({
  resourceId,
  kind,
  rows: [{ name: 'woods' }],
  ...more,
})

// An empty row selects no parent and is left out, and "three" is not among the chapters one and
// two. With two references to Chapter the choice fails for the resource as a whole, so that
// problem names no rows.
test.each([
  [
    'a row that belongs to no row of the parent',
    questsOf({ chapter: 'ref Chapter' }, {}),
    [ofRow('md_Steps', 'rowsLeftOut', { reason: 'notSelected' })],
  ],
  [
    'a row that names a parent row which does not exist',
    questsOf({ chapter: 'ref Chapter' }, { chapter: 'three' }),
    [ofRow('md_Steps', 'parentUnresolved', { issue: { kind: 'targetRowMissing' } })],
  ],
  [
    'rows that two references lead to their parent',
    questsOf({ chapter: 'ref Chapter', before: 'ref Chapter' }, { chapter: 'one', before: 'two' }),
    [{ resourceId: 'md_Steps', kind: 'parentAmbiguous', rows: [] }],
  ],
])('%s is told', (_, core, problems) => {
  // Since the lengths must agree, the offer that starts woods may not add a second problem for the
  // same cause.
  expect(modelOf(core).baseGraph.problems).toMatchObject(problems)
})

test('what is given although its row is not deployed is shown as that row', () => {
  const { nodes } = modelOf(questsOf({ chapter: 'ref Chapter' }, {})).baseGraph
  // The target is the row's own node, marked as left out, and not a placeholder such as
  // ?QuestModel.
  expect([...nodes.values()].find((node) => labelOf(node) === '(woods)')).toMatchObject({ isLeftOut: true })
})

// One program that gives something does not fit a field that consumes, which is a bindingError.
// Two programs for the same field break the structure of the resource, even where each alone would
// fit.
test.each([
  ['consumeActions', 1, 'bindingError'],
  ['acquireActions', 2, 'resourceStructure'],
])('the field %s with %d programs that give something is told', (propertyName, count, kind) => {
  const program = { kind: 'domainProperty', source: directSourceOf('Offer.reward') }
  // This Offers replaces the one that offering makes, because the third argument is spread last;
  // the acquire program passed first therefore has no effect.
  const project = offering(acquire('static "gold"', 'static 1'), 'acquireActions', {
    Offers: {
      model: 'exchange/RateModel',
      parent: 'Market',
      mount: 'Offer',
      bindings: { name: 'Offer.id' },
      actionPropertyBindings: Array.from({ length: count }, () => ({ propertyName, program })),
    },
  })
  const types = { ...project.types, Offer: { properties: { reward: 'acquireAction[]' } } }
  const { problems } = modelOf({ ...project, types }).baseGraph
  // Only this one problem is asked for, so others may stand beside it.
  expect(problems).toContainEqual(
    expect.objectContaining({
      kind: 'actionField',
      fault: expect.objectContaining({ source: expect.objectContaining({ kind }) }),
    }),
  )
})

// Amounts are texts but are ordered as numbers: among 5, 909 and 10 the least is 5, though as text
// "10" would come first. One row lists two amounts in the given order, but four become a range.
// Where both bounds are equal, a single number remains.
test.each([
  [['100', '30'], true, '100, 30'],
  [['5', '909', '10'], false, '5–909'],
  [['1', '2', '3', '4'], true, '1–4'],
  [['7', '7'], false, '7'],
  [[], true, ''],
])('the amounts %j of one row (%s) read "%s"', (values, isOfOneRow, text) => {
  // isLeast is false throughout, so no text here ends in an ellipsis; the cases with 100… and 20…
  // above cover that.
  const amounts = values.map((value) => ({ value, isLeast: false }))
  expect(amountsText(amounts, isOfOneRow)).toBe(text)
})
