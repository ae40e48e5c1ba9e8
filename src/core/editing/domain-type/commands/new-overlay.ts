import { OverlayDomainType } from '#core/model/domain-types/domain-type.ts'
import { EditablePackage } from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import { updateProjectPackage } from '#core/model/project/edits/project-revisions.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { DomainTypeId, type PackageId } from '#core/values/names/identifiers.ts'
import { DomainTypeName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { requireEditable, typeNameError, typeNameFrom } from './command-input.ts'

type NewOverlay = {
  /** Made before the command, which may run again. */
  readonly id: DomainTypeId
  /** Of a package that this one reaches. */
  readonly source: PackageTypeKey
  /** As it was typed; else the overlay is called like the declaration on which it builds. */
  readonly name?: string | undefined
}

/** Follows from the type, so that two people who extend the same one at once have the same extension. */
export const extensionIdOf = (packageId: PackageId, source: PackageTypeKey): DomainTypeId =>
  DomainTypeId.fromSeed(JSON.stringify(['extension', packageId, source.packageId, source.domainTypeId]))

/**
 * Adds an extension of a type that changes nothing yet. Between it and its source stand the extensions of other
 * packages: the name of the source itself would take back a name that one of these gives.
 */
export function withNewOverlay(
  project: Project,
  pkg: Package,
  { id, source, name: typed }: NewOverlay,
): Result<{ readonly project: Project; readonly pkg: EditablePackage }, ApplicationError> {
  const editable = requireEditable(pkg)
  if (editable.kind === 'failure') return editable
  const name =
    typed === undefined
      ? Result.success(inheritedName(project, editable.value, { id, source }))
      : typeNameFrom(typed, pkg)
  return Result.flatMap(name, (given) => {
    const overlay = OverlayDomainType.empty({ id, name: given, source })
    const added = Result.mapError(EditablePackage.addDomainType(editable.value, overlay), (error) =>
      typeNameError(error, given, pkg),
    )
    return Result.flatMap(added, (edited) =>
      Result.map(Result.mapError(updateProjectPackage(project, pkg.id, edited), toApplicationError), (updated) => ({
        project: updated,
        pkg: edited,
      })),
    )
  })
}

/** Only a project that holds the overlay tells on what it builds. */
function inheritedName(
  project: Project,
  pkg: EditablePackage,
  { id, source }: Omit<NewOverlay, 'name'>,
): DomainTypeName {
  // No type can have an ID as its name, so that this one is free.
  const unnamed = OverlayDomainType.empty({ id, name: DomainTypeName.trusted(id), source })
  const added = EditablePackage.addDomainType(pkg, unnamed)
  if (added.kind === 'failure') return unnamed.name
  const bound = requirePackageRevision(project, added.value)
  const resolution = bound.project.typeIndex.resolvedTypeInPackage(bound.pkg, id)
  const built = resolution?.kind === 'overlay' ? resolution.source?.resolved.name : undefined
  return built ?? project.structure.declarationAt(source)?.name ?? unnamed.name
}
