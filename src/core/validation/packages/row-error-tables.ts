import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { GradedCellError, InstanceCellCauseKind } from '#core/rows/checks/cell-causes.ts'
import type { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'

/** A row of a package, or what it changes in another package's row, which has no row key. */
type ErrorRow = { readonly instanceId: DomainTypeInstanceId; readonly rowKey?: AuthoredValueRowKey }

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

/** By the text of the type; without the types whose rows have neither errors nor warnings. */
export function rowErrorTables(errors: readonly GradedCellError[]): ReadonlyMap<string, MasterDataRowErrorTable> {
  const byType = Map.groupBy(errors, ({ rowType }) => PackageTypeKey.toKeyString(rowType))
  const tables = new Map<string, MasterDataRowErrorTable>()
  for (const [typeText, ofType] of byType) {
    const rows = Array.from(Map.groupBy(ofType, ({ rowKey, instanceId }) => rowKey ?? `|${instanceId}`).values())
    const inError = rows.filter((ofRow) => ofRow.some(isError))
    const rowWarningCount = rows.filter(
      (ofRow) => !ofRow.some(isError) && ofRow.some(({ tier }) => tier === 'warning'),
    ).length
    const [first] = ofType
    if (first === undefined || inError.length + rowWarningCount === 0) continue
    tables.set(typeText, {
      type: first.rowType,
      rowErrorCount: inError.length,
      standaloneErrorRows: inError.flatMap((ofRow) => {
        const standing = ofRow.find((error) => isError(error) && !isToldByRowIds(error))
        return standing === undefined ? [] : [{ instanceId: standing.instanceId, rowKey: standing.rowKey }]
      }),
      rowWarningCount,
      errorCount: inError.length,
    })
  }
  return tables
}

const isError = ({ tier }: GradedCellError): boolean => tier === 'error'

const ROW_ID_CAUSES: ReadonlySet<InstanceCellCauseKind> = new Set([
  'duplicateId',
  'singleEntryFixedId',
  'electedSingleEntryFixedId',
  'compositeKeyIdDrift',
  'compositeKeyValueInvalid',
])

/** Findings about row ids keep a package from being sent by themselves, as long as anybody reads the ids. */
const isToldByRowIds = ({ cause }: GradedCellError): boolean =>
  ROW_ID_CAUSES.has(cause.kind) && 'readBy' in cause && cause.readBy !== 'none'
