import type { Catalog } from '#core/catalog/catalog.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { MountedSite } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import { MasterDataRowSelection } from '#core/model/resources/master-data/row-selection.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { MountUsage } from '#core/rows/binding-access/property-touches.ts'
import {
  collectMountScopeRefs,
  type MountScopeAncestor,
  type MountScopeRef,
  type MountScopeRefs,
} from '#core/rows/row-scopes/mount-scope-references.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import type { PropertyBindingScan } from './binding-scan.ts'
import { mayMeanTarget } from './usage-targets.ts'

/** The references that decide which rows of a resource belong to which row of an ancestor. */
export function collectMountScopeUsages(
  scan: PropertyBindingScan,
  catalog: Catalog | undefined,
  resources: Iterable<MasterDataResource>,
  property: Pick<DomainTypeProperty, 'type'>,
): void {
  for (const resource of resources) {
    collectFanoutUsage(scan, resource)
    const isMatched = MasterDataRowSelection.scopeOf(resource.rowSelection)?.kind === 'matched'
    const scopeRefs = isMatched || property.type.kind === 'ref' ? scopeRefsOf(scan.bound, catalog, resource) : undefined
    if (scopeRefs === undefined) continue
    const use = judgeMountScopeTargetUse(scan, scopeRefs, resource.ownMountPath)
    if (use.kind === 'undetermined') scan.add(resource, { kind: 'mountScope', determination: 'undetermined' })
    if (use.kind === 'selects') for (const { ancestor } of use.refs) addScope(scan, resource, ancestor)
  }
}

/** A fan-out gives a resource one entry for each row whose reference names its own. */
function collectFanoutUsage(scan: PropertyBindingScan, resource: MasterDataResource): void {
  const fanout = MasterDataRowSelection.fanoutOf(resource.rowSelection)
  if (fanout?.fkPropertyId !== scan.target.propertyId) return
  const usage = scan.judgeMount(MountPath.local(fanout.childDomainTypeId))
  const mountPath = scan.bound.resolveEffectiveMountPath(resource)
  const site = mountPath && scan.bound.resolveMountPathToSite(mountPath)
  if (usage === 'matched' && site !== undefined) addScope(scan, resource, { resource, site })
  else if (usage !== 'unmatched') scan.add(resource, { kind: 'mountScope', determination: 'undetermined' })
}

function addScope(scan: PropertyBindingScan, resource: MasterDataResource, ancestor: MountScopeAncestor): void {
  const { id: resourceId, location } = ancestor.resource
  const typeName = typeNameOf(ancestor.site)
  scan.add(resource, {
    kind: 'mountScope',
    determination: 'determined',
    ancestor: { resourceId, location, typeName },
  })
}

const typeNameOf = (site: MountedSite) =>
  site.kind === 'inlineElement' ? site.schema.name : site.resolution.resolved.name

const knownScopeRefs = new WeakChainCache<MountScopeRefs | null>()

/** Asked again for each property. */
const scopeRefsOf = (
  bound: ProjectPackage,
  catalog: Catalog | undefined,
  resource: MasterDataResource,
): MountScopeRefs | undefined => {
  const inputs = catalog === undefined ? [bound, resource] : [bound, resource, catalog]
  const refs = cachedComputeWeakChain(
    knownScopeRefs,
    inputs,
    '',
    () => collectMountScopeRefs(bound, catalog, resource) ?? null,
  )
  return refs ?? undefined
}

type MountScopeTargetUse =
  | { readonly kind: 'none' | 'undetermined' }
  /** These references choose the rows. */
  | { readonly kind: 'selects'; readonly refs: readonly MountScopeRef[] }

function judgeMountScopeTargetUse(
  scan: PropertyBindingScan,
  { refs, ancestors, unresolvedAncestorMountPaths, childUnresolved, unresolvedExplicitScope }: MountScopeRefs,
  ownMount: MountPath | undefined,
): MountScopeTargetUse {
  const { bound, target } = scan
  const undeterminedWhen = (isOpen: boolean): MountScopeTargetUse => ({ kind: isOpen ? 'undetermined' : 'none' })
  if (unresolvedExplicitScope !== undefined) {
    const { propertyId, ownerMountPath } = unresolvedExplicitScope
    if (propertyId !== target.propertyId) return { kind: 'none' }
    if (ownerMountPath !== undefined) return undeterminedWhen(scan.judgeMount(ownerMountPath) !== 'unmatched')
    return undeterminedWhen(target.rowSource === undefined || reachesRows(bound, target.rowSource))
  }
  if (ownMount === undefined) return { kind: 'none' }
  let ownUsage: MountUsage | undefined
  const judgeOwnMount = (): MountUsage => {
    ownUsage ??= scan.judgeMount(ownMount)
    return ownUsage
  }
  const judgeAncestor = ({ resource }: MountScopeAncestor): MountUsage => {
    const mountPath = bound.resolveEffectiveMountPath(resource)
    return mountPath === undefined ? 'unmatched' : scan.judgeMount(mountPath)
  }
  const selecting = refs.filter(
    ({ property, direction, ancestor }) =>
      property.id === target.propertyId &&
      (direction === 'childRefToAncestor' ? judgeOwnMount() : judgeAncestor(ancestor)) === 'matched',
  )
  if (selecting.length > 0) return { kind: 'selects', refs: selecting }
  const mayBeUnresolvedAncestor = unresolvedAncestorMountPaths.some((mountPath) =>
    mayMeanTarget(target, mountPath, bound),
  )
  if (!childUnresolved) {
    const mayNameAncestor = unresolvedAncestorMountPaths.length > 0 && judgeOwnMount() === 'matched'
    return undeterminedWhen(mayBeUnresolvedAncestor || mayNameAncestor)
  }
  const hasAncestor = ancestors.length > 0 || unresolvedAncestorMountPaths.length > 0
  return undeterminedWhen(
    hasAncestor &&
      (mayBeUnresolvedAncestor ||
        judgeOwnMount() !== 'unmatched' ||
        ancestors.some((ancestor) => judgeAncestor(ancestor) !== 'unmatched')),
  )
}

export const reachesRows = ({ pkg, project }: ProjectPackage, rowSource: RowSourceCoordinate): boolean =>
  project.dependencyGraph.closureIncludes(pkg, RowSourceCoordinate.hostType(rowSource).packageId)
