/*
 * Pins down which faults missingTargetFaults reports when actions or fields name master data that
 * the project has, lacks or misspells. Each case builds a project with the single package "core"
 * from short forms and compares the sources of its faults. Shared sets of resources are spread
 * into the cases, so that a case states only what it changes. Expected objects may be partial, but
 * toMatchObject compares the length of arrays, so an empty list demands that nothing is told.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { namedResource, type ShortMasterData, type ShortProgram } from '#fixtures/short-form/resources.ts'
import { missingTargetFaults } from './missing-targets.ts'

/**
 * Items mounts the type Item and takes its names from the row ids, so the bag holds "sword" and
 * "potion". The labels are names of nothing, which the case with labels in place of ids relies on.
 */
const BAG: ShortPackage = {
  types: { Item: { properties: { label: 'string' } } },
  rows: { Item: { sword: { label: '剣' }, potion: { label: '薬' } } },
  masterData: {
    Inventory: namedResource('inventory/Namespace', 'inventory'),
    Bag: namedResource('inventory/SimpleInventoryModel', 'bag', 'Inventory'),
    Items: { model: 'inventory/SimpleItemModel', parent: 'Bag', mount: 'Item', bindings: { name: 'Item.id' } },
  },
}

/**
 * The item is a whole binding, such as Item.id or static "gold", while namespace and bag are bare
 * names that shopPaying wraps in static itself.
 */
type Payment = { readonly item: string; readonly namespace?: string; readonly bag?: string }

/** A shop that sells each item, in the same package as the items. */
const shopPaying = ({ item, namespace = 'inventory', bag = 'bag' }: Payment): ShortPackage => ({
  ...BAG,
  masterData: {
    ...BAG.masterData,
    Market: namedResource('exchange/Namespace', 'market'),
    Offers: {
      model: 'exchange/RateModel',
      parent: 'Market',
      mount: 'Item',
      bindings: { name: 'Item.id' },
      groups: {
        consumeActions: {
          action: 'KvxInventory:ConsumeSimpleItemsByUserId',
          request: {
            namespaceName: `static "${namespace}"`,
            inventoryName: `static "${bag}"`,
            userId: 'static "me"',
            'consumeCounts[0].itemName': item,
            'consumeCounts[0].count': 'static 1',
          },
        },
      },
    },
  },
})

// Offers has one row per item, so "gold" is named twice but expected once, and the two labels
// share one fault. With the bag "chest" only the inventory is told, not the sword in it as well.
// "invetnory" swaps two letters of "inventory" and counts as a slip; "inventory2" equals it once
// digits are dropped and counts as another namespace.
test.each<[string, Payment, readonly object[]]>([
  ['an item that exists', { item: 'static "sword"' }, []],
  ['the ids of the items', { item: 'Item.id' }, []],
  [
    'a mistyped item',
    { item: 'static "gold"' },
    [{ names: ['gold'], location: { modelName: 'SimpleItemModel' }, holder: { resourceId: 'md_Bag' } }],
  ],
  ['labels in place of ids', { item: 'Item.label' }, [{ names: ['剣', '薬'] }]],
  [
    'an inventory that does not exist',
    { item: 'static "sword"', bag: 'chest' },
    [{ names: ['chest'], location: { modelName: 'SimpleInventoryModel' }, holder: { resourceId: 'md_Inventory' } }],
  ],
  ['what another project may have', { item: 'static "gold"', namespace: 'elsewhere' }, []],
  ['what another project has under the next number', { item: 'static "gold"', namespace: 'inventory2' }, []],
  [
    'from a mistyped namespace',
    { item: 'static "sword"', namespace: 'invetnory' },
    [{ code: 'misspeltNamespace', name: 'invetnory', meant: 'inventory' }],
  ],
])('a shop that takes %s', (_, payment, told) => {
  const project = buildProject({ core: shopPaying(payment) })
  // The id has to be the key given to buildProject above.
  const { pkg } = requirePackage(project, PackageId.trusted('core'))
  const faults = missingTargetFaults({ project, pkg, catalog })
  expect(faults.map(({ source }) => source)).toMatchObject(told)
  for (const { source } of faults) {
    // The fault points at the field with the wrong name: itemName for "gold", inventoryName for
    // "chest", namespaceName for "invetnory". The brackets are escaped because the index is part
    // of the parameter name.
    const parameterName = expect.stringMatching(/^consumeCounts\[0\]\.itemName$|^(inventory|namespace)Name$/)
    expect(source).toMatchObject({ field: { parameterName, program: { propertyName: 'consumeActions' } } })
  }
})

/**
 * The same steps for a package given as it is. In the tables above, a parameter of this name is
 * the expected list instead.
 */
