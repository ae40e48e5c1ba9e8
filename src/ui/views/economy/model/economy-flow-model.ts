import type { Catalog } from '#core/catalog/catalog.ts'
import type { Project } from '#core/model/project/project.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { projectGraphToClusters } from './cluster-projection.ts'
import { drawFlowRows } from './draw-rows.ts'
import { type ClusterKind, edgesOfFlows, type FlowGraph } from './flow-graph.ts'
import { collectProjectFlowRows } from './flow-rows.ts'

/** How closely the picture looks at the project, from its rows to whole packages. */
export type EconomyLevel = 'instance' | ClusterKind

export const ECONOMY_LEVELS = [
  'instance',
  'masterDataResource',
  'packageService',
  'package',
] as const satisfies readonly EconomyLevel[]

/** What gives and takes what players hold, in all that a project deploys. */
export class EconomyFlowModel {
  readonly baseGraph: FlowGraph
  readonly #levels = new Map<ClusterKind, FlowGraph>()

  private constructor(baseGraph: FlowGraph) {
    this.baseGraph = baseGraph
  }

  /** Yields wherever the work may pause. */
  static *fromProject(project: Project, catalog: Catalog): Generator<unknown, EconomyFlowModel> {
    const collected = yield* collectProjectFlowRows(project, catalog)
    const { nodes, flows, problems } = yield* drawFlowRows(collected, catalog)
    return new EconomyFlowModel({ nodes, edges: edgesOfFlows(flows), problems })
  }

  project = (level: EconomyLevel): FlowGraph =>
    level === 'instance'
      ? this.baseGraph
      : cachedCompute(this.#levels, level, () => projectGraphToClusters(this.baseGraph, level))
}
