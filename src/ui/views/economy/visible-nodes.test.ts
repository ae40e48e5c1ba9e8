import { expect, test } from 'vitest'
import type { FlowEdge, FlowNode } from './model/flow-graph.ts'
import { startOf } from './visible-nodes.ts'

const nodeOf = (id: string): FlowNode => ({ kind: 'realtime', id })
const edgeOf = (sourceId: string, targetId: string): FlowEdge => ({
  id: `${sourceId} ${targetId}`,
  kind: 'gives',
  sourceId,
  targetId,
  flows: [],
})

test('a large picture opens around the most connected card, or where the cards without a line begin', () => {
  const nodes = new Map(['quest', 'gold', 'key', 'offer'].map((id) => [id, nodeOf(id)]))
  const graph = {
    nodes,
    edges: [edgeOf('quest', 'gold'), edgeOf('gold', 'offer')],
    isolatedCount: 1,
    canShowIsolated: true,
  }
  expect(startOf(graph, false)?.id).toBe('gold')
  expect(startOf(graph, true)?.id).toBe('key')
  expect(startOf({ ...graph, isolatedCount: 0 }, true)?.id).toBe('gold')
  expect(startOf({ ...graph, centre: nodeOf('offer') }, true)?.id).toBe('offer')
})
