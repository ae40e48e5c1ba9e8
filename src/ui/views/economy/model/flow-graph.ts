import type { MountedRowIdentity } from '#core/model/instances/mounted-row.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import type { KvxServiceName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import type { Amount } from './amounts.ts'

export type StoredRowPlace = {
  readonly authorPackageId: PackageId
  readonly instanceId: MountedRowId
  readonly identity: MountedRowIdentity
}

/** A row of the master data, a resource that has one entry, or a namespace. */
export type RowNode = {
  readonly kind: 'row'
  readonly id: string
  readonly packageId: PackageId
  readonly resourceId: MasterDataResourceId
  readonly location: KvxResourceLocation
  /** Empty for an entry without a key. */
  readonly name: string
  /** It has actions, so that it gives or takes. All others are held by players. */
  readonly isActor: boolean
  /** Absent for what no row fills. */
  readonly row?: StoredRowPlace
}

export type ClusterIdentity =
  | {
      readonly kind: 'masterDataResource'
      readonly packageId: PackageId
      readonly resourceId: MasterDataResourceId
      readonly location: KvxResourceLocation
    }
  | { readonly kind: 'packageService'; readonly packageId: PackageId; readonly service: KvxServiceName }
  | { readonly kind: 'package'; readonly packageId: PackageId }

export type ClusterKind = ClusterIdentity['kind']

export type ClusterNode = {
  readonly kind: 'cluster'
  readonly id: string
  readonly cluster: ClusterIdentity
  readonly members: readonly RowNode[]
  /** Some of its members give or take. */
  readonly isActor: boolean
  /** It stands beside single rows, because it has too many of them. */
  readonly isAmongRows?: true
}

export type FlowNode =
  | RowNode
  | ClusterNode
  /** Stands for all that actions name of a model and the project does not have, or does not tell apart. */
  | { readonly kind: 'placeholder'; readonly id: string; readonly location: KvxResourceLocation }
  /** What players get by waiting. */
  | { readonly kind: 'realtime'; readonly id: string }

/** What an action does to what players hold; the last one checks or changes something else about it. */
export type FlowKind = 'gives' | 'takes' | 'affects'

/** One action of one row. */
export type Flow = {
  readonly id: string
  readonly kind: FlowKind
  readonly category: ActionCategory
  readonly actorId: string
  readonly heldId: string
  /** Absent for what comes with time. */
  readonly action?: {
    readonly name: UnverifiedKvxActionName
    readonly location: KvxResourceLocation
    /** The field in which the action stands. */
    readonly field: string
  }
  readonly amount?: Amount
}

/** All flows of one kind between two cards. */
export type FlowEdge = {
  readonly id: string
  readonly kind: FlowKind
  readonly sourceId: string
  readonly targetId: string
  readonly flows: readonly Flow[]
}

/** What cannot be drawn, once for all rows of a resource that have it. */
export type FlowProblem = {
  readonly packageId: PackageId
  readonly resourceId: MasterDataResourceId
  /** The rows that have it; empty when it is about the resource as a whole. */
  readonly rows: readonly RowNode[]
} & ProblemCause

export type ProblemCause =
  /** The namespace is not deployed as it is, so that none of its rows are known. */
  | { readonly kind: 'notDeployed' }
  | { readonly kind: 'rowsLeftOut'; readonly count: number }
  /** The project has nothing of the model with these keys. */
  | { readonly kind: 'targetMissing'; readonly location: KvxResourceLocation }
  /** Several things of the model have the keys, or some keys are known to the game alone. */
  | { readonly kind: 'targetUndecided'; readonly location: KvxResourceLocation }
  | { readonly kind: 'actionUnknown' | 'requestInvalid' | 'itemsMissing' }

export type FlowGraph = {
  readonly nodes: ReadonlyMap<string, FlowNode>
  readonly edges: readonly FlowEdge[]
  readonly problems: readonly FlowProblem[]
}

/** What is acquired goes to what players hold, all else comes from there. */
export const endsOfFlow = ({ category, actorId, heldId }: Pick<Flow, 'category' | 'actorId' | 'heldId'>) =>
  category === 'acquire' ? { sourceId: actorId, targetId: heldId } : { sourceId: heldId, targetId: actorId }

/** Joins flows that are drawn as one line; `nodeOf` tells to which cards their ends belong. */
export function edgesOfFlows(flows: Iterable<Flow>, nodeOf: (id: string) => string = (id) => id): readonly FlowEdge[] {
  const edges = new Map<string, FlowEdge & { readonly flows: Flow[] }>()
  for (const flow of flows) {
    const ends = endsOfFlow(flow)
    const [sourceId, targetId] = [nodeOf(ends.sourceId), nodeOf(ends.targetId)]
    const id = JSON.stringify([flow.kind, sourceId, targetId])
    const edge = edges.get(id)
    if (edge === undefined) edges.set(id, { id, kind: flow.kind, sourceId, targetId, flows: [flow] })
    else edge.flows.push(flow)
  }
  return [...edges.values()]
}
