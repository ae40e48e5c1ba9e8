import type { AuthoredDomainInstance, OverlayDomainInstance } from '#core/model/instances/instance-records.ts'
import type { InstanceCellError } from '#core/rows/checks/cell-causes.ts'
import { cachedComputeWeakPair } from '#core/values/collections/identity-cache.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { validateInlineListCells } from './inline-lists.ts'
import type { RowPlan } from './row-plan.ts'
import { cellValueErrors, type StoredValues } from './row-values.ts'

/** What a package stores for a row. */
export type StoredRecord = AuthoredDomainInstance | OverlayDomainInstance

/** What is wrong with the stored values, whatever other rows are like. */
type RowFindings = {
  readonly values: readonly InstanceCellError[]
  readonly lists: readonly InstanceCellError[]
  /** Properties of which the row holds values though the package does not declare them. */
  readonly undeclared: readonly PropertyId[]
}

const SOUND: RowFindings = { values: [], lists: [], undeclared: [] }

const findingsOfRecords = new WeakMap<RowPlan, WeakMap<StoredRecord, RowFindings>>()

export const rowFindings = (plan: RowPlan, record: StoredRecord): RowFindings =>
  cachedComputeWeakPair(findingsOfRecords, plan, record, () => {
    const stored = storedValuesOf(record)
    const values = plan.plain.flatMap((property) => cellValueErrors(property, stored, plan))
    const lists = validateInlineListCells(stored, plan)
    const undeclared = Array.from(stored.values.keys()).filter((id) => !plan.properties.byId.has(id))
    return values.length + lists.length + undeclared.length === 0 ? SOUND : { values, lists, undeclared }
  })

export const storedValuesOf = (record: StoredRecord): StoredValues =>
  'rowKey' in record
    ? { instanceId: record.id, rowKey: record.rowKey, values: record.values }
    : { instanceId: record.sourceInstanceId, values: record.overrides }
