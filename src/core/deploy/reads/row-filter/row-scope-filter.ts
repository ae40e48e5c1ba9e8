import type { ExpandedEntry } from '#core/deploy/reads/expanded-entry.ts'
import type { RowScopeWarning } from '#core/deploy/reads/read-warnings.ts'
import type { DeployInstanceResolver } from '#core/deploy/rows/deploy-row-types.ts'
import type { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import type { MountedSite } from '#core/model/project/mounted-site.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { RowWithOrigin } from '#core/rows/composition/row-provenance.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import type { AmbiguousReferences, RowScopeSelectorPlan } from '#core/rows/row-scopes/scope-selectors.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'

/** A row above the one that is written, on the mount of its resource. */
export type FilterChainLink = {
  readonly resourceId: MasterDataResourceId
  readonly mount: MountPath
  readonly instanceId: MountedRowId
  readonly sourceRow?: RowWithOrigin
}

/** What all filter calls of one build share. */
export class RowScopeFilterState {
  /** Entries that can stand below no row at all, once they are told. */
  readonly toldEntries = new Set<ExpandedEntry>()
  /** Ancestors are counted from the nearest. */
  readonly selectorPlans = new Map<string, RowScopeSelectorPlan<number>>()
  /** Contents of warnings that are told once. */
  readonly reported = new Set<string>()
}

/** The rows of one resource, to be written below one row of each ancestor. */
export type RowScopeFilterInput = {
  readonly entries: readonly ExpandedEntry[]
  readonly resource: MasterDataResource
  /** Outermost first; only ancestors with a mount of their own. */
  readonly filterChain: readonly FilterChainLink[]
  readonly effectiveMountPaths: ReadonlyMap<MasterDataResourceId, MountPath>
  readonly validationScope: PackageReadScope
  readonly instanceResolver: DeployInstanceResolver
  /** A list of warnings will do. */
  readonly warningLog: { readonly push: (warning: RowScopeWarning) => unknown }
  readonly elementName: string
  readonly rowScopeFilterState: RowScopeFilterState
}

/** Entries whose place follows from the ancestors alone. */
export type RowScopeSelectionContext = {
  readonly input: RowScopeFilterInput
  /** Those that the pins leave. */
  readonly filteredEntries: readonly ExpandedEntry[]
  readonly childMount: MountPath
  readonly childSite: MountedSite | undefined
  /** Nearest first. Selectors and ambiguous references count their ancestors in this order. */
  readonly links: readonly FilterChainLink[]
  /** Several references connect the rows, and nothing before them decides. */
  readonly ambiguousRefs: readonly AmbiguousReferences<number>[]
}
