/*
 * Checks the tree of a package as text: `modelOf` builds a small project and its model, and
 * `outline` flattens the nodes into indented lines that carry the label, the label beside it, the
 * notes and a plus where something can be added. Comparing whole outlines pins order, nesting and
 * offers at once. Where a test cares about one thing, it looks it up in `entries` by its id
 * instead, such as `md_Item`. The last test skips the model and calls `toldApart` on bare labels.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { packageTreeModel } from './tree-model.ts'
import { type TreeNode, toldApart } from './tree-nodes.ts'

const t = await strictTranslator('en')

/**
 * Holds something for each category of the tree. `parent` gives the nesting: `Groups.quests.0`
 * means place 0 of the field `quests` in `Groups`. The overlay needs `base` in `on`, and `modelOf`
 * supplies that package with its type `Item`.
 */
const QUESTS: ShortPackage = {
  on: ['base'],
  types: {
    Quest: { properties: { title: 'string' }, localizedDisplay: { en: { label: 'Mission' }, ja: { label: '任務' } } },
    QuestChapter: { localizedDisplay: { en: { label: 'Quest chapter' } } },
  },
  overlays: { Item: { of: 'base.Item' } },
  masterData: {
    Quests: { model: 'quest/Namespace', bindings: { name: 'static "quests"' } },
    Groups: {
      model: 'quest/QuestGroupModel',
      parent: 'Quests',
      mount: 'QuestChapter',
      bindings: { name: 'QuestChapter.id' },
    },
    Quest: { model: 'quest/QuestModel', parent: 'Groups.quests.0', mount: 'Quest', bindings: { name: 'Quest.id' } },
    Pay: {
      model: 'transaction/ConsumeAction',
      parent: 'Quest.consumeActions.0',
      program: { action: 'KvxInventory:ConsumeItemSetByUserId' },
    },
  },
  userData: {
    Progress: { model: 'quest/Progress', master: 'Groups' },
    Wallet: { model: 'money/Wallet' },
  },
  transforms: { giveItem: { category: 'acquire' } },
  components: { Quest: [] },
}

/**
 * The package under test has the id `quests`, which is also the node id of its resource category.
 */
const modelOf = (pkg: ShortPackage, canAsk = true) =>
  packageTreeModel({
    bound: requirePackage(buildProject({ quests: pkg, base: { types: { Item: {} } } }), PackageId.trusted('quests')),
    catalog: realCatalog,
    t,
    language: 'en',
    // The same answer for each kind of request, so with the default only the package itself
    // decides whether anything is offered.
    canAsk: () => canAsk,
  })

/** One line a node, with what it offers. */
const outline = (nodes: readonly TreeNode[], indent = ''): readonly string[] =>
  nodes.flatMap(({ label, secondaryLabel, notes, add, children }) => [
    `${indent}${[label, secondaryLabel && `[${secondaryLabel}]`, notes, add && '+'].filter(Boolean).join(' ')}`,
    ...outline(children, `${indent}  `),
  ])

test('a package is listed by name, and what can be added stands where it belongs', () => {
  // `Quest` shows its English label beside the name, while `QuestChapter` shows none for "Quest
  // chapter". `Progress` names a master and stands in that root; `Wallet` names none and goes to
  // the separate category.
  expect(outline(modelOf(QUESTS).nodes)).toEqual([
    'Types +',
    '  Quest [Mission]',
    '  QuestChapter',
    '  Item (extension)',
    'Backend resources +',
    '  quests',
    '    Master data +',
    '      QuestChapter.id [Quest group model]',
    '        Quests of the group +',
    '          Quest.id',
    '            What the player pays to start +',
    '              Consume items',
    '            Rewards for completing +',
    '            Reward for failing +',
    '            Reward for the first completion +',
    '            Conditions for starting +',
    '    Player data +',
    '      Quest progress (QuestChapter.id)',
    'Player data without a place',
    '  Wallet',
    'Action transforms',
    '  Verify +',
    '  Consume +',
    '  Acquire +',
    '    giveItem',
    'UI components +',
    '  Quest',
  ])
})

test('elements of a list stand in the order in which the backend gets them', () => {
  const pay = (place: number, action: string) => ({
    model: 'transaction/ConsumeAction',
    parent: `Rate.consumeActions.${place}`,
    program: { action },
  })
  // `Second` is declared before `First`, so the order of declaration would give the wrong result;
  // the places 1 and 0 at the end of `parent` have to decide.
  const masterData = {
    Market: { model: 'exchange/Namespace', bindings: { name: 'static "market"' } },
    Rate: { model: 'exchange/RateModel', parent: 'Market', bindings: { name: 'static "rate"' } },
    Second: pay(1, 'KvxLimit:CountUpByUserId'),
    First: pay(0, 'KvxInventory:ConsumeItemSetByUserId'),
  }
  const lines = outline(modelOf({ masterData }).nodes).map((line) => line.trim())
  expect(lines.filter((line) => /^(Raise|Consume items)/.test(line))).toEqual([
    'Consume items',
    'Raise a limit counter',
  ])
})

