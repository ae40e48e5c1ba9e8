import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { inlineMemberOf } from '#core/model/instances/inline-element-ids.ts'
import type { Project } from '#core/model/project/project.ts'
import type { RefTargetRequest } from '#core/model/project/project-package.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import {
  type AssetInlineProperty,
  collectAssetInlineProperties,
  findAssetInlineEntryIssues,
  type InlineValueContext,
  targetsInAssets,
} from '#core/rows/checks/asset-values.ts'
import type { CellElementStep, InstanceCellError, NamedProperty } from '#core/rows/checks/cell-causes.ts'
import type { ReadableRow } from '#core/rows/checks/cell-rules.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { isStaticList, isStaticObject } from '#core/values/json/static-value.ts'
import { lastingErrors } from './lasting-errors.ts'
import { type StoredRecord, storedValuesOf } from './row-findings.ts'
import type { ObjectPlan, RowPlan } from './row-plan.ts'
import { namedProperty } from './row-values.ts'

/** Where a row, or an element in it, holds records that are written into assets. */
export type AssetRecords = {
  readonly entries: readonly AssetInlineProperty[]
  readonly lists: readonly (NamedProperty & { readonly elements: AssetRecords })[]
}

const NO_RECORDS: AssetRecords = { entries: [], lists: [] }

const recordsOfPlans = new WeakChainCache<AssetRecords>()

/** They follow from the types of the records, which other packages may extend. */
export const assetRecordsOf = (plan: RowPlan, { properties }: ResolvedType, project: Project): AssetRecords =>
  cachedComputeWeakChain(recordsOfPlans, [project.structure, plan], '', () => {
    const { catalog } = plan
    const recordsIn = (
      { properties: { ordered }, lists }: ObjectPlan,
      declarationOf: (property: DomainTypeProperty) => PackageTypeKey,
    ): AssetRecords => {
      const entries = collectAssetInlineProperties(ordered, declarationOf, { project, catalog })
      const holding = lists.flatMap(({ property, declaringHost, elements }) => {
        const records = elements === undefined ? NO_RECORDS : recordsIn(elements, () => declaringHost)
        return records === NO_RECORDS ? [] : [{ ...namedProperty(property), elements: records }]
      })
      return entries.length + holding.length === 0 ? NO_RECORDS : { entries, lists: holding }
    }
    return recordsIn(plan, ({ id }) => properties.requireDeclaringType(id))
  })

/** What the references inside the records can name. */
export const targetsInRecords = ({ entries, lists }: AssetRecords): readonly RefTargetRequest[] => [
  ...targetsInAssets(entries),
  ...lists.flatMap(({ elements }) => targetsInRecords(elements)),
]

const NO_ERRORS: readonly InstanceCellError[] = []

const lastErrors = new WeakMap<StoredRecord, readonly InstanceCellError[]>()

/** What keeps assets from holding the records that a package stores in a row. */
export function assetRecordErrors(
  record: StoredRecord,
  records: AssetRecords,
  context: InlineValueContext,
): readonly InstanceCellError[] {
  if (records === NO_RECORDS) return NO_ERRORS
  const { values, ...row } = storedValuesOf(record)
  const errorsIn = (
    { entries, lists }: AssetRecords,
    holder: ReadableRow,
    place?: { readonly cell: NamedProperty; readonly path: readonly CellElementStep[] },
  ): readonly InstanceCellError[] => [
    ...entries.flatMap((entry) => {
      const named = namedProperty(entry.property)
      const element = place && { path: place.path, ...named }
      return findAssetInlineEntryIssues(entry, holder.getValue(named.propertyId), context).map(
        ({ path, cause }): InstanceCellError => ({
          kind: 'cell',
          ...row,
          ...(place?.cell ?? named),
          ...(element && { element }),
          inlineMember: { path },
          cause,
        }),
      )
    }),
    ...lists.flatMap(({ elements, propertyId, propertyName }) => {
      const list = holder.getValue(propertyId)
      if (!isStaticList(list)) return NO_ERRORS
      const cell = place?.cell ?? { propertyId, propertyName }
      return list.flatMap((element, index) => {
        const step = { listPropertyId: propertyId, listPropertyName: propertyName, index }
        if (!isStaticObject(element)) return NO_ERRORS
        const inside: ReadableRow = { getValue: (id) => inlineMemberOf(element, id) }
        return errorsIn(elements, inside, { cell, path: [...(place?.path ?? []), step] })
      })
    }),
  ]
  return lastingErrors(lastErrors, record, errorsIn(records, { getValue: (id) => values.get(id) }))
}
