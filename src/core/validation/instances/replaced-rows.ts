/*
 * Finds rows of the judged package that shadow rows of other packages, and reports an error on the
 * id cell of each. The outer call collects these rows by key once, and the function it returns is
 * asked record by record. The errors are kept by composed row, so the same row object gives the
 * same array again.
 */
import type { AuthoredDomainInstance } from '#core/model/instances/instance-records.ts'
import type { InstanceCellError } from '#core/rows/checks/cell-causes.ts'
import type { ComposedRow } from '#core/rows/composition/row-composition.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { JudgedRows } from './missing-values.ts'
import type { StoredRecord } from './row-findings.ts'
import { ID_CELL } from './row-ids.ts'

const NOTHING: readonly InstanceCellError[] = []

/** Rows that are sent in the place of another package's, because both have the same id. */
export function replacedRowErrors({
  pkg,
  composition,
}: Pick<JudgedRows, 'pkg' | 'composition'>): (record: StoredRecord) => readonly InstanceCellError[] {
  // Without a composition the map stays empty, and no record gets an error.
  const replacing = new Map(
    composition?.rows
      .filter((row) => row.authorPackageId === pkg.id && row.shadowedAuthorPackageIds.length > 0)
      .map((row): [AuthoredDomainInstance['rowKey'], ComposedRow] => [row.instance.rowKey, row]),
  )
  if (replacing.size === 0) return () => NOTHING
  return (record) => {
    // Changes to rows carry no `rowKey` and so never match.
    const row = 'rowKey' in record ? replacing.get(record.rowKey) : undefined
    return row === undefined ? NOTHING : cachedCompute(errorsOfRows, row, errorsOf)
  }
}

const errorsOfRows = new WeakMap<ComposedRow, readonly InstanceCellError[]>()

const errorsOf = ({
  instance: { id: rowId, rowKey },
  shadowedAuthorPackageIds,
}: ComposedRow): readonly InstanceCellError[] => {
  const packages = shadowedAuthorPackageIds.map((packageId) => ({ packageId }))
  return [{ kind: 'cell', instanceId: rowId, rowKey, ...ID_CELL, cause: { kind: 'replacesRow', rowId, packages } }]
}
