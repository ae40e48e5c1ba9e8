import type { AuthoredDomainInstance, OverlayDomainInstance } from '#core/model/instances/instance-records.ts'
import type { InstanceCellError } from '#core/rows/checks/cell-causes.ts'
import { cachedComputeWeakPair } from '#core/values/collections/identity-cache.ts'
import { validateInlineListCells } from './inline-lists.ts'
import type { RowPlan } from './row-plan.ts'
import { namedProperty, type StoredValues, valueFindings } from './row-values.ts'

/** What a package stores for a row. */
export type StoredRecord = AuthoredDomainInstance | OverlayDomainInstance

/** What is wrong with the stored values, whatever other rows are like. */
export type RowFindings = {
  readonly values: readonly InstanceCellError[]
  readonly lists: readonly InstanceCellError[]
}

const SOUND: RowFindings = { values: [], lists: [] }

const findingsOfRecords = new WeakMap<RowPlan, WeakMap<StoredRecord, RowFindings>>()

export const rowFindings = (plan: RowPlan, record: StoredRecord): RowFindings =>
  cachedComputeWeakPair(findingsOfRecords, plan, record, () => {
    const stored = storedValuesOf(record)
    const values = valueErrors(stored, plan)
    const lists = validateInlineListCells(stored, plan)
    return values.length + lists.length === 0 ? SOUND : { values, lists }
  })

export const storedValuesOf = (record: StoredRecord): StoredValues =>
  'rowKey' in record
    ? { instanceId: record.id, rowKey: record.rowKey, values: record.values }
    : { instanceId: record.sourceInstanceId, values: record.overrides }

const valueErrors = ({ values, ...row }: StoredValues, plan: RowPlan): readonly InstanceCellError[] =>
  plan.plain.flatMap((property) =>
    valueFindings(property, values.get(property.id), plan).map(({ cause, step }) => ({
      kind: 'cell',
      ...row,
      ...namedProperty(property),
      ...(step && { element: { path: [step] } }),
      cause,
    })),
  )
