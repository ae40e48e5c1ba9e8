import { edgesOfFlows, type FlowEdge, type FlowKind, type FlowNode } from './flow-graph.ts'
import type { ShownGraph } from './neighbourhood.ts'

/**
 * The same graph with one card for all rows of a resource that stand between the same things: the quests that cost energy
 * and give gold are one, gold is another. Such a picture shows how a game works where single rows would fill pages.
 * Nothing when even so there are more than `mostCards`.
 */
export function graphOfRoles({ nodes, edges }: ShownGraph, mostCards: number): ShownGraph | undefined {
  const shown = [...nodes.values()]
  let roles = rolesOf(shown.map(resourceOf))
  if (roles.count > mostCards) return undefined
  const ties = tiesOf(shown, edges)
  // Each step tells things apart by what stands one line further away.
  for (;;) {
    const finer = refined(roles, ties)
    if (finer.count === roles.count || finer.count > mostCards) break
    roles = finer
  }
  const { roleAt } = roles
  const shownIds = new Map<string, string>()
  const groups = Map.groupBy(shown.keys(), (position) => roleAt[position])
  const cards = Array.from(groups.values()).flatMap((positions): FlowNode[] => {
    const group = positions.flatMap((position) => shown[position] ?? [])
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

/** A number for each thing by its position: the same for those that do the same. */
type Roles = { readonly roleAt: readonly number[]; readonly count: number }

/** Things with the same text have the same role. */
function rolesOf(texts: readonly string[]): Roles {
  const numbers = new Map<string, number>()
  const roleAt = texts.map((text) => {
    const role = numbers.get(text) ?? numbers.size
    numbers.set(text, role)
    return role
  })
  return { roleAt, count: numbers.size }
}

const resourceOf = (node: FlowNode): string =>
  node.kind === 'row' ? JSON.stringify([node.packageId, node.resourceId, node.isActor, node.isLeftOut]) : node.id

/** The other end of a line, by its position, and how it is reached. */
type Tie = { readonly other: number; readonly way: number }

const WAYS: Readonly<Record<FlowKind, number>> = { gives: 0, takes: 1, affects: 2 }
const WAY_COUNT = 6

function tiesOf(nodes: readonly FlowNode[], edges: readonly FlowEdge[]): readonly (readonly Tie[])[] {
  const positions = new Map(nodes.map(({ id }, position) => [id, position]))
  const ties = nodes.map((): Tie[] => [])
  for (const { kind, sourceId, targetId } of edges) {
    const [source, target] = [positions.get(sourceId), positions.get(targetId)]
    if (source === undefined || target === undefined) continue
    ties[source]?.push({ other: target, way: WAYS[kind] })
    ties[target]?.push({ other: source, way: WAYS[kind] + 3 })
  }
  return ties
}

const refined = ({ roleAt }: Roles, ties: readonly (readonly Tie[])[]): Roles =>
  rolesOf(
    ties.map((ofThing, position) => {
      const around = new Set(ofThing.map(({ other, way }) => (roleAt[other] ?? 0) * WAY_COUNT + way))
      return [roleAt[position], ...[...around].sort((left, right) => left - right)].join()
    }),
  )
