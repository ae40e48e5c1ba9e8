import type { MasterDataElement } from '#core/catalog/models/master-data-format.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { BuildWarningLog } from '#core/deploy/expansion/row-json/build-warning-log.ts'
import type { DeclaredAction } from '#core/deploy/expansion/row-json/declared-action-values.ts'
import type { AssemblyInput } from '#core/deploy/master-data/assembly-input.ts'
import type { MasterDataBuildWarning } from '#core/deploy/master-data/build-warnings.ts'
import type { RowTraceLog } from '#core/deploy/master-data/row-trace.ts'
import type { ExpandedBinding, ExpandedFields } from '#core/deploy/reads/expanded-entry.ts'
import { type FilterChainLink, RowScopeFilterState } from '#core/deploy/reads/row-filter/row-scope-filter.ts'
import type { CapturedResourceScope, ResourceScopeOrigin } from '#core/deploy/reads/source-reads/root-scope.ts'
import type { CompositeMetadataTarget } from '#core/deploy/rows/composite-metadata.ts'
import { RowScopeAncestry } from '#core/model/bound-resources/bound-resources.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { StaticObject } from '#core/values/json/static-value.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { ROWS_A_STEP } from '#core/values/steps.ts'
import type { ElementResources } from './element-resources.ts'

export type RowMetadata = Exclude<ResourceScopeOrigin, { readonly kind: 'rootUntraversed' }>

/** A row before its child elements are built into it. */
export type ElementRow = {
  readonly json: StaticObject
  readonly metadata: RowMetadata
  readonly invocations: readonly DeclaredAction[]
}

export type ResourceRows = { readonly resource: MasterDataResource; readonly rows: readonly ElementRow[] }

/** What one entry gives to an element; the same under every parent row. */
export type PreparedRows = readonly ElementRow[]

/** What all elements of one build share. */
class ElementBuildState {
  readonly rowScopeFilter = new RowScopeFilterState()
  readonly prepared = new Map<MasterDataElement, Map<ExpandedFields, PreparedRows>>()
  readonly elementResources = new Map<MasterDataElement, Map<MasterDataResourceId | undefined, ElementResources>>()
  /** Those that no resource fills, once this is told. */
  readonly emptyElements = new Set<ElementResources>()
  /** Names of elements that must have items and that no resource fills. */
  readonly unfilledElements = new Set<string>()
  /** What the last row of each resource sent. */
  readonly lastSent = new Map<MasterDataResource, readonly ExpandedBinding[]>()
  readonly resourceRefs = new Map<MasterDataResource, string>()
  readonly metadataTargets = new Map<MasterDataResource, CompositeMetadataTarget | null>()
  readonly #log: BuildWarningLog<MasterDataBuildWarning>
  readonly #met = new Set<string>()
  #rows = 0

  constructor(log: BuildWarningLog<MasterDataBuildWarning>) {
    this.#log = log
  }

  /** Asked for each row, wherever it stands. */
  isTimeToPause(): boolean {
    this.#rows += 1
    return this.#rows % ROWS_A_STEP === 0
  }

  /** For what need be looked at only once. */
  isFirst(key: string): boolean {
    const known = this.#met.size
    return this.#met.add(key).size > known
  }

  /** A row can stand below several parent rows, and says the same there. */
  report(warning: MasterDataBuildWarning): void {
    if (this.isFirst(DomainFingerprint.canonicalize(warning))) this.#log.record(warning)
  }
}

/** The place in the master data where elements are built. */
export type ElementBuild = {
  readonly input: AssemblyInput
  readonly warningLog: BuildWarningLog<MasterDataBuildWarning>
  readonly trace: RowTraceLog
  readonly state: ElementBuildState
  /** The rows above, outermost first. */
  readonly ancestors: readonly CapturedResourceScope[]
  /** Those of them that decide which rows stand below. */
  readonly filterChain: readonly FilterChainLink[]
}

export const ElementBuild = {
  /** The root is that of a namespace; without one the resource of the root gives the top elements itself. */
  start(
    input: AssemblyInput,
    { warningLog, trace, root }: Pick<ElementBuild, 'warningLog' | 'trace'> & { readonly root?: CapturedResourceScope },
  ): ElementBuild {
    const state = new ElementBuildState(warningLog)
    const top: ElementBuild = { input, warningLog, trace, state, ancestors: [], filterChain: [] }
    return root === undefined ? top : ElementBuild.below(top, root)
  },

  /** The place inside a row. */
  below(build: ElementBuild, scope: CapturedResourceScope): ElementBuild {
    const { resourceId, origin } = scope
    const resource = build.input.resources.get(resourceId)
    const mount = resource && RowScopeAncestry.axisOf(resource)
    const ancestors = [...build.ancestors, scope]
    if (mount === undefined || origin.kind !== 'mounted') return { ...build, ancestors }
    const { instanceId, sourceRow } = origin
    const link = { resourceId, mount, instanceId, ...(sourceRow === undefined ? {} : { sourceRow }) }
    return { ...build, ancestors, filterChain: [...build.filterChain, link] }
  },
}

/** A built row with what its child elements need to know of it. */
export type ParentRow = {
  readonly json: StaticObject
  readonly model: ModelCatalog
  readonly resource: MasterDataResource
  readonly metadata: RowMetadata
}

/** Only rows of a mount have an id. */
export const instanceOf = (metadata: RowMetadata) =>
  metadata.kind === 'mounted' ? { instanceId: metadata.instanceId } : {}