test('where nothing can be added, no list stands empty', () => {
  // `from: 'npm'` makes the package one that cannot be edited, so requests are withheld although
  // `canAsk` says yes.
  const lines = outline(modelOf({ ...QUESTS, from: 'npm' }).nodes)
  expect(lines.filter((line) => line.includes('+'))).toEqual([])
  // The twelve spaces are the indent that this line has in the first test. Without its plus the
  // line would read exactly like this, so the check proves that the empty list is gone and not
  // merely its offer.
  expect(lines).not.toContain('            Conditions for starting')
  expect(outline(modelOf({}).nodes)[0]).toBe('Types empty +')
})

test('resources on a circle and below a missing parent are listed once, and one is shown below all that leads to it', () => {
  const model = { model: 'quest/QuestGroupModel' }
  // `A` and `B` name each other as parent, so neither is a natural root, and `Lost` names a parent
  // that does not exist.
  const { nodes, entries } = modelOf({
    masterData: { A: { ...model, parent: 'B' }, B: { ...model, parent: 'A' }, Lost: { ...model, parent: 'Gone' } },
  })
  const resources = nodes.find(({ kind }) => kind === 'kvxCategory')?.children ?? []
  // Three lines for three resources: walking the circle must neither drop one nor repeat it.
  expect(outline(resources).filter((line) => line.endsWith('Quest group model'))).toHaveLength(3)
  // The path starts at the category, whose node id is the package id, and ends with the line of
  // `B` itself. The section between the two resources counts as a line of its own.
  expect(entries.get('md_B')?.nodesToOpen).toEqual([
    'quests',
    'master-data:md_A',
    'master-section:md_A',
    'master-data:md_B',
  ])
})

test('a list inside an object is offered with the words of that object, until the object is a resource itself', () => {
  const shop = {
    Shop: { model: 'showcase/Namespace' },
    Item: { model: 'showcase/DisplayItem', parent: 'Shop', bindings: { type: 'static "salesItem"' } },
  }
  // Gives the lines below `Item`, with further resources added to the shop if there are any.
  const below = (masterData: ShortPackage['masterData'] = {}) => {
    const { entries } = modelOf({ masterData: { ...shop, ...masterData } })
    return outline(entries.get('md_Item')?.node.children ?? [])
  }
  const offered = [
    'What the player receives +',
    'Bonuses by purchase route +',
    'What the player pays +',
    'Conditions +',
  ]
  expect(below()).toEqual(offered)
  const sale = { model: 'showcase/SalesItem', parent: 'Item.salesItem.0' }
  // Once `Sale` fills the place `salesItem.0`, the same four lists move one level down, below its
  // line.
  expect(below({ Sale: sale })).toEqual(['Sales item', ...offered.map((line) => `  ${line}`)])
})

test('a list that the resource fills itself takes no resources, and a model that is gone is told', () => {
  // `groups` gives the action for `consumeActions` within the rate itself, so that list gets a
  // note where its plus would be, while the other lists keep theirs.
  const rate = {
    model: 'exchange/RateModel',
    parent: 'Market',
    groups: { consumeActions: { action: 'KvxInventory:ConsumeItemSetByUserId' } },
  }
  const { entries } = modelOf({
    masterData: {
      Market: { model: 'exchange/Namespace' },
      Rate: rate,
      Old: { model: 'exchange/GoneModel', parent: 'Market' },
    },
  })
  expect(outline(entries.get('md_Rate')?.node.children ?? [])).toEqual([
    'What the player receives +',
    'What the player pays authoredByParent',
    'Conditions +',
  ])
  expect(entries.get('md_Old')?.node.notes).toEqual(['catalogLoadError'])
})

test('where lines beside each other begin alike, what tells them apart is cut off last', () => {
  // Cuts each label at its `sharedStart`. Without one, `slice(0, undefined)` returns the whole
  // label and the second piece is filtered out, so an uncut label comes back as a single piece.
  const starts = (...labels: readonly string[]) =>
    toldApart(labels.map((label) => ({ kind: 'domainType', nodeId: label, label, children: [] }))).map(
      ({ label, sharedStart }) =>
        [label.slice(0, sharedStart), sharedStart && label.slice(sharedStart)].filter(Boolean),
    )
  // "BattlePassT" is shared by two labels, but the cut goes back to the word boundary after
  // "BattlePass", which is 10 long and just enough. "Battle" shares only 6 characters with its
  // neighbour and stays whole.
  expect(
    starts('BattlePassTwoRewards', 'BattlePassThree', 'Battle', 'Acquire actions of a', 'Acquire actions of an'),
  ).toEqual([
    ['BattlePass', 'TwoRewards'],
    ['BattlePass', 'Three'],
    ['Battle'],
    ['Acquire actions of ', 'a'],
    ['Acquire actions of ', 'an'],
  ])
  // No spaces or capitals mark words here, so the cut falls after the 11 characters that both
  // labels share.
  expect(starts('初回クリア報酬のリスト甲', '初回クリア報酬のリスト乙')[0]).toEqual(['初回クリア報酬のリスト', '甲'])
})
