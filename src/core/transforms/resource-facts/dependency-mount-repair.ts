import { type DomainType, OverlayDomainType } from '#core/model/domain-types/domain-type.ts'
import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import type { PackageDeclaration } from '#core/model/project/types/closure-lookups.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { DomainTypeId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import type { DependencyMountPath } from '#core/values/paths/mount-path.ts'

/**
 * How a resource gets rows that it can send where it is mounted on a type of a dependency: only an overlay of the type
 * makes them the package's own.
 */
export type DependencyMountRepair =
  | { readonly kind: 'packageNotEditable' }
  /** The type is gone. */
  | { readonly kind: 'chooseAnother' }
  /** The package has overlays of the type, in the order of their names. */
  | { readonly kind: 'chooseOverlay'; readonly overlayNames: readonly DomainTypeName[] }
  /** Choosing the type once more makes an overlay. */
  | { readonly kind: 'chooseAgain' }
  /** Another type has the name that the overlay would get. */
  | { readonly kind: 'renameTakenType'; readonly name: DomainTypeName }

export function dependencyMountRepair({
  pkg,
  project,
  mountPath,
}: {
  readonly pkg: Package
  readonly project: Project
  readonly mountPath: DependencyMountPath
}): DependencyMountRepair {
  const editable = editablePackageFromPackage(pkg)
  if (editable.kind === 'failure') return { kind: 'packageNotEditable' }
  const bound = requirePackageRevision(project, pkg)
  const found = bound.resolveDependencyMount(mountPath)
  const type = found.kind === 'resolved' ? bound.resolveMountPathToTypeResolution(mountPath) : undefined
  const root = type?.resolution.canonicalType
  if (found.kind !== 'resolved' || root === undefined) return { kind: 'chooseAnother' }
  const overlays = bound.project.typeIndex.declarationsOfRoot(bound.pkg, root)
  if (overlays.length > 0) {
    return { kind: 'chooseOverlay', overlayNames: overlays.map(({ name }) => name).toSorted(compareIdentifierOrdinal) }
  }
  // Only the refusal is of interest: neither the overlay nor its id leaves this function.
  const added = EditablePackage.addDomainType(editable.value, newDependencyMountOverlay(found.match))
  if (added.kind === 'success') return { kind: 'chooseAgain' }
  const { error } = added
  return error.entity === 'DomainTypeName'
    ? { kind: 'renameTakenType', name: found.match.domainType.name }
    : invariantViolation(`an overlay named after a declaration was refused for ${error.kind}`)
}

/** Changes nothing of the type yet. */
export const newDependencyMountOverlay = ({ pkg, domainType }: PackageDeclaration): DomainType =>
  OverlayDomainType.empty({
    id: DomainTypeId.generate(),
    name: domainType.name,
    source: { packageId: pkg.id, domainTypeId: domainType.id },
  })
