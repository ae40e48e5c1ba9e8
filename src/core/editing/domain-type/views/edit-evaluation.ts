import type { Catalog } from '#core/catalog/catalog.ts'
import { requireCompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import { projectSnapshotReaderFor } from '#core/model/compiled-types/project-snapshot-reader.ts'
import type { HeldProperty } from '#core/model/domain-types/properties/held-properties.ts'
import type { InactiveAlias } from '#core/model/domain-types/properties/overlay-aliases.ts'
import type { Package, PackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { TypeResolution, TypeResolutionDiagnostic } from '#core/model/project/types/type-resolutions.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import {
  type ActionPropertyTransformDiagnostic,
  collectOverlayActionTransformIssues,
} from '#core/transforms/transform-checks/overlays/overlay-transform-diagnostics.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import { composeTypeEditIssues, type TypeEditIssues } from '#core/validation/types/type-editor-issues.ts'
import { CoreError, type NotFoundError } from '#core/values/errors/core-error.ts'
import type { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName, PropertyName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import type { LocalizedDisplayDto } from '#core/values/types/localized-display.ts'
import { type DomainTypeReadView, projectReadView } from './read-view.ts'

/** All that the page of a type tells about it, but for what resources make of it. */
export type DomainTypeEdit = {
  readonly view: DomainTypeReadView
  /** What the declaration itself states; the view also has the texts of its source. */
  readonly editedLocalizedDisplay: LocalizedDisplayDto
  readonly issues: TypeEditIssues
  /** Names of which several properties want the same. */
  readonly conflictingPropertyNames: readonly PropertyName[]
  /** Properties that the type declares in vain. */
  readonly rejectedDeclarations: readonly { readonly propertyId: PropertyId; readonly propertyName: PropertyName }[]
  /** Only for an extension. */
  readonly extension?: {
    /** The declaration on which it builds; absent when its source is gone. */
    readonly source?: PackageRef & { readonly type: PackageTypeKey; readonly typeName: DomainTypeName }
    readonly inactiveAliases: readonly InactiveAlias[]
    /** Packages whose extensions of the same type compete, so that this one builds on none of them. */
    readonly competingPackages: readonly PackageRef[]
    readonly actionTransformWarnings: readonly ActionPropertyTransformDiagnostic[]
  }
}

type TypeToEdit = {
  readonly project: Project
  readonly packageId: PackageId
  readonly typeId: DomainTypeId
  readonly catalog: Catalog
  /** Those of the type, as far as they are known. */
  readonly findings: readonly Finding[]
}

/** Reads no rows, so that a page may ask while it draws. */
export function evaluateDomainTypeEdit({
  project,
  packageId,
  typeId,
  catalog,
  findings,
}: TypeToEdit): Result<DomainTypeEdit, NotFoundError> {
  const pkg = project.getPackage(packageId)
  if (pkg === undefined) return Result.failure(CoreError.notFound('Package', packageId))
  const resolution = project.typeIndex.resolvedTypeInPackage(pkg, typeId)
  if (resolution === undefined) return Result.failure(CoreError.notFound('DomainType', typeId))
  const snapshot = requireCompiledSnapshot(projectSnapshotReaderFor(project, catalog), pkg, typeId)
  const { properties } = resolution.resolved
  const idConflicts = resolution.diagnostics.filter(isIdConflict)
  const ownIdConflicts = idConflicts.filter(({ hostDeclaration }) =>
    PackageTypeKey.equals(hostDeclaration, properties.host),
  )
  const nameless = properties.held().filter(({ state }) => state === 'nameTaken')
  const isOwn = ({ declaringType }: HeldProperty) => PackageTypeKey.equals(declaringType, properties.host)
  // Of two that the type declares itself, both hold values: one is renamed, and none is in vain.
  const isCalledLikeOwn = ({ property: { id, name } }: HeldProperty) =>
    properties.held().some((held) => isOwn(held) && held.property.id !== id && held.property.name === name)
  return Result.success({
    view: projectReadView(snapshot),
    editedLocalizedDisplay: resolution.domainType.localizedDisplay.toSnapshotDto(),
    issues: composeTypeEditIssues(findings),
    conflictingPropertyNames: [
      ...new Set([
        ...nameless.map(({ property }) => property.name),
        ...idConflicts.flatMap(({ sourcePropertyName, declaredPropertyName }) => [
          sourcePropertyName,
          declaredPropertyName,
        ]),
      ]),
    ],
    rejectedDeclarations: [
      ...nameless
        .filter((held) => isOwn(held) && !isCalledLikeOwn(held))
        .map(({ property }) => ({ propertyId: property.id, propertyName: property.name })),
      ...ownIdConflicts.map(({ propertyId, declaredPropertyName }) => ({
        propertyId,
        propertyName: declaredPropertyName,
      })),
    ],
    ...extensionOf(resolution, { project, catalog, pkg }),
  })
}

const isIdConflict = (
  diagnostic: TypeResolutionDiagnostic,
): diagnostic is Extract<TypeResolutionDiagnostic, { readonly code: 'propertyIdConflict' }> =>
  diagnostic.code === 'propertyIdConflict'

function extensionOf(
  resolution: TypeResolution,
  { project, catalog, pkg }: Pick<TypeToEdit, 'project' | 'catalog'> & { readonly pkg: Package },
): Pick<DomainTypeEdit, 'extension'> {
  if (resolution.kind === 'local') return {}
  const { source, inactiveAliases, ambiguousOverrides } = resolution
  return {
    extension: {
      ...(source && {
        source: {
          ...project.packageRef(source.declaration.packageId),
          type: source.declaration,
          typeName: source.resolved.name,
        },
      }),
      inactiveAliases,
      competingPackages: ambiguousOverrides.map((id) => project.packageRef(id)),
      actionTransformWarnings: collectOverlayActionTransformIssues({
        project,
        pkg,
        resolution,
        resolveActionLiteralCategory: (name) => catalog.getActionCategory(name),
      }),
    },
  }
}
