/*
 * Finds the packages that a host must depend on to keep changes of rows, and returns a host that
 * has them. The route is resolved first, then the package of the rows is looked up, and both are
 * tested for cycles before any dependency is added. Only the host comes back, so the caller has to
 * put it into the project.
 */
import { declaredSourceOf } from '#core/editing/packages/dependency-declaration.ts'
import { PackageDependency } from '#core/model/package-sources/package-dependency.ts'
import { EditablePackage } from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type HostingRouteFailure, resolveHostingRoute, type SourceRoute } from './hosting-route.ts'

export type HostingFailure =
  | { readonly kind: 'routeRefused'; readonly failure: HostingRouteFailure }
  | { readonly kind: 'rowPackageMissing'; readonly rowPackageId: PackageId }
  | { readonly kind: 'dependencyDependsOnHost'; readonly dependencyPackageId: PackageId }

type HostedRows = {
  readonly project: Project
  readonly host: EditablePackage
  readonly route: SourceRoute
  /** Whose rows are changed. */
  readonly rowPackageId?: PackageId | undefined
}

/** The first of the packages that already depends on the host, which then cannot depend on it. */
export const hostingCycleDependency = (
  { dependencyGraph: { facts } }: Project,
  hostId: PackageId,
  needed: readonly PackageId[],
): PackageId | undefined => needed.find((id) => facts.dependencyConnection(hostId, id) === 'closesCycle')

/**
 * The host with the dependencies that it needs to change the rows; the same one when it has them. Either all of them
 * can be added or none is.
 */
export function ensureHostingDependencies({
  project: before,
  host,
  route,
  rowPackageId,
}: HostedRows): Result<EditablePackage, HostingFailure> {
  const { project } = requirePackageRevision(before, host)
  const resolved = resolveHostingRoute(project, route)
  if (resolved.kind === 'refused') return Result.failure({ kind: 'routeRefused', failure: resolved.failure })
  const rowPackage = rowPackageId && project.getPackage(rowPackageId)
  // An id that was not given adds nothing; one that was given has to be found.
  if (rowPackageId !== undefined && rowPackage === undefined) {
    return Result.failure({ kind: 'rowPackageMissing', rowPackageId })
  }
  // If the rows stand in the package of the route, it is here twice, and the second turn leaves
  // the host alone.
  const needed = [resolved.storedSourcePackage, ...(rowPackage ? [rowPackage] : [])]
  const dependencyPackageId = hostingCycleDependency(
    project,
    host.id,
    needed.map(({ id }) => id),
  )
  if (dependencyPackageId !== undefined) return Result.failure({ kind: 'dependencyDependsOnHost', dependencyPackageId })
  return Result.success(
    needed.reduce<EditablePackage>((connected, target) => connectHostingDependency(project, connected, target), host),
  )
}

/**
 * The graph is asked for anew on each turn, so that it covers what the turn before added. A target
 * that is reached already gives back the same host object.
 */
function connectHostingDependency(project: Project, host: EditablePackage, target: Package): EditablePackage {
  const { dependencyGraph } = requirePackageRevision(project, host).project
  if (dependencyGraph.closureIncludes(host, target.id)) return host
  // Cycles were ruled out before, so a failure here breaks an invariant and is no answer for the
  // caller.
  const added = EditablePackage.addDependency(host, dependencyOn(target))
  return added.kind === 'success'
    ? added.value
    : invariantViolation(`Invariant violation: ${host.id} cannot depend on ${target.id} (${added.error.kind})`)
}

/** What was fetched is declared with the version that was edited. */
function dependencyOn({ id: packageId, source: from, version }: Package): PackageDependency {
  // `lib` from npm at 1.2.0 gets the range 1.2.0; what is not remote stays without one.
  const dependency = PackageDependency.unranged(packageId, declaredSourceOf(from))
  return PackageDependency.isRemote(dependency) ? { ...dependency, versionRange: version } : dependency
}