const told = (core: ShortPackage) => {
  const project = buildProject({ core })
  const { pkg } = requirePackage(project, PackageId.trusted('core'))
  return missingTargetFaults({ project, pkg, catalog }).map(({ source }) => source)
}

test('an item that stands in no inventory is told as such, and not as missing', () => {
  const shop = shopPaying({ item: 'static "gold"' })
  const types = { Box: {}, Item: { properties: { label: 'string', box: 'ref Box' } } }
  // Takes the place of the fixed Bag in the shop. It makes one inventory per Box row, named by its
  // id, so the row "bag" keeps the shop's inventoryName valid.
  const Bag: ShortMasterData = {
    model: 'inventory/SimpleInventoryModel',
    parent: 'Inventory',
    mount: 'Box',
    bindings: { name: 'Box.id' },
  }
  // The sword refers to the box "bag" and so has an inventory to stand in. A gold row without a
  // box has none: it is left out of the deployment, yet the project does have it, so the second
  // expectation is empty.
  const rowsWith = (items: object) => ({ Box: { bag: {} }, Item: { sword: { box: 'bag' }, ...items } })
  const boxes = { ...shop, types, masterData: { ...shop.masterData, Bag } }
  expect(told({ ...boxes, rows: rowsWith({}) })).toHaveLength(1)
  expect(told({ ...boxes, rows: rowsWith({ gold: {} }) })).toEqual([])
})

test('no namespace is misspelt while another one of its service has no name yet', () => {
  const shop = shopPaying({ item: 'static "sword"', namespace: 'invetnory' })
  expect(told(shop)).toHaveLength(1)
  // Season gets no rows, so this namespace has no name yet, and "invetnory" could turn out to be
  // its name. The expectation before it shows that the same shop is told about without it.
  const Second: ShortMasterData = { model: 'inventory/Namespace', mount: 'Season', bindings: { name: 'Season.id' } }
  expect(told({ ...shop, types: { ...shop.types, Season: {} }, masterData: { ...shop.masterData, Second } })).toEqual(
    [],
  )
})

// In both cases the group exists and only the last name is wrong, so the group is the holder. The
// quest's keys come out of one resource name: namespace "quests", group "easy", quest "stage2".
// That is why the fault points at questModelId and not at a field for the quest alone.
test.each<[string, ShortProgram, object]>([
  [
    'mission task',
    {
      action: 'KvxMission:ReceiveByUserId',
      request: {
        namespaceName: 'static "missions"',
        userId: 'static "me"',
        missionGroupName: 'static "daily"',
        missionTaskName: 'static "frist"',
      },
    },
    { names: ['frist'], holder: { resourceId: 'md_Daily' }, field: { parameterName: 'missionTaskName' } },
  ],
  [
    'quest',
    {
      action: 'KvxQuest:CreateProgressByUserId',
      request: {
        namespaceName: 'static "quests"',
        userId: 'static "me"',
        questModelId: 'static "zuq:kvx:{region}:{ownerId}:quest:quests:group:easy:quest:stage2"',
      },
    },
    { names: ['stage2'], holder: { resourceId: 'md_Easy' }, field: { parameterName: 'questModelId' } },
  ],
])('a %s that does not exist is told with what it should stand in', (_, program, source) => {
  // Both services are there in either case, while the offer carries just the one action under
  // test.
  const masterData = {
    Missions: namedResource('mission/Namespace', 'missions'),
    Daily: namedResource('mission/MissionGroupModel', 'daily', 'Missions'),
    First: namedResource('mission/MissionTaskModel', 'first', 'Daily'),
    Quests: namedResource('quest/Namespace', 'quests'),
    Easy: namedResource('quest/QuestGroupModel', 'easy', 'Quests'),
    Stage: namedResource('quest/QuestModel', 'stage1', 'Easy'),
    Market: namedResource('exchange/Namespace', 'market'),
    Offer: { ...namedResource('exchange/RateModel', 'offer', 'Market'), groups: { acquireActions: program } },
  }
  expect(told({ masterData })).toMatchObject([{ code: 'missingTargets', ...source }])
})

/**
 * Has no prizeTableName, which the cases add. The method matters: with "script" in place of
 * "prize_table", a wrong table name is not told.
 */
const LOTTERY: Readonly<Record<string, ShortMasterData>> = {
  Draws: namedResource('lottery/Namespace', 'draws'),
  Prizes: namedResource('lottery/PrizeTable', 'prizes', 'Draws'),
  Lottery: {
    model: 'lottery/LotteryModel',
    parent: 'Draws',
    bindings: { name: 'static "gacha"', mode: 'static "normal"', method: 'static "prize_table"' },
  },
}

/**
 * The role stands inside the guild whose field names it, so a misspelt role has md_Guild as its
 * holder and not the namespace.
 */
