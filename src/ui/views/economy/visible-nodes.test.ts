/*
 * Checks how many cards the economy picture draws and where it starts, on both sides of the limits
 * of 150 and 500 connected cards. One builder makes the graphs: n quests and the gold are n + 1
 * connected nodes and the key stays isolated, so the quest count decides which branch of
 * selectVisibleEconomyNodes runs. The last test goes from level to level with clearestLevel and
 * cardOnLevel.
 */
import { expect, test } from 'vitest'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { projectGraphToClusters } from './model/cluster-projection.ts'
import type { EconomyLevel } from './model/economy-flow-model.ts'
import { edgesOfFlows, type FlowGraph, type RowNode } from './model/flow-graph.ts'
import { cardOnLevel, clearestLevel, selectVisibleEconomyNodes, startOf } from './visible-nodes.ts'

const rowOf = (id: string, resource: string): RowNode => ({
  kind: 'row',
  id,
  name: id,
  packageId: PackageId.trusted('game'),
  resourceId: MasterDataResourceId.trusted(resource),
  location: { service: 'quest', modelName: resource } as RowNode['location'],
  isActor: resource !== 'items',
})

/** Each quest gives gold; nothing gives a key. */
function gameWith(questCount: number, resourceOf = (_quest: number) => 'quests'): FlowGraph {
  const quests = Array.from({ length: questCount }, (_, index) => rowOf(`quest${index}`, resourceOf(index)))
  const nodes = [rowOf('gold', 'items'), rowOf('key', 'items'), ...quests]
  return {
    nodes: new Map(nodes.map((node) => [node.id, node])),
    edges: edgesOfFlows(
      quests.map(({ id }) => ({ id, kind: 'gives', category: 'acquire', actorId: id, heldId: 'gold' })),
    ),
    problems: [],
  }
}

const ROWS = { isRowLevel: true, showIsolated: false, centreId: undefined }
/**
 * Up to 100 kinds, more than the 60 cards that a picture by role may take; quests 7 and 107 share
 * one.
 */
const ofManyKinds = (quest: number) => `quests${quest % 100}`

// 149 quests and the gold are 150 connected cards, which still fit; one more quest brings the
// roles, unless a centre is chosen. With 499 quests all 500 connected cards are drawn, but the key
// makes 501 nodes, so isolated ones can't be added.
test.each([
  ['few rows', 149, ROWS, { count: 150, isolatedCount: 1, start: 'gold' }],
  ['few rows with those that have no line', 149, { ...ROWS, showIsolated: true }, { count: 151, start: 'key' }],
  ['many rows by what they do', 150, ROWS, { count: 2, isByRole: true, start: 'gold' }],
  [
    'the chosen one of many rows',
    150,
    { ...ROWS, centreId: 'quest7' },
    { count: 2, centre: 'quest7', start: 'quest7' },
  ],
  ['many cards', 499, { ...ROWS, isRowLevel: false }, { count: 500, canShowIsolated: false, start: 'gold' }],
  ['the most connected of too many cards', 500, { ...ROWS, isRowLevel: false }, { count: 2, centre: 'gold' }],
])('the picture shows %s', (_, questCount, choice, expected) => {
  const visible = selectVisibleEconomyNodes(gameWith(questCount), choice)
  const { nodes, centre } = visible
  // Nodes become ids here, and toMatchObject compares only the keys that a row names.
  const shown = { ...visible, count: nodes.size, centre: centre?.id, start: startOf(visible, choice.showIsolated)?.id }
  expect(shown).toMatchObject(expected)
})

test('rows of too many kinds are shown around one of them, as soon as all do not fit', () => {
  // 301 connected rows are over 150 but not over 500, so all are drawn without a centre; 601 are
  // too many.
  const shownOf = (questCount: number) => selectVisibleEconomyNodes(gameWith(questCount, ofManyKinds), ROWS).centre?.id
  expect([shownOf(300), shownOf(600)]).toEqual([undefined, 'gold'])
})

test('a coarser level shows what fits, and the same thing on its card', () => {
  const game = gameWith(200)
  const model = {
    project: (level: EconomyLevel) => (level === 'instance' ? game : projectGraphToClusters(game, level)),
  }
  expect(clearestLevel(model)).toBe('masterDataResource')
  const quest = game.nodes.get('quest7')
  const card = quest && cardOnLevel(model, quest, 'masterDataResource')
  expect(card).toMatchObject({ cluster: { resourceId: 'quests' } })
  // Each quest has one line, so the way back leads to the first member, not to quest7.
  expect(card && cardOnLevel(model, card, 'instance')?.id).toBe('quest0')
  // A row built anew is found because only ids are compared; the gold wins the way back with its
  // 200 lines.
  const items = cardOnLevel(model, rowOf('key', 'items'), 'masterDataResource')
  expect(items && cardOnLevel(model, items, 'instance')?.id).toBe('gold')
})
