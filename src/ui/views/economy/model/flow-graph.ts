import type { UnplacedReason } from '#core/deploy/expansion/unplaced-rows/unplaced-rows.ts'
import type { MasterDataBuildWarning } from '#core/deploy/master-data/build-warnings.ts'
import type { CapturedResourceScope } from '#core/deploy/reads/source-reads/root-scope.ts'
import { MountedRow, type MountedRowIdentity } from '#core/model/instances/mounted-row.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { RowWithOrigin } from '#core/rows/composition/row-provenance.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import type { RowScopeIssue } from '#core/rows/row-scopes/row-scope-issue.ts'
import type { Amount } from '#core/validation/action-targets/amounts.ts'
import type { Fault } from '#core/validation/packages/findings.ts'
import type { KvxServiceName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'

export type StoredRowPlace = {
  readonly authorPackageId: PackageId
  readonly instanceId: MountedRowId
  readonly identity: MountedRowIdentity
}

export const StoredRowPlace = {
  /** Nothing for a row that nobody has written. */
  of(sourceRow: RowWithOrigin | undefined): StoredRowPlace | undefined {
    if (sourceRow?.origin === undefined) return undefined
    const { instance, originalInstance = instance, origin } = sourceRow
    return {
      authorPackageId: origin.authorPackageId,
      instanceId: originalInstance.id,
      identity: MountedRow.identityOf(originalInstance),
    }
  },
}

export const storedRowOf = ({ origin }: CapturedResourceScope): StoredRowPlace | undefined =>
  origin.kind === 'mounted' ? StoredRowPlace.of(origin.sourceRow) : undefined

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
  /** It is not deployed as it is, but something gives or takes it. */
  readonly isLeftOut?: true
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
  | {
      readonly kind: 'placeholder'
      readonly id: string
      readonly location: KvxResourceLocation
      /** The project has several of what is named. */
      readonly isAmbiguous: boolean
    }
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

export type ConcernedRow = Pick<RowNode, 'name' | 'row'>

/** What cannot be drawn, once for all rows of a resource that have it. */
export type FlowProblem = {
  readonly packageId: PackageId
  readonly resourceId: MasterDataResourceId
  /** The rows that have it; empty when it is about the resource as a whole. */
  readonly rows: readonly ConcernedRow[]
} & ProblemCause

export type ProblemCause =
  /** The namespace is not deployed as it is, so that none of its rows are known. */
  | { readonly kind: 'notDeployed' }
  | { readonly kind: 'rowsLeftOut'; readonly reason: UnplacedReason<unknown>['kind'] }
  /** Nobody can tell to which row of the parent a row belongs. */
  | { readonly kind: 'parentUnresolved'; readonly issue: RowScopeIssue }
  /** Several references lead to the parent, so that each row stands below each of its rows. */
  | { readonly kind: 'parentAmbiguous'; readonly report: MasterDataBuildWarning }
  /** An action refers to a row that does not exist or is not sent, or has a value that does not fit. */
  | { readonly kind: 'actionFaulty'; readonly report: MasterDataBuildWarning }
  /** A field has actions of another kind than it takes, or two that exclude each other. */
  | { readonly kind: 'actionField'; readonly fault: Fault<'masterData'> }
  /** What an action names is not deployed; the same as its resource is told. */
  | { readonly kind: 'targetMissing'; readonly fault: Fault<'masterData'> }
  /** Some of the keys are known to the game alone. */
  | { readonly kind: 'targetUndecided'; readonly location: KvxResourceLocation }
  | {
      readonly kind: 'targetAmbiguous'
      readonly location: KvxResourceLocation
      /** The first of them. */
      readonly candidates: readonly Pick<RowNode, 'packageId' | 'resourceId' | 'name' | 'row'>[]
      readonly candidateCount: number
    }
  /** `actionIncomplete`: the row has no value for something that its action needs. */
  | { readonly kind: 'actionUnknown' | 'actionIncomplete' | 'requestInvalid' | 'itemsMissing' }

export type FlowGraph = {
  readonly nodes: ReadonlyMap<string, FlowNode>
  readonly edges: readonly FlowEdge[]
  readonly problems: readonly FlowProblem[]
}

/** What is acquired goes to what players hold, all else comes from there. */
const endsOfFlow = ({ category, actorId, heldId }: Pick<Flow, 'category' | 'actorId' | 'heldId'>) =>
  category === 'acquire' ? { sourceId: actorId, targetId: heldId } : { sourceId: heldId, targetId: actorId }

/** Joins flows that are drawn as one line; `nodeOf` tells to which cards their ends belong. */
export function edgesOfFlows(flows: Iterable<Flow>, nodeOf: (id: string) => string = (id) => id): readonly FlowEdge[] {
  const edges = new Map<string, FlowEdge & { readonly flows: Flow[] }>()
  for (const flow of flows) {
    const ends = endsOfFlow(flow)
    const [sourceId, targetId] = [nodeOf(ends.sourceId), nodeOf(ends.targetId)]
    // No id of a card has such breaks.
    const id = `${flow.kind}\n${sourceId}\n${targetId}`
    const edge = edges.get(id)
    if (edge === undefined) edges.set(id, { id, kind: flow.kind, sourceId, targetId, flows: [flow] })
    else edge.flows.push(flow)
  }
  return [...edges.values()]
}
