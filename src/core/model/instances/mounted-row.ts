import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { type DomainTypeInstanceId, type PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import type { InlineElementRow, InlineElementStep } from './inline-element-rows.ts'
import type { AuthoredDomainInstance, AuthoredValueRowKey } from './instance-records.ts'

/** A row of a type, read the same way as the elements of its lists. */
export class AuthoredRow {
  readonly kind = 'authored'
  readonly record: AuthoredDomainInstance

  constructor(record: AuthoredDomainInstance) {
    this.record = record
  }

  get id(): DomainTypeInstanceId {
    return this.record.id
  }

  get type(): PackageTypeKey {
    return this.record.type
  }

  get rowKey(): AuthoredValueRowKey {
    return this.record.rowKey
  }

  getValue(propertyId: PropertyId): StaticValue | undefined {
    return propertyId === RESERVED_ID ? this.record.id : this.record.values.get(propertyId)
  }
}

/** What a mount reads: rows of a type, or elements of a list inside them. */
export type MountedRow = AuthoredRow | InlineElementRow

/** Stays when the row's id changes. Rows of two packages may share it. */
export type MountedRowIdentity =
  | { readonly kind: 'authored'; readonly type: PackageTypeKey; readonly rowKey: AuthoredValueRowKey }
  | {
      readonly kind: 'inlineElement'
      readonly hostType: PackageTypeKey
      readonly hostRowKey: AuthoredValueRowKey
      readonly schema: InlineElementRow['schema']
      /** From the host row down to the element. */
      readonly path: readonly InlineElementStep[]
    }

const rowsOfRecords = new WeakMap<AuthoredDomainInstance, AuthoredRow>()

const rowOfRecord = (record: AuthoredDomainInstance): AuthoredRow => new AuthoredRow(record)

export const MountedRow = {
  /** The same row for the same record. */
  of: (record: AuthoredDomainInstance): AuthoredRow => cachedCompute(rowsOfRecords, record, rowOfRecord),

  identityOf: (row: MountedRow): MountedRowIdentity =>
    row.kind === 'authored'
      ? { kind: row.kind, type: row.type, rowKey: row.rowKey }
      : {
          kind: row.kind,
          hostType: row.host.type,
          hostRowKey: row.host.rowKey,
          schema: row.schema,
          path: row.host.path,
        },

  identityKey: (identity: MountedRowIdentity): string =>
    identity.kind === 'authored'
      ? `${PackageTypeKey.toKeyString(identity.type)}/${identity.rowKey}`
      : DomainFingerprint.canonicalize(identity),

  keyOf: (row: MountedRow): string => MountedRow.identityKey(MountedRow.identityOf(row)),
}
