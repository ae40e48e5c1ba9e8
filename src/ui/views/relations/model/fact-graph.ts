import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import type { RelationsDiagnostic } from './diagnostic-lines.ts'

type SubjectOf<Kind extends ProblemSubject['kind']> = Extract<ProblemSubject, { readonly kind: Kind }>

/** A type as one package sees it. */
export type DomainTypeFact = {
  readonly subject: SubjectOf<'domainType'>
  /** Absent for a type of another package that cannot be found. */
  readonly typeName?: string | undefined
  readonly isExtension: boolean
  /** The type on which it rests in the end; absent behind a broken source. */
  readonly root?: PackageTypeKey | undefined
  /** The dependency through which a type of another package is reached. */
  readonly via?: PackageId | undefined
}

type MasterDataFact = {
  readonly subject: SubjectOf<'masterDataResource'>
  readonly parentId?: MasterDataResourceId | undefined
  readonly arrayProperty?: KvxPropertyName | undefined
  /** The one namespace of a service. */
  readonly isServiceRoot: boolean
}

export type FactNode =
  | { readonly subject: SubjectOf<'package'> }
  | DomainTypeFact
  | { readonly subject: SubjectOf<'actionTransform'>; readonly category: ActionCategory }
  | MasterDataFact
  | {
      readonly subject: SubjectOf<'userDataResource'>
      /** The root of the tree of master data to which it belongs. */
      readonly rootMasterId?: MasterDataResourceId | undefined
    }

type FactEdgeKind =
  /** Between packages. */
  | 'dependency'
  | 'extension'
  /** From a resource to the type of its rows. */
  | 'mount'
  /** From player data to the master data that it belongs to. */
  | 'masterLink'
  /** From a resource to a type whose property it reads or finds rows by. */
  | 'binding'
  | 'transform'

export type FactEdge = {
  readonly kind: FactEdgeKind
  /** Ids of nodes; an edge whose target is no node is left out of the graph. */
  readonly source: string
  readonly target: string
  /** The field that is filled or read, behind the action property whose request it belongs to. */
  readonly field?: { readonly actionProperty?: KvxPropertyName | undefined; readonly path: string } | undefined
  readonly propertyName?: string | undefined
}

export type FactGraph = {
  /** By their ids, in the order in which they were added. */
  readonly nodes: ReadonlyMap<string, FactNode>
  readonly edges: readonly FactEdge[]
  readonly diagnostics: readonly RelationsDiagnostic[]
}

export const nodeId = (subject: ProblemSubject): string => ProblemSubject.toKeyString(subject)

export const masterDataNodeId = (packageId: PackageId, resourceId: MasterDataResourceId): string =>
  nodeId({ kind: 'masterDataResource', packageId, resourceId })

/** Each thing and each finding once; of things with one id the first stays. */
export class GraphBuilder {
  readonly #nodes = new Map<string, FactNode>()
  readonly #edges: FactEdge[] = []
  readonly #diagnostics = new Map<string, RelationsDiagnostic>()

  addNode(node: FactNode): string {
    const id = nodeId(node.subject)
    const known = entryOf(this.#nodes, id, () => node)
    if (known.subject.kind !== node.subject.kind) {
      invariantViolation(`Invariant violation: the graph has two kinds of nodes with the id ${id}`)
    }
    return id
  }

  addEdge(edge: FactEdge): void {
    this.#edges.push(edge)
  }

  addDiagnostic(diagnostic: RelationsDiagnostic): void {
    entryOf(this.#diagnostics, JSON.stringify(diagnostic), () => diagnostic)
  }

  build(): FactGraph {
    return {
      nodes: new Map(this.#nodes),
      edges: this.#edges.filter(({ source, target }) => this.#nodes.has(source) && this.#nodes.has(target)),
      diagnostics: [...this.#diagnostics.values()],
    }
  }
}
