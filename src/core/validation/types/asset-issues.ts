import type { CompositionSource } from '#core/model/canonical-types/composition-source.ts'
import type { StandingPackageRef } from '#core/model/packages/package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { InlineAssetStorageRefusal } from '#core/rows/checks/asset-storage.ts'
import type { NamedProperty } from '#core/rows/checks/cell-causes.ts'
import type { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'

/** The type of a value that is delivered as an asset is disabled for the whole project. */
export type InlineAssetDisabled = NamedProperty & {
  readonly refusal: {
    readonly kind: 'compositionDisabled'
    readonly source: CompositionSource
    readonly packages: readonly StandingPackageRef[]
  }
}

/** Why a generated asset cannot hold a value. */
export type AssetStorageReason = InlineAssetStorageRefusal['reason']

/** `memberPath` leads from the property to the member at fault. */
export type AssetStorageRefusal = NamedProperty & InlineAssetStorageRefusal

/** Rows whose assets would be written into one file. */
export type AssetFileNameConflict = {
  readonly fileName: string
  readonly type: PackageTypeKey
  /** Those of elements begin with the id of their row. */
  readonly rowIds: readonly string[]
  /** That of the last one, as packages store it. */
  readonly row: DomainTypeInstanceId | undefined
}
