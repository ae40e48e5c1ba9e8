import type { CompositionSource } from '#core/model/canonical-types/composition-source.ts'
import type { DiagnosticTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import type { PackageRef, StandingPackageRef } from '#core/model/packages/package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { DomainTypeInstanceId, PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName, PropertyName } from '#core/values/names/names.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'

/** The type of a value that is delivered as an asset is disabled for the whole project. */
export type InlineAssetDisabled = {
  readonly propertyId: PropertyId
  readonly propertyName: PropertyName
  /** Down to the value in question; empty for the property's own. */
  readonly memberPath: readonly PropertyName[]
  readonly refusal: {
    readonly kind: 'compositionDisabled'
    readonly source: CompositionSource
    readonly packages: readonly StandingPackageRef[]
  }
}

/** Members of a generated class would share a name. */
export type AssetMemberNameConflict = {
  readonly memberName: string
  readonly subject:
    | { readonly kind: 'typeName' }
    | { readonly kind: 'property'; readonly propertyId: PropertyId; readonly propertyName: PropertyName }
  /** Those whose declarations take part. */
  readonly packages: readonly StandingPackageRef[]
  readonly packageEditable: boolean
  /** The package for which the class is generated. */
  readonly hostPackage: PackageRef
}

/** Why a generated asset cannot hold a value. */
export type AssetStorageReason =
  | { readonly kind: 'keyedType' | 'selfContaining' }
  | { readonly kind: 'memberKindUnsupported'; readonly memberKind: PropertyType['kind'] }
  | {
      /** The class of the value is generated for a package that the asset's package does not reach. */
      readonly kind: 'foreignModel'
      readonly typeName: DomainTypeName
      readonly modelPackage: PackageRef
      /** Absent when the asset belongs to the package that has the issue. */
      readonly entryPackage?: PackageRef
    }

export type AssetStorageRefusal = {
  readonly propertyId: PropertyId
  readonly propertyName: PropertyName
  readonly memberPath: readonly PropertyName[]
  readonly reason: AssetStorageReason
  readonly propertyEditable: boolean
  readonly propertyDeclarationPackage: PackageRef
}

/** Rows whose assets would be written into one file. */
export type AssetFileNameConflict = {
  readonly fileName: string
  readonly entryType: PackageTypeKey
  readonly entryTypeName: DiagnosticTypeLabel
  /** Down to the list whose elements are written; empty for the rows themselves. */
  readonly ownedSchemaPropertyIds: readonly PropertyId[]
  readonly ownedSchemaPath: readonly PropertyName[]
  readonly rowIds: readonly DomainTypeInstanceId[]
}
