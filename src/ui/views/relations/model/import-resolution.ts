import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { rowScopePropertyOwner } from '#core/rows/binding-access/mounted-row-source.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { type DependencyMountPath, MountPath } from '#core/values/paths/mount-path.ts'
import type { GraphBuilder } from './fact-graph.ts'

/** The node of a declaration as the package sees it; nothing when nobody declares it. */
export function addTypeNode(
  builder: GraphBuilder,
  { project, pkg }: ProjectPackage,
  { packageId, domainTypeId }: PackageTypeKey,
  via: PackageId = packageId,
): string | undefined {
  const declaring = project.getPackage(packageId)
  const resolution = declaring && project.typeIndex.resolvedTypeInPackage(declaring, domainTypeId)
  if (resolution === undefined) return undefined
  return builder.addNode({
    subject: { kind: 'domainType', packageId, domainTypeId },
    typeName: resolution.resolved.name,
    isExtension: resolution.kind === 'overlay',
    root: resolution.canonicalType,
    via: packageId === pkg.id ? undefined : via,
  })
}

/**
 * The node of the type to which a mount leads. A type of another package that cannot be found gets a node as well, so
 * that people see what is missing. Nothing for a mount inside the package that leads nowhere.
 */
export function addMountTarget(
  builder: GraphBuilder,
  bound: ProjectPackage,
  mountPath: MountPath,
  subject: ProblemSubject,
): string | undefined {
  const route = MountPath.typeRoute(mountPath)
  const via = route.kind === 'dependency' ? route.firstHopPackageId : undefined
  const site = bound.resolveMountPathToSite(mountPath)
  if (site !== undefined) return addTypeNode(builder, bound, rowScopePropertyOwner(site), via)
  // The type may be there while the list inside it is gone.
  if (route.kind === 'local' || bound.resolveMountPathToSite(route) !== undefined) return undefined
  reportMissingImport(builder, bound, route, subject)
  const { firstHopPackageId: packageId, typeId: domainTypeId } = route
  return builder.addNode({ subject: { kind: 'domainType', packageId, domainTypeId }, isExtension: false, via })
}

function reportMissingImport(
  builder: GraphBuilder,
  bound: ProjectPackage,
  mount: DependencyMountPath,
  subject: ProblemSubject,
): void {
  const type = { packageId: mount.firstHopPackageId, domainTypeId: mount.typeId }
  const isReached = bound.project.dependencyGraph.getDependencyPackages(bound.pkg).has(mount.firstHopPackageId)
  if (!isReached) {
    builder.addDiagnostic({ kind: 'importSourceUnreachable', subject, type })
    return
  }
  const found = bound.resolveDependencyMount(mount)
  builder.addDiagnostic(
    found.kind === 'ambiguous'
      ? { kind: 'importAmbiguous', subject, type, candidates: found.declarations.map(({ pkg }) => pkg.id) }
      : { kind: found.kind === 'notFound' ? 'importNotFound' : 'importBroken', subject, type },
  )
}
