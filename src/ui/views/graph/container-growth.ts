/*
 * Fits containers around their children, whose positions count from the container's upper left
 * corner. Containers are handled from the innermost outwards, and each result goes into one map
 * that the next step reads, so a parent measures children that have already grown. This needs a
 * sizeOf that heeds the width and height set in style. The given nodes are not changed, and their
 * order is kept.
 */
import { invariantViolation } from '#core/values/invariant.ts'
import type { GraphNode, GraphSize } from './graph.ts'

/** Room that a container keeps at the right of its content and below it. */
const MARGIN = 12

/** Moves children out of negative places and makes each container hold what stands in it. */
export function growContainersToChildren<Node extends GraphNode>(
  nodes: readonly Node[],
  children: ReadonlyMap<string, readonly Pick<Node, 'id'>[]>,
  sizeOf: (node: Node) => GraphSize,
): readonly Node[] {
  const placed = new Map(nodes.map((node) => [node.id, node]))
  for (const containerId of orderContainersChildrenFirst(children)) {
    const container = placed.get(containerId)
    // Ids without a node are dropped, and so are unplaced children: a single NaN would spoil the
    // minimum and the size.
    const content = (children.get(containerId) ?? []).flatMap(({ id }) => placed.get(id) ?? []).filter(isPlaced)
    if (container === undefined || content.length === 0) continue
    // The 0 keeps children from being pulled towards the edge: x of -20 and 30 gives -20, and both
    // move to 0 and 50.
    const left = Math.min(0, ...content.map(({ position }) => position.x))
    const top = Math.min(0, ...content.map(({ position }) => position.y))
    if (left < 0 || top < 0) {
      for (const child of content) {
        placed.set(child.id, { ...child, position: { x: child.position.x - left, y: child.position.y - top } })
      }
    }
    const own = sizeOf(container)
    // content still has the old positions, hence the subtraction: x 30, left -20 and width 100
    // need 30 + 20 + 100 + 12 = 162. A container never shrinks below its own size.
    const width = Math.max(own.width, ...content.map((child) => child.position.x - left + sizeOf(child).width + MARGIN))
    const height = Math.max(
      own.height,
      ...content.map((child) => child.position.y - top + sizeOf(child).height + MARGIN),
    )
    if (width !== own.width || height !== own.height) {
      placed.set(containerId, { ...container, style: { ...container.style, width, height } })
    }
  }
  return nodes.map((node) => placed.get(node.id) ?? node)
}

const isPlaced = ({ position }: GraphNode): boolean => Number.isFinite(position.x) && Number.isFinite(position.y)

function orderContainersChildrenFirst(
  children: ReadonlyMap<string, readonly { readonly id: string }[]>,
): readonly string[] {
  const ordered = new Set<string>()
  // Ids whose visit is still open; meeting one again is a cycle, while meeting a finished one is
  // harmless.
  const path = new Set<string>()
  const visit = (id: string) => {
    if (ordered.has(id)) return
    if (path.has(id)) invariantViolation(`Container hierarchy contains a cycle through "${id}"`)
    path.add(id)
    for (const child of children.get(id) ?? []) if (children.has(child.id)) visit(child.id)
    path.delete(id)
    // Added only after its children, so the insertion order of the set is the result.
    ordered.add(id)
  }
  for (const id of children.keys()) visit(id)
  return [...ordered]
}
