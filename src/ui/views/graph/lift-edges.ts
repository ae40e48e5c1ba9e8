import type { GraphEdge, GraphNode } from './graph.ts'

export type LayoutEdge = { readonly id: string; readonly sources: [string]; readonly targets: [string] }

/**
 * The engine places the content of each frame by itself and only sees lines between siblings. So each line becomes one
 * between the two siblings in which its ends lie, each pair once. Lines inside one thing say nothing about places.
 */
export function liftEdges(
  edges: readonly GraphEdge[],
  nodesById: ReadonlyMap<string, Pick<GraphNode, 'id' | 'parentId'>>,
): readonly LayoutEdge[] {
  const lifted = new Map<string, LayoutEdge>()
  for (const { source, target } of edges) {
    if (!nodesById.has(source) || !nodesById.has(target)) continue
    const from = ancestry(source, nodesById)
    const to = ancestry(target, nodesById)
    let depth = 0
    while (from[depth] !== undefined && from[depth] === to[depth]) depth += 1
    const [sourceSibling, targetSibling] = [from[depth], to[depth]]
    if (sourceSibling === undefined || targetSibling === undefined) continue
    const id = JSON.stringify([sourceSibling, targetSibling])
    if (!lifted.has(id)) lifted.set(id, { id, sources: [sourceSibling], targets: [targetSibling] })
  }
  return [...lifted.values()]
}

/** From the outermost container to the node itself. */
function ancestry(id: string, nodesById: ReadonlyMap<string, Pick<GraphNode, 'parentId'>>): readonly string[] {
  const path: string[] = []
  for (let at: string | undefined = id; at !== undefined && nodesById.has(at); at = nodesById.get(at)?.parentId) {
    if (path.includes(at)) break
    path.push(at)
  }
  return path.reverse()
}
