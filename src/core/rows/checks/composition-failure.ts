import type { CompositionSource } from '#core/model/canonical-types/composition-source.ts'
import type { DiagnosticTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'

/** Why the project has no rows of a type. */
export type UnresolvedRowsReason =
  | { readonly kind: 'definerMissing'; readonly definerPackageId: PackageId }
  | { readonly kind: 'definerDoesNotDefine'; readonly definer: PackageRef }
  | { readonly kind: 'noDefinerInScope' }
  | { readonly kind: 'multipleDefinersInScope'; readonly definers: readonly PackageRef[] }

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
      readonly causes: readonly {
        readonly package: PackageRef & { readonly editable: boolean }
        readonly typeId: DomainTypeId
      }[]
      readonly source: CompositionSource
    }
