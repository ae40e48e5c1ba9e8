/*
 * Collapses the rows of a flow graph into clusters. clustersOf groups rows by a key made from
 * their identity, and projectGraphToClusters redirects both ends of the flows to those keys before
 * the edges are built anew.
 */
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { assertNever } from '#core/values/invariant.ts'
import {
  type ClusterIdentity,
  type ClusterKind,
  type ClusterNode,
  edgesOfFlows,
  type FlowGraph,
  type FlowNode,
  type RowNode,
} from './flow-graph.ts'

/** The graph with one card for all rows of a resource, service or package. What is no row stays as it is. */
export function projectGraphToClusters({ nodes, edges, problems }: FlowGraph, kind: ClusterKind): FlowGraph {
  const clusters = clustersOf(nodes.values(), kind)
  // Leads from the id of a row to that of its cluster. Ids missing here belong to no row and are
  // kept unchanged, both as nodes and as ends of flows.
  const clusterIds = new Map<string, string>()
  for (const { id, members } of clusters) for (const member of members) clusterIds.set(member.id, id)
  const others = [...nodes.values()].filter(({ id }) => !clusterIds.has(id))
  return {
    nodes: new Map<string, FlowNode>([...clusters, ...others].map((node) => [node.id, node])),
    edges: edgesOfFlows(
      edges.flatMap(({ flows }) => flows),
      (id) => clusterIds.get(id) ?? id,
    ),
    problems,
  }
}

export function clustersOf(nodes: Iterable<FlowNode>, kind: ClusterKind): readonly ClusterNode[] {
  const clusters = new Map<string, { readonly cluster: ClusterIdentity; readonly members: RowNode[] }>()
  for (const node of nodes) {
    if (node.kind !== 'row') continue
    const cluster = clusterIdentityOf(node, kind)
    // The first row of a key opens its group and later ones join it: three rows, two of them from
    // one resource, give clusters of two and one.
    entryOf(clusters, clusterKey(cluster), () => ({ cluster, members: [] })).members.push(node)
  }
  // The grouping key becomes the node id, and a single acting member makes the whole cluster an
  // actor.
  return Array.from(clusters, ([id, { cluster, members }]) => ({
    kind: 'cluster',
    id,
    cluster,
    members,
    isActor: members.some(({ isActor }) => isActor),
  }))
}

function clusterIdentityOf({ packageId, resourceId, location }: RowNode, kind: ClusterKind): ClusterIdentity {
  switch (kind) {
    case 'masterDataResource':
      // The location is that of the first row met, as the key leaves it out.
      return { kind, packageId, resourceId, location }
    case 'packageService':
      return { kind, packageId, service: location.service }
    case 'package':
      return { kind, packageId }
    default:
      return assertNever(kind)
  }
}

/**
 * The kind leads the key, so a package and a service of it get different ids.
 */
const clusterKey = (cluster: ClusterIdentity): string =>
  JSON.stringify([
    cluster.kind,
    cluster.packageId,
    cluster.kind === 'masterDataResource' ? cluster.resourceId : cluster.kind === 'package' ? '' : cluster.service,
  ])
