import { type PackageReadScope, resolveInlineElementProjection } from '#core/model/compiled-types/package-read-scope.ts'
import { elementSchemaOf, InlineElementSchema } from '#core/model/domain-types/properties/property-tree.ts'
import type { Project } from '#core/model/project/project.ts'
import { bindPackage } from '#core/model/project/project-package.ts'
import type { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName, PackageName, PropertyName } from '#core/values/names/names.ts'
import { type DomainTypeMountPath, type InlineElementMountPath, MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { type DiagnosticTypeLabel, diagnosticTypeLabel } from './type-labels.ts'

/** How findings name the rows that a resource or a binding reads. */
export type DiagnosticMountLabel =
  | { readonly kind: 'ordinary'; readonly mount: DomainTypeMountPath; readonly label: DiagnosticTypeLabel }
  | {
      readonly kind: 'inlineElement'
      readonly mount: InlineElementMountPath
      readonly hostLabel: DiagnosticTypeLabel
      /** Absent when the list does not resolve. */
      readonly schemaName?: DomainTypeName
    }

export function resolveDiagnosticMountLabel(mount: MountPath, scope: PackageReadScope): DiagnosticMountLabel {
  const label = typeRouteLabel(MountPath.typeRoute(mount), scope)
  if (mount.kind !== 'inlineElement') return { kind: 'ordinary', mount, label }
  const projection = Result.valueOrUndefined(resolveInlineElementProjection(scope, mount))
  return { kind: 'inlineElement', mount, hostLabel: label, schemaName: projection?.schema.name }
}

/** A type of a dependency has the name that the dependency gives it. */
function typeRouteLabel(route: DomainTypeMountPath, { pkg, project }: PackageReadScope): DiagnosticTypeLabel {
  const firstHop = route.kind === 'dependency' ? project.getPackage(route.firstHopPackageId) : pkg
  return firstHop === undefined
    ? { kind: 'unresolved', typeId: route.typeId }
    : diagnosticTypeLabel(firstHop, route.typeId, project)
}

/** A mount with the names of all that it passes; what is gone has no name. */
export type MountPathLabel = {
  readonly ownerPackageId: PackageId
  readonly mountPath: MountPath
  /** Only for a type of another package. */
  readonly firstHop?: { readonly id: PackageId; readonly name?: PackageName }
  readonly type: { readonly id: DomainTypeId; readonly name?: DomainTypeName }
  /** The lists that lead to inline elements; none for the rows of a type. */
  readonly properties: readonly { readonly id: PropertyId; readonly name?: PropertyName }[]
}

/** The mount as the owner writes it. The project may lack the owner. */
export function resolveMountPathLabel(
  mountPath: MountPath,
  ownerPackageId: PackageId,
  project: Project,
): MountPathLabel {
  const route = MountPath.typeRoute(mountPath)
  const owner = project.getPackage(ownerPackageId)
  const host = owner && bindPackage(project, owner).resolveMountPathToTypeResolution(route)
  let held = host?.resolution.resolved.effectiveProperties.byId
  const propertyPath = mountPath.kind === 'inlineElement' ? mountPath.propertyPath : []
  return {
    ownerPackageId,
    mountPath,
    firstHop:
      route.kind === 'dependency'
        ? { id: route.firstHopPackageId, name: project.getPackage(route.firstHopPackageId)?.name }
        : undefined,
    type: { id: route.typeId, name: host?.resolution.resolved.name },
    properties: propertyPath.map((id) => {
      const property = held?.get(id)
      const schema = property && elementSchemaOf(property.type)
      held = schema && InlineElementSchema.effectiveProperties(schema).byId
      return { id, name: property?.name }
    }),
  }
}
