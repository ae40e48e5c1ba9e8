import type { CompositionSource } from '#core/model/canonical-types/composition-source.ts'
import type { DiagnosticTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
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
      readonly causes: readonly {
        readonly package: PackageRef & { readonly editable: boolean }
        readonly typeId: DomainTypeId
      }[]
      readonly source: CompositionSource
    }
