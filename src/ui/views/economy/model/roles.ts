import { edgesOfFlows, type FlowEdge, type FlowNode } from './flow-graph.ts'
import type { ShownGraph } from './neighbourhood.ts'

/**
 * The same graph with one card for all rows of a resource that stand between the same things: the quests that cost energy
 * and give gold are one, gold is another. Such a picture shows how a game works where single rows would fill pages.
 * Nothing when even so there are more than `mostCards`.
 */
export function graphOfRoles({ nodes, edges }: ShownGraph, mostCards: number): ShownGraph | undefined {
  const shown = [...nodes.values()]
  let roles = rolesOf(shown, resourceOf)
  if (roles.count > mostCards) return undefined
  // Each step tells things apart by what stands one line further away.
  for (;;) {
    const finer = refined(roles, shown, edges)
    if (finer.count === roles.count || finer.count > mostCards) break
    roles = finer
  }
  const { roleOf } = roles
  const shownIds = new Map<string, string>()
  const cards = Array.from(Map.groupBy(shown, ({ id }) => roleOf.get(id)).values()).flatMap((group): FlowNode[] => {
    const [first, ...others] = group.flatMap((node) => (node.kind === 'row' ? [node] : []))
    if (first === undefined || others.length === 0) return group
    const id = JSON.stringify(['role', first.id])
    for (const member of group) shownIds.set(member.id, id)
    const { packageId, resourceId, location, isActor } = first
    return [
      {
        kind: 'cluster',
        id,
        cluster: { kind: 'masterDataResource', packageId, resourceId, location },
        members: [first, ...others],
        isActor,
        isAmongRows: true,
      },
    ]
  })
  return {
    nodes: new Map(cards.map((card) => [card.id, card])),
    edges: edgesOfFlows(
      edges.flatMap(({ flows }) => flows),
      (id) => shownIds.get(id) ?? id,
    ),
  }
}

type Roles = { readonly roleOf: ReadonlyMap<string, number>; readonly count: number }

/** Things with the same text have the same role. */
function rolesOf(nodes: readonly FlowNode[], textOf: (node: FlowNode) => string): Roles {
  const numbers = new Map<string, number>()
  const roleOf = new Map<string, number>()
  for (const node of nodes) {
    const text = textOf(node)
    const role = numbers.get(text) ?? numbers.size
    numbers.set(text, role)
    roleOf.set(node.id, role)
  }
  return { roleOf, count: numbers.size }
}

const resourceOf = (node: FlowNode): string =>
  node.kind === 'row' ? JSON.stringify([node.packageId, node.resourceId, node.isActor, node.isLeftOut]) : node.id

function refined({ roleOf }: Roles, nodes: readonly FlowNode[], edges: readonly FlowEdge[]): Roles {
  const around = new Map<string, Set<string>>(nodes.map(({ id }) => [id, new Set()]))
  for (const { kind, sourceId, targetId } of edges) {
    around.get(sourceId)?.add(`${kind} to ${roleOf.get(targetId)}`)
    around.get(targetId)?.add(`${kind} from ${roleOf.get(sourceId)}`)
  }
  return rolesOf(nodes, ({ id }) => JSON.stringify([roleOf.get(id), ...[...(around.get(id) ?? [])].sort()]))
}
