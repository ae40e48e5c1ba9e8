import type { InlineElementRow, InlineRowIssue } from '#core/model/instances/inline-element-rows.ts'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { CompositeKeyFailure } from '#core/rows/identity/keys/composite-key-failure.ts'
import type { DomainTypeInstanceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName, PropertyName } from '#core/values/names/names.ts'

type OfRow = {
  readonly rowKey: AuthoredValueRowKey
  /** As the row stores it. */
  readonly instanceId: DomainTypeInstanceId
}

type OfDeployId = OfRow & {
  readonly deployId: DomainTypeInstanceId
  readonly keyPropertyIds: readonly PropertyId[]
}

/** Why a row is not sent under an id of its own, or not found under the id that it stores. */
export type DeployIdentityIssue =
  | (OfRow & {
      readonly kind: 'compositeKeyValueInvalid'
      readonly type: PackageTypeKey
      readonly failure: CompositeKeyFailure
    })
  /** `count` rows have the id, so that none of them is sent. */
  | (OfDeployId & { readonly kind: 'deployIdCollision'; readonly count: number })
  /** The stored id names other rows. */
  | (OfDeployId & {
      readonly kind: 'storedIdShadowed'
      readonly shadowingInstanceIds: readonly DomainTypeInstanceId[]
    })

/** An element that is not sent, because its key gives it no id of its own. */
export type InlineElementDeployIssue = {
  readonly hostType: PackageTypeKey
  readonly schema: InlineElementRow['schema']
  readonly schemaName: DomainTypeName
  /** Only for a schema with a key. */
  readonly keyPropertyName?: PropertyName
  readonly hostAuthorPackageId: PackageId
  readonly issue: InlineRowIssue
}
