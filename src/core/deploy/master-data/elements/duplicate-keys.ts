import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { DuplicateKeyRow, RowBuildError } from '#core/deploy/master-data/build-errors.ts'
import { keysOfRow } from '#core/deploy/reads/source-reads/root-scope.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { StaticObject } from '#core/values/json/static-value.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { ElementRow, ResourceRows } from './element-build.ts'

type KeyedRow = { readonly resource: MasterDataResource; readonly row: ElementRow }

type DuplicateKeyError = Extract<RowBuildError, { readonly kind: 'duplicateKey' }>

/** Rows of one list that the backend could not tell apart. Models without keys of their own have none. */
export function findDuplicateKeys(
  elementName: string,
  model: ModelCatalog,
  resourceRows: readonly ResourceRows[],
  packageId: PackageId,
): readonly DuplicateKeyError[] {
  if (model.keys.length === 0) return []
  const byKey = new Map<string, KeyedRow[]>()
  for (const { resource, rows } of resourceRows) {
    for (const row of rows) {
      const key = keyTextOf(row.json, model)
      if (key === undefined) continue
      const sharing = byKey.get(key)
      if (sharing === undefined) byKey.set(key, [{ resource, row }])
      else sharing.push({ resource, row })
    }
  }
  return Array.from(byKey.values()).flatMap((group) => {
    const [first] = group
    if (first === undefined || group.length === 1) return []
    const rows = group.map(({ resource, row: { metadata } }): DuplicateKeyRow => {
      const { id: resourceId } = resource
      const site = { resourceId, resourceRefKey: ExternalResourceRef.masterDataKey(packageId, resourceId) }
      if (metadata.kind !== 'mounted') return site
      const { instanceId, sourceRow } = metadata
      const storedInstanceId = sourceRow?.originalInstance?.id ?? instanceId
      return { ...site, instanceId, ...(storedInstanceId === instanceId ? {} : { storedInstanceId }) }
    })
    return [
      {
        kind: 'duplicateKey',
        elementName,
        keyValues: keysOfRow(model, first.row.json),
        rows,
      },
    ]
  })
}

/** Equal for equal keys; nothing for a row that lacks a part of its key. */
function keyTextOf(json: StaticObject, { keys }: ModelCatalog): string | undefined {
  let text = ''
  for (const { fieldName } of keys) {
    const value = json[fieldName]
    if (value === undefined) return undefined
    text += `${DomainFingerprint.canonicalize(value)},`
  }
  return text
}
