import type { DiagnosticTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import type { CompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import type { InlineElementSchema } from '#core/model/domain-types/properties/property-tree.ts'
import type { InlineElementRow } from '#core/model/instances/inline-element-rows.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import type { MountedRowId } from './row-selection.ts'

/** The rows of a type, named by a declaration of the reading package or by the type at the root. */
export type RowCriteria =
  | { readonly definitionTypeId: DomainTypeId; readonly canonicalType?: undefined }
  | { readonly canonicalType: PackageTypeKey; readonly definitionTypeId?: undefined }

/** As what a row is read: its properties depend on the declaration that the reader selects. */
export type InstanceView =
  | {
      readonly kind: 'ordinary'
      readonly criteria: RowCriteria
      readonly typeName: DomainTypeName
      /** The declaration that is read, when it is not the one of the type's name. */
      readonly viewSite?: PackageTypeKey
      readonly snapshot?: CompiledSnapshot
    }
  | { readonly kind: 'inlineElement'; readonly schema: InlineElementSchema; readonly schemaName: DomainTypeName }

/** A type as warnings name it. */
export type TypeReference = { readonly typeId: DomainTypeId; readonly label: DiagnosticTypeLabel }

/** The row in which a property was looked for, and as what the row was read. */
export type PropertyReadSite =
  | {
      readonly kind: 'inlineElement'
      readonly rowId: MountedRowId
      readonly hostType: PackageTypeKey
      readonly schema: InlineElementRow['schema']
      readonly schemaName?: DomainTypeName
    }
  | {
      readonly kind: 'ordinary'
      readonly rowId: MountedRowId
      readonly rowTypeId: DomainTypeId
      readonly selectedType: TypeReference
      readonly packageId?: PackageId
      readonly viewTypeId?: DomainTypeId
    }
