/*
 * Turns the compiled types of one package into enriched ones, with resolved delegated actions and
 * the diagnostics that follow from them. Each snapshot is first linked to the enriched form of its
 * overlay source, then has its actions resolved, and last gets its diagnostics, merged with those
 * that the source already reports. The merge reads the source's own enrichment, so the packages
 * below have to be enriched before the one that builds on them.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { ProjectTypeIndex } from '#core/model/project/types/type-index.ts'
import type { TypeResolution } from '#core/model/project/types/type-resolutions.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { CompiledSnapshot, type CompiledSnapshotDiagnostic, type CompiledSnapshots } from './compiled-snapshot.ts'
import {
  diagnosticsOfDelegatedAction,
  flattenDelegatedActionDiagnostics,
  isBlockingDelegatedActionDiagnostic,
  isSameInheritedDelegatedActionDiagnostic,
} from './delegated-actions/delegated-action-diagnostics.ts'
import {
  buildResolvedDelegatedActions,
  type DelegatedActionCatalogContext,
  delegatedActionCatalogContextOf,
  type ResolvedDelegatedAction,
} from './delegated-actions/delegated-actions.ts'
import { createPerResolutionTargetLookupsResolver, type TargetLookups } from './target-lookups.ts'

/** The compiled types of one package with all that their delegated actions read. */
export type Compilation = {
  readonly pkg: PackageStructure
  readonly compiled: CompiledSnapshots
  /** The enriched types of the packages below it. Those that also depend on it are left out. */
  readonly dependencies: ReadonlyMap<PackageId, CompiledSnapshots>
  /**
   * Has to hold a resolution for each type in `compiled`; a snapshot without one is an invariant
   * violation.
   */
  readonly typeIndex: ProjectTypeIndex<PackageStructure>
}

/** Always a new map, so that packages further up notice a change below by it. */
export function enrichCompilation(
  { pkg, compiled, dependencies, typeIndex }: Compilation,
  catalog: Catalog | undefined,
): CompiledSnapshots {
  const catalogContext = delegatedActionCatalogContextOf(catalog)
  const resolutions = typeIndex.resolvedTypesInPackage(pkg)
  const dependencyPackages = new Map(typeIndex.dependencyGraph.getTransitiveDependencyMap(pkg))
  // The package is handed over separately as `pkg`, so it must not count among its own
  // dependencies. Deleting from a copy leaves the graph's own map as it was, and does nothing if
  // the id is absent.
  dependencyPackages.delete(pkg.id)
  const lookupsOf = createPerResolutionTargetLookupsResolver({ pkg, dependencyPackages, catalog, typeIndex })
  return new Map(
    Array.from(compiled, ([typeId, snapshot]) => {
      const resolution =
        resolutions.get(typeId) ??
        invariantViolation(`compiled snapshot '${pkg.id}/${typeId}' has no project type resolution`)
      // Has to come before the enrichment, which reads the source's diagnostics and resolved
      // actions through this link.
      const linked = relinkSourceToEnrichedDependency(snapshot, dependencies)
      return [typeId, enrichSnapshot(linked, resolution, lookupsOf, catalogContext)]
    }),
  )
}

/** An overlay whose source is the same enriched as compiled stays the same object. */
function relinkSourceToEnrichedDependency(
  snapshot: CompiledSnapshot,
  dependencies: ReadonlyMap<PackageId, CompiledSnapshots>,
): CompiledSnapshot {
  const { overlay } = snapshot
  const source = overlay?.sourceLink
  // Undefined for a type that is no overlay and for a source whose package is not among the
  // enriched dependencies; such a link stays on the snapshot it had.
  const sourceLink = source && dependencies.get(source.packageId)?.get(source.id)
  if (overlay === undefined || sourceLink === undefined || sourceLink === source) return snapshot
  return { ...snapshot, overlay: { ...overlay, sourceLink } }
}

/** A type without delegated actions keeps its compiled snapshot. */
function enrichSnapshot(
  snapshot: CompiledSnapshot,
  resolution: TypeResolution,
  lookupsOf: (resolution: TypeResolution) => TargetLookups,
  catalogContext: DelegatedActionCatalogContext,
): CompiledSnapshot {
  const { delegatedActions, effectiveProperties: hostProperties } = snapshot.resolved
  if (delegatedActions.length === 0) return snapshot
  const targetLookups = lookupsOf(resolution)
  const actions = buildResolvedDelegatedActions({ delegatedActions, hostProperties, targetLookups, catalogContext })
  const source = snapshot.overlay?.sourceLink
  // A source without diagnostics has told no problem yet, so all those of the actions are simply
  // added to the snapshot's own.
  if (source !== undefined && source.diagnostics.length > 0) {
    return enrichWithSourceDiagnostics(snapshot, actions, source)
  }
  const diagnostics = [...snapshot.diagnostics, ...flattenDelegatedActionDiagnostics(actions)]
  return CompiledSnapshot.withEnrichment(snapshot, diagnostics, actions)
}

/** A problem that an action has in the source already is told by the source's own diagnostic, and so counts once. */
function enrichWithSourceDiagnostics(
  snapshot: CompiledSnapshot,
  actions: readonly ResolvedDelegatedAction[],
  source: CompiledSnapshot,
): CompiledSnapshot {
  // Compared by object identity: an inherited action counts as the source's only if both hold the
  // very same `authored` object.
  const sourceActions = new Set(source.resolvedDelegatedActions.map(({ authored }) => authored))
  const blocking = source.diagnostics.filter(isBlockingDelegatedActionDiagnostic)
  const blockingByKey = Map.groupBy(blocking, ({ stableKey }) => stableKey)
  const diagnostics: CompiledSnapshotDiagnostic[] = [...snapshot.diagnostics]
  const resolvedDelegatedActions = actions.map((action) => {
    const { authored, origin } = action
    const isInherited = origin === 'inheritedFromSource' && sourceActions.has(authored)
    // Empty for an action of the type's own and for one whose key has no blocking diagnostic in
    // the source, so that its fresh diagnostics are all kept.
    const inherited = (isInherited && blockingByKey.get(authored.stableKey)) || []
    let told = action
    for (const fresh of diagnosticsOfDelegatedAction(action)) {
      // Each fresh diagnostic adds exactly one entry: the source's object if it tells the same
      // problem, else the fresh one. Reusing the object is what lets the problem count once across
      // both types.
      const known = inherited.find((diagnostic) => isSameInheritedDelegatedActionDiagnostic(diagnostic, fresh))
      diagnostics.push(known ?? fresh)
      // The action has to give the same reason as the diagnostic kept for it, so the source's
      // reason replaces the fresh one.
      if (known?.code === 'delegatedActionUnresolved' && told.kind === 'unresolved') {
        told = { ...told, unresolvedReason: known.reason }
      }
    }
    return told
  })
  return CompiledSnapshot.withEnrichment(snapshot, diagnostics, resolvedDelegatedActions)
}
