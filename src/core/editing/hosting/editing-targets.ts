import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { hostingCycleDependency } from './hosting-dependencies.ts'
import { resolveHostingRoute, type SourceRoute } from './hosting-route.ts'

/** A package of the project that can change rows of one that cannot be edited. */
export type HostCandidate = {
  readonly hostPackageId: PackageId
  /** Its own declaration of the type, when it has exactly one. */
  readonly ownTypeId?: DomainTypeId
}

/** The host would have to depend on a package that depends on it. */
export type HostingCycleRefusal = { readonly host: PackageId; readonly dependency: PackageId }

export type EditingTargetResolution =
  | { readonly kind: 'unique'; readonly candidate: HostCandidate }
  | { readonly kind: 'multiple'; readonly candidates: readonly HostCandidate[] }
  /** No package changes such rows yet. */
  | { readonly kind: 'none'; readonly availableHosts: readonly HostCandidate[] }
  | { readonly kind: 'blocked'; readonly reason: 'ambiguous' }
  | { readonly kind: 'cycleRefused'; readonly refusals: readonly HostingCycleRefusal[] }

type EditedRows = {
  readonly project: Project
  readonly sourceRoute: SourceRoute
  /** Whose rows are to be changed. */
  readonly rowPackageId: PackageId
}

/** The packages that can keep changes of the rows; those that already write such rows come before all others. */
export function resolveEditingTargetCandidates({
  project,
  sourceRoute,
  rowPackageId,
}: EditedRows): EditingTargetResolution {
  const { canonical } = sourceRoute
  const route = resolveHostingRoute(project, sourceRoute)
  if (route.kind === 'refused') {
    const type = `${canonical.domainTypeId} of ${canonical.packageId}`
    return invariantViolation(`Invariant violation: no way leads to the rows of ${type} (${route.failure.kind})`)
  }
  const needed = [route.storedSourcePackage.id, rowPackageId]
  const hosts: HostCandidate[] = []
  const writers: HostCandidate[] = []
  const refusals: HostingCycleRefusal[] = []
  let isAmbiguous = false
  for (const pkg of project) {
    if (!pkg.isEditable || needed.includes(pkg.id)) continue
    const [own, ...others] = project.typeIndex.declarationsOfRoot(pkg, canonical)
    const dependency = hostingCycleDependency(project, pkg.id, needed)
    if (others.length > 0) isAmbiguous = true
    else if (dependency !== undefined) refusals.push({ host: pkg.id, dependency })
    else {
      const candidate = { hostPackageId: pkg.id, ...(own && { ownTypeId: own.id }) }
      hosts.push(candidate)
      if (own !== undefined || storesRowsOf(pkg, canonical)) writers.push(candidate)
    }
  }
  const [candidate, ...others] = writers
  if (candidate !== undefined) {
    return others.length === 0 ? { kind: 'unique', candidate } : { kind: 'multiple', candidates: writers }
  }
  if (hosts.length > 0) return { kind: 'none', availableHosts: hosts }
  if (isAmbiguous) return { kind: 'blocked', reason: 'ambiguous' }
  return refusals.length > 0 ? { kind: 'cycleRefused', refusals } : { kind: 'none', availableHosts: [] }
}

/** Rows of its own, or changes in those of others. */
export const storesRowsOf = (pkg: Package, type: SourceRoute['canonical']): boolean =>
  !pkg.authoredInstances.getByType(type).isEmpty || !pkg.overlayInstances.getByType(type).isEmpty