const GUILD: Readonly<Record<string, ShortMasterData>> = {
  Guilds: namedResource('guild/Namespace', 'guilds'),
  Guild: {
    model: 'guild/GuildModel',
    parent: 'Guilds',
    bindings: { name: 'static "clan"', guildMasterRole: 'static "master"' },
  },
  Role: namedResource('guild/RoleModel', 'master', 'Guild'),
}

/** Ranks of players, up to which a grade lets them rise. */
const gradeOf = (zuq: string): Readonly<Record<string, ShortMasterData>> => ({
  Levels: namedResource('experience/Namespace', 'levels'),
  Player: namedResource('experience/ExperienceModel', 'player', 'Levels'),
  Grades: namedResource('grade/Namespace', 'grades'),
  Grade: {
    model: 'grade/GradeModel',
    parent: 'Grades',
    bindings: { name: 'static "star"', experienceModelId: `static "zuq:kvx:${zuq}"` },
  },
})
/**
 * With these placeholders a resource name means the project's own backend, and its namespace and
 * model are looked up. The case that starts with "eu:team" names another one and stays silent.
 */
const OWN = '{region}:{ownerId}:experience'

/** With one more field. */
const withField = (resources: Readonly<Record<string, ShortMasterData>>, key: string, field: string, value: string) => {
  // A key that the set does not have leaves it as it was, so the key must match one of its
  // resources. A field that is there already gets the new value: the nested calls turn method from
  // "prize_table" into "script".
  const resource = resources[key]
  return {
    ...resources,
    ...(resource && { [key]: { ...resource, bindings: { ...resource.bindings, [field]: value } } }),
  }
}

// "prices" is one letter away from "prizes" but is told as missing, since only namespaces are
// judged as misspelt. "ranks" is nowhere near "levels" and is told all the same, unlike the
// namespace "elsewhere" that a shop names in its action.
test.each<[string, Readonly<Record<string, ShortMasterData>>, readonly object[]]>([
  ['the prize table of a lottery', withField(LOTTERY, 'Lottery', 'prizeTableName', 'static "prizes"'), []],
  [
    'a prize table that got another name',
    withField(LOTTERY, 'Lottery', 'prizeTableName', 'static "prices"'),
    [{ names: ['prices'], holder: { resourceId: 'md_Draws' }, field: { parameterName: 'prizeTableName' } }],
  ],
  [
    'a prize table although a script chooses',
    withField(
      withField(LOTTERY, 'Lottery', 'prizeTableName', 'static "prices"'),
      'Lottery',
      'method',
      'static "script"',
    ),
    [],
  ],
  ['the roles of a guild', withField(GUILD, 'Guild', 'guildMemberDefaultRole', 'static "master"'), []],
  [
    'a misspelt role',
    withField(GUILD, 'Guild', 'guildMemberDefaultRole', 'static "mastr"'),
    [{ names: ['mastr'], holder: { resourceId: 'md_Guild' }, field: { parameterName: 'guildMemberDefaultRole' } }],
  ],
  [
    'a counter that does not exist',
    {
      Missions: namedResource('mission/Namespace', 'missions'),
      Counter: namedResource('mission/CounterModel', 'wins', 'Missions'),
      Daily: namedResource('mission/MissionGroupModel', 'daily', 'Missions'),
      First: {
        model: 'mission/MissionTaskModel',
        parent: 'Daily',
        bindings: { name: 'static "first"', 'targetCounter.counterName': 'static "win"' },
      },
    },
    [{ names: ['win'], holder: { resourceId: 'md_Missions' }, field: { parameterName: 'targetCounter.counterName' } }],
  ],
  ['the experience of a grade', gradeOf(`${OWN}:levels:model:player`), []],
  [
    'an experience that does not exist',
    gradeOf(`${OWN}:levels:model:guild`),
    [{ names: ['guild'], holder: { resourceId: 'md_Levels' }, field: { parameterName: 'experienceModelId' } }],
  ],
  [
    'an experience whose namespace is gone',
    gradeOf(`${OWN}:ranks:model:player`),
    [{ code: 'misspeltNamespace', name: 'ranks', field: { parameterName: 'experienceModelId' } }],
  ],
  ['an experience of another backend', gradeOf('eu:team:experience:ranks:model:player'), []],
  [
    'the storage area of a form',
    {
      Forms: namedResource('formation/Namespace', 'forms'),
      Mold: namedResource('formation/MoldModel', 'party', 'Forms'),
      Form: namedResource('formation/FormModel', 'slots', 'Mold'),
    },
    [],
  ],
])('fields that name %s', (_, masterData, sources) => {
  // Passes neither types nor rows, so a case that mounts a type would need them added here.
  expect(told({ masterData })).toMatchObject(sources)
})
