import type { CompositionSource } from '#core/model/canonical-types/composition-source.ts'
import { type DiagnosticTypeLabel, projectCanonicalTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import type { StandingPackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { UnresolvedRowsReason } from '#core/rows/composition/row-composition.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'

/** The packages of a project do not make up one type. */
export type ProjectCompositionFailure =
  | {
      readonly kind: 'rowsUnresolved'
      readonly canonicalTypeId: DomainTypeId
      readonly typeLabel: DiagnosticTypeLabel
      readonly reason: UnresolvedRowsReason
    }
  | {
      readonly kind: 'identityDisabled'
      readonly type: PackageTypeKey
      readonly typeLabel: DiagnosticTypeLabel
      /** One for each package that takes part. */
      readonly causes: readonly { readonly package: StandingPackageRef; readonly typeId: DomainTypeId }[]
      readonly source: CompositionSource
    }

export function projectRowIdentityDisabledFailure(
  project: Project,
  type: PackageTypeKey,
  source: CompositionSource,
): Extract<ProjectCompositionFailure, { readonly kind: 'identityDisabled' }> {
  const typeIds = new Map(source.causes.toReversed().map(({ packageId, domainTypeId }) => [packageId, domainTypeId]))
  return {
    kind: 'identityDisabled',
    type,
    typeLabel: projectCanonicalTypeLabel(project, type.domainTypeId),
    causes: [...new Set(source.causes.map(({ packageId }) => packageId))].flatMap((packageId) => {
      const typeId = typeIds.get(packageId)
      return typeId === undefined ? [] : [{ package: project.standingPackageRef(packageId), typeId }]
    }),
    source,
  }
}
