import type { PackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { DomainTypeInstanceId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import type { RowCompositionConflict } from './overlay-evaluation.ts'
import { writerViewsOf } from './writer-views.ts'

/** A conflict as findings tell it, with the names that a person knows. */
export type NamedRowConflict = {
  readonly rowId: DomainTypeInstanceId
  /** Those that disagree. */
  readonly packages: readonly PackageRef[]
} & (
  | { readonly kind: 'siblingAuthored' | 'overlayOnShadowedRow' }
  | { readonly kind: 'siblingOverlay'; readonly subject: 'suppression' }
  | {
      readonly kind: 'siblingOverlay'
      readonly subject: 'property'
      /** Without a name when none of the packages declares it. */
      readonly property: { readonly propertyId: PropertyId; readonly propertyName?: PropertyName | undefined }
    }
)

/** The overlay of a row that another author replaces is told before that author. */
export function namedRowCompositionConflict(
  project: Project,
  type: PackageTypeKey,
  conflict: RowCompositionConflict,
): NamedRowConflict {
  const { kind, rowId } = conflict
  if (kind === 'overlayOnShadowedRow') {
    const { overlayPackageId, authorPackageId } = conflict
    return { kind, rowId, packages: [overlayPackageId, authorPackageId].map((id) => project.packageRef(id)) }
  }
  const { packageIds } = conflict
  const packages = packageIds.map((id) => project.packageRef(id))
  if (kind === 'siblingAuthored') return { kind, rowId, packages }
  const { propertyId } = conflict
  if (propertyId === 'suppression') return { kind, rowId, packages, subject: 'suppression' }
  const propertyName = writerViewsOf(project, type).declaredProperty(packageIds, propertyId)?.name
  return { kind, rowId, packages, subject: 'property', property: { propertyId, propertyName } }
}

type RowConflictsDetail = {
  readonly kind: 'rowCompositionConflicts'
  readonly conflicts: readonly NamedRowConflict[]
}

/** What an error about conflicting rows carries. */
export const rowCompositionConflictsErrorDetail = (
  project: Project,
  type: PackageTypeKey,
  conflicts: readonly RowCompositionConflict[],
): RowConflictsDetail => ({
  kind: 'rowCompositionConflicts',
  conflicts: conflicts.map((conflict) => namedRowCompositionConflict(project, type, conflict)),
})
