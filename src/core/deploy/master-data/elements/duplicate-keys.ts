import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { DuplicateKeyRow, RowBuildError } from '#core/deploy/master-data/build-errors.ts'
import { keysOfRow } from '#core/deploy/reads/source-reads/root-scope.ts'
import { MountedRow } from '#core/model/instances/mounted-row.ts'
import type { Package } from '#core/model/packages/package.ts'
import { ParentRef } from '#core/model/references/parent-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { StaticObject } from '#core/values/json/static-value.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { ElementRow, ResourceRows } from './element-build.ts'

type KeyedRow = { readonly resource: MasterDataResource; readonly row: ElementRow }

type DuplicateKeyError = Extract<RowBuildError, { readonly kind: 'duplicateKey' }>

/** Rows of one list that the backend could not tell apart. Models without keys of their own have none. */
export function findDuplicateKeys(
  elementName: string,
  model: ModelCatalog,
  resourceRows: readonly ResourceRows[],
  { id: packageId, masterDataResources }: Package,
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
  const bareOf = (group: readonly KeyedRow[]): readonly MasterDataResourceId[] => {
    const parents = new Set(masterDataResources.toArray().map(({ parent }) => ParentRef.parentId(parent)))
    const bare = group.flatMap(({ resource: { id } }) => (parents.has(id) ? [] : [id]))
    return bare.length < group.length ? bare : []
  }
  return Array.from(byKey.values()).flatMap((group) => {
    const [first] = group
    if (first === undefined || group.length === 1) return []
    const rows = group.map(({ resource, row: { metadata } }): DuplicateKeyRow => {
      const site = { packageId, resourceId: resource.id }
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
        ...(isOneRow(group) ? { ofOneRow: { bare: bareOf(group) } } : {}),
      },
    ]
  })
}

/** Whether several resources send one row, and not rows that share a key. */
function isOneRow(group: readonly KeyedRow[]): boolean {
  const rows = new Set(
    group.map(({ row: { metadata } }) => {
      const sourceRow = metadata.kind === 'mounted' ? metadata.sourceRow : undefined
      return sourceRow && MountedRow.keyOf(sourceRow.instance)
    }),
  )
  return rows.size === 1 && !rows.has(undefined) && new Set(group.map(({ resource }) => resource)).size > 1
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
