import type { Catalog } from '#core/catalog/catalog.ts'
import { cellKeys, type KnownReferenceCell } from '#core/deploy/expansion/warnings/warning-keys.ts'
import type { BoundMasterDataResource } from '#core/model/bound-resources/bound-resources.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { ReferenceReadCell } from '#core/rows/composition/row-provenance.ts'
import { enumeratePropertyUsages } from '#core/transforms/resource-facts/property-usages.ts'
import { rowSourceUsageTarget } from '#core/transforms/resource-facts/usage-targets.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import type { RootBuildReach } from './root-build-reach.ts'

/** What the build did with a reference whose row is not sent: it looked for the row, or sent the id as it is. */
export type ReferenceObservation = 'hop' | 'value'

export type UnsentReferenceRead = { readonly cell: ReferenceReadCell; readonly observation: ReferenceObservation }

/** The references of one root that lead to rows which are not sent. */
export type ReferenceReadReport = {
  readonly root: BoundMasterDataResource
  readonly reads: 'unchecked' | readonly UnsentReferenceRead[]
}

/** Fields that are never sent don't count. */
export function unsentReferenceReadsOf(reach: RootBuildReach): ReferenceReadReport['reads'] {
  if (reach.kind === 'unchecked') return 'unchecked'
  if (reach.kind === 'noMasterData') return []
  return reach.trace.result.warnings.flatMap((warning): readonly UnsentReferenceRead[] => {
    if (warning.kind !== 'refTargetNotFound' && warning.kind !== 'refValueTargetNotSent') return []
    if (warning.unsentField === true) return []
    return [{ cell: warning.referenceRead, observation: warning.kind === 'refTargetNotFound' ? 'hop' : 'value' }]
  })
}

export type DeployReferenceReads = {
  /** What deployments do with references of a property. `cells` are those in question. */
  readonly classify: (
    source: RowSourceCoordinate,
    property: Pick<DomainTypeProperty, 'id' | 'type'>,
    cells: readonly KnownReferenceCell[],
  ) => ReferenceObservation | 'unchecked' | 'none'
}

export function createDeployReferenceReads(
  { project, catalog }: { readonly project: Project; readonly catalog: Catalog },
  reports: readonly ReferenceReadReport[],
): DeployReferenceReads {
  const uncheckedRoots: BoundMasterDataResource[] = []
  const observations = new Map<string, Set<ReferenceObservation>>()
  for (const { root, reads } of reports) {
    // Nobody knows which cell such a read means.
    if (reads === 'unchecked' || reads.some(({ cell }) => cell.kind !== 'known')) uncheckedRoots.push(root)
    if (reads === 'unchecked') continue
    for (const { cell, observation } of reads) {
      if (cell.kind === 'known') entryOf(observations, cellKey(cell), () => new Set()).add(observation)
    }
  }
  const unchecked = new Map<string, { readonly isUnchecked: boolean }>()
  const isUnchecked = (source: RowSourceCoordinate, property: Pick<DomainTypeProperty, 'id' | 'type'>): boolean =>
    entryOf(unchecked, JSON.stringify([RowSourceCoordinate.key(source), property.id]), () => ({
      isUnchecked: uncheckedRoots.some((root) =>
        masterDataRootReadsProperty({ project, catalog }, root, source, property),
      ),
    })).isUnchecked
  return {
    classify(source, property, cells) {
      if (isUnchecked(source, property)) return 'unchecked'
      const found = new Set(cells.flatMap((cell) => [...(observations.get(cellKey(cell)) ?? [])]))
      if (found.has('hop')) return 'hop'
      return found.has('value') ? 'value' : 'none'
    },
  }
}

const cellKey = (cell: KnownReferenceCell): string => JSON.stringify(cellKeys(cell))

/** Whether the root or a resource below it uses the property, certainly or maybe. */
function masterDataRootReadsProperty(
  { project, catalog }: { readonly project: Project; readonly catalog: Catalog },
  root: BoundMasterDataResource,
  source: RowSourceCoordinate,
  property: Pick<DomainTypeProperty, 'id' | 'type'>,
): boolean {
  const bound = requirePackage(project, root.packageId)
  const masterData = root.subtree.map(({ resource }) => resource)
  const target = rowSourceUsageTarget(bound, source, property.id)
  return enumeratePropertyUsages(bound, catalog, target, property, { masterData, userData: [] }).length > 0
}
