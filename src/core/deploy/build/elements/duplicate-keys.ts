/*
 * Finds the rows of one element that share a complete set of key values, across all the resources
 * given. The values of a row become one canonical text, rows are grouped by that text, and each
 * group of two or more yields one error that lists where its rows come from.
 */
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { DuplicateKeyRow, RowBuildError } from '#core/deploy/build/build-errors.ts'
import { builtKeys } from '#core/deploy/reads/source-reads/root-scope.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { ResourceRows } from './element-build.ts'

type DuplicateKeyError = Extract<RowBuildError, { readonly kind: 'duplicateKey' }>

/** Rows of one list that the backend could not tell apart. Models without keys of their own have none. */
export function findDuplicateKeys(
  elementName: string,
  model: ModelCatalog,
  resourceRows: readonly ResourceRows[],
  packageId: PackageId,
): readonly DuplicateKeyError[] {
  // Without this, each row would pass as complete with 0 of 0 keys, and all of them would fall
  // into one group.
  if (model.keys.length === 0) return []
  const keyed = resourceRows.flatMap(({ resource, rows }) =>
    rows.map((row) => {
      const keyValues = builtKeys(model, (fieldName) => row.json[fieldName])
      // Text, because a Map compares arrays by identity and would never group two rows.
      return { resource, row, keyValues, key: DomainFingerprint.canonicalize([...keyValues.values()]) }
    }),
  )
  // A row with 1 of 2 key values takes no part in the comparison.
  const isComplete = ({ keyValues }: (typeof keyed)[number]) => keyValues.size === model.keys.length
  return Array.from(Map.groupBy(keyed.filter(isComplete), ({ key }) => key).values()).flatMap((group) => {
    const [first] = group
    if (first === undefined || group.length === 1) return []
    const rows = group.map(({ resource, row: { metadata } }): DuplicateKeyRow => {
      const { id: resourceId } = resource
      const site = { resourceId, resourceRefKey: ExternalResourceRef.masterDataKey(packageId, resourceId) }
      // A row that is not mounted has no instance id, so its resource alone is named.
      if (metadata.kind !== 'mounted') return site
      const { instanceId, sourceRow } = metadata
      const storedInstanceId = sourceRow?.originalInstance?.id ?? instanceId
      // With `instanceId` "a" and an original instance "b", the site gets `storedInstanceId` "b";
      // when both are the same it is left out.
      return { ...site, instanceId, ...(storedInstanceId === instanceId ? {} : { storedInstanceId }) }
    })
    return [{ kind: 'duplicateKey', elementName, keyValues: first.keyValues, rows }]
  })
}
