import { ownRow } from '#core/deploy/rows/views/viewer-rows.ts'
import { DrawnRowKey } from '#core/editing/grid/grid-payload.ts'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { brandText } from '#core/values/names/branded-text.ts'
import { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'
import type { MasterRow } from './display-order.ts'

/** No row has it. */
const NO_ID = DomainTypeInstanceId.trusted('')

/** Of the line while the keyboard is elsewhere: no row comes from it then. */
const UNSTARTED: AuthoredValueRowKey = brandText('unstarted')

/**
 * The line below the last row, as columns and panes read it. A row that comes from it has the same key, so that the
 * field in which it was begun goes on.
 */
export function emptyLineOf(type: PackageTypeKey, rowKey: AuthoredValueRowKey = UNSTARTED): MasterRow {
  const row = ownRow({ type, id: NO_ID, rowKey, values: new Map() })
  return { key: DrawnRowKey.of(row.sourceTarget), rowKey: row.rowKey, id: NO_ID, row, findings: [] }
}

export const isEmptyLine = ({ id }: Pick<MasterRow, 'id'>): boolean => id === NO_ID
