import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'

/** A row of a package, or what it changes in another package's row, which has no row key. */
export type ErrorRow = { readonly instanceId: DomainTypeInstanceId; readonly rowKey?: AuthoredValueRowKey }

/** The rows of one type in a package that have findings. A row with errors counts as such, however many there are. */
export type MasterDataRowErrorTable = {
  readonly type: PackageTypeKey
  readonly rowErrorCount: number
  /** Rows with an error that no finding about row ids tells already. */
  readonly standaloneErrorRows: readonly ErrorRow[]
  /** Rows with warnings and no error. */
  readonly rowWarningCount: number
  readonly errorCount: number
}
