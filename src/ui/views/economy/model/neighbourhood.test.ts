/*
 * Checks on one graph of seven rows which cards and lines stand around a centre, when rows are
 * folded into one card, and in which order held things come. Graphs are compared as short texts,
 * so that the expectations depend on the order of cards and lines as well as on the number of
 * flows.
 */
import { expect, test } from 'vitest'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { clustersOf } from './cluster-projection.ts'
import { edgesOfFlows, type Flow, type FlowKind, type RowNode } from './flow-graph.ts'
import { heldThingsOf, neighbourhoodOf, type ShownGraph, surroundingsOf } from './neighbourhood.ts'

/**
 * Only rows of `items` are held by players; those of any other resource act.
 */
const rowOf = (resource: string, id: string): RowNode => ({
  kind: 'row',
  id,
  name: id,
  packageId: PackageId.trusted('game'),
  resourceId: MasterDataResourceId.trusted(resource),
  location: { service: 'quest', modelName: 'QuestModel' } as RowNode['location'],
  isActor: resource !== 'items',
})

/**
 * The category sets the direction of the line. Only `gives` runs from the actor to the held thing,
 * so `affects` runs the other way, as in `key → offer`.
 */
const flowOf = (kind: FlowKind, actorId: string, heldId: string): Flow => ({
  id: `${actorId} ${kind} ${heldId}`,
  kind,
  category: kind === 'gives' ? 'acquire' : 'consume',
  actorId,
  heldId,
})

/** Three quests give gold, for which an offer sells a sword; something checks a key. */
const GAME: ShownGraph = {
  nodes: new Map(
    [
      ...['gold', 'sword', 'key'].map((id) => rowOf('items', id)),
      ...['first', 'second', 'third'].map((id) => rowOf('quests', id)),
      rowOf('offers', 'offer'),
    ].map((node) => [node.id, node]),
  ),
  edges: edgesOfFlows([
    ...['first', 'second', 'third'].map((quest) => flowOf('gives', quest, 'gold')),
    flowOf('takes', 'offer', 'gold'),
    flowOf('gives', 'offer', 'sword'),
    flowOf('affects', 'offer', 'key'),
  ]),
}

/**
 * Clustered in the same way as in `neighbourhoodOf`, so that the generated id can be recognised
 * and written as `quests`.
 */
const [quests] = clustersOf(
  ['first', 'second', 'third'].flatMap((id) => GAME.nodes.get(id) ?? []),
  'masterDataResource',
)
const nameOf = (id: string): string => (id === quests?.id ? 'quests' : id)

/** Its cards, and each line with the number of its flows. */
const drawn = ({ nodes, edges }: ShownGraph) => [
  [...nodes.keys()].map(nameOf).join(' '),
  ...edges.map(({ sourceId, targetId, flows }) => `${nameOf(sourceId)} → ${nameOf(targetId)}: ${flows.length}`),
]

// Gold and its four neighbours just fit on 5 cards. With 4, the quests become one card, which
// leaves 3 and stands last because it is added after the rows.
test.each<[string, number, readonly string[]]>([
  [
    'gold',
    5,
    ['gold first second third offer', 'first → gold: 1', 'second → gold: 1', 'third → gold: 1', 'gold → offer: 1'],
  ],
  ['gold', 4, ['gold offer quests', 'quests → gold: 3', 'gold → offer: 1']],
  ['offer', 5, ['offer gold sword key', 'gold → offer: 1', 'offer → sword: 1', 'key → offer: 1']],
  ['second', 5, ['second gold', 'second → gold: 1']],
])('around "%s" stands what gives and takes it, on at most %i cards', (centre, mostCards, expected) => {
  expect(drawn(neighbourhoodOf(GAME, centre, mostCards))).toEqual(expected)
})

test('a card of several rows has the lines of all of them', () => {
  if (quests === undefined) return expect.unreachable()
  // The cluster is not in the graph, so the three single lines of its members are joined into one.
  const { edges } = surroundingsOf(GAME, quests)
  expect(drawn({ nodes: new Map([[quests.id, quests]]), edges })).toEqual(['quests', 'quests → gold: 3'])
})

test('players hold what something gives or takes, the most connected first', () => {
  // Gold has four lines and the sword one. The key has only an `affects` line, so it is missing.
  expect(heldThingsOf(GAME).map(({ id }) => id)).toEqual(['gold', 'sword'])
})
