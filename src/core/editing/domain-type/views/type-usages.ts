import { effectiveResourceMounts } from '#core/model/bound-resources/effective-mounts.ts'
import { type DomainTypeProperty, elementSchemaOf } from '#core/model/domain-types/properties/property-tree.ts'
import type { Package } from '#core/model/packages/package.ts'
import { mountedSiteRowSourceCoordinate } from '#core/model/project/mounted-site.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackage, requirePackageRevision } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { FindingPlace, PropertyPlace } from '#core/rows/checks/finding-place.ts'
import { keyTargetsOf } from '#core/rows/identity/references/key-targets.ts'
import { componentsWithType } from '#core/validation/deletion/component-uses.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { PropertyType } from '#core/values/types/property-type.ts'

/** Where a type is used: in the package that introduces it, then in those that build on that one. */
export type TypeUsages = {
  /** Resources that read its rows, or elements of the lists in them. */
  readonly resources: readonly ProblemSubject[]
  /** They may: what they read leads nowhere. */
  readonly undetermined: readonly ProblemSubject[]
  /** Properties that refer to its rows or hold records of it. */
  readonly references: readonly FindingPlace[]
  /** UI components that show its rows or read one of them. */
  readonly uiComponents: readonly ProblemSubject[]
}

export function findTypeUsages({
  project,
  pkg,
  typeId,
}: {
  readonly project: Project
  readonly pkg: Package
  readonly typeId: DomainTypeId
}): TypeUsages {
  const bound = requirePackageRevision(project, pkg)
  const type = bound.project.typeIndex.rowTypeOf({ packageId: pkg.id, domainTypeId: typeId })
  // The rows of an extension are those of the type that it extends, whose package can use them too.
  const userIds = new Set([...bound.project.dependencyGraph.facts.readersOf(type.packageId), pkg.id])
  const users = [...userIds].map((id) => requirePackage(bound.project, id))
  const mounted = users.flatMap((user) => mountedResources(user, type, { packageId: pkg.id, domainTypeId: typeId }))
  const subjectsThat = (use: 'reads' | 'mayRead') => mounted.flatMap((each) => (each.use === use ? [each.subject] : []))
  return {
    resources: subjectsThat('reads'),
    undetermined: subjectsThat('mayRead'),
    references: users.flatMap((user) => referencesTo(user, type)),
    uiComponents: users.flatMap((user) => componentsWithType(user, type)),
  }
}

/** Other packages whose master data has rows of this one. */
export function sendersOfRows(project: Project, pkg: Package): ReadonlySet<PackageId> {
  if (pkg.authoredInstances.isEmpty && pkg.overlayInstances.isEmpty) return new Set()
  const subjects = pkg.domainTypes
    .toArray()
    .flatMap(({ id: typeId }) => findTypeUsages({ project, pkg, typeId }).resources)
  const senders = subjects.flatMap(({ kind, packageId }) => (kind === 'masterDataResource' ? packageId : []))
  return new Set(senders.filter((packageId) => packageId !== pkg.id))
}

type MountedResource = { readonly subject: ProblemSubject; readonly use: 'reads' | 'mayRead' }

/** An extension whose type is gone has no rows, but resources still name the extension itself. */
function mountedResources(
  user: ProjectPackage,
  type: PackageTypeKey,
  declaration: PackageTypeKey,
): readonly MountedResource[] {
  const packageId = user.pkg.id
  return effectiveResourceMounts(user.pkg.structure).flatMap(
    ({ kind, resource, effectiveMountPath: mount }): readonly MountedResource[] => {
      if (mount === undefined) return []
      const site = user.resolveMountPathToSite(mount)
      const rows = site && mountedSiteRowSourceCoordinate(site)
      const isRead =
        rows === undefined
          ? PackageTypeKey.equals({ packageId, domainTypeId: MountPath.typeId(mount) }, declaration)
          : PackageTypeKey.equals(RowSourceCoordinate.hostType(rows), type)
      if (!isRead && !(rows === undefined && MountPath.typeId(mount) === type.domainTypeId)) return []
      const subject: ProblemSubject =
        kind === 'masterData'
          ? { kind: 'masterDataResource', packageId, resourceId: resource.id }
          : { kind: 'userDataResource', packageId, resourceId: resource.id }
      return [{ subject, use: isRead ? 'reads' : 'mayRead' }]
    },
  )
}

/** Those that a package declares itself, also in the elements of its lists. */
function referencesTo({ pkg, project }: ProjectPackage, type: PackageTypeKey): readonly FindingPlace[] {
  const targets = keyTargetsOf(project.structure, pkg.id, 'package')
  const isTarget = (targetTypeId: DomainTypeId | undefined) => {
    const target = targetTypeId && targets.targetOf({ declaringPackageId: pkg.id, targetTypeId })
    return target !== undefined && target.kind === 'resolved' && PackageTypeKey.equals(target.type, type)
  }
  const pathsIn = (
    properties: Iterable<DomainTypeProperty>,
    above: PropertyPlace['path'],
  ): readonly PropertyPlace['path'][] =>
    Array.from(properties).flatMap(({ id: propertyId, name: propertyName, type: propertyType }) => {
      const path = [...above, { propertyId, propertyName }]
      const isReferring = isTarget(PropertyType.referencedTypeId(propertyType, { includeInline: true }))
      return [...(isReferring ? [path] : []), ...pathsIn(elementSchemaOf(propertyType)?.declared ?? [], path)]
    })
  return pkg.domainTypes.toArray().flatMap(({ id: domainTypeId, declared }) =>
    pathsIn(declared, []).map(
      (path): FindingPlace => ({
        subject: { kind: 'domainType', packageId: pkg.id, domainTypeId },
        inside: { kind: 'property', path },
      }),
    ),
  )
}
