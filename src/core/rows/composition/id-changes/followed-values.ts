import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { mapTypedValues, type TypedValue, typedValuesOf } from '#core/model/project/typed-values.ts'
import { mapIfChanged } from '#core/values/collections/collection.ts'
import { isStaticList, type StaticValue } from '#core/values/json/static-value.ts'
import { DomainTypeInstanceId, type PackageId } from '#core/values/names/identifiers.ts'
import { type InstanceIdChange, idChangeOf, prepareInstanceIdChanges, rowIdKey } from './id-changes.ts'

/** A fixed value that named an id before any row had it. */
export type DanglingValue = {
  readonly packageId: PackageId
  /** Finds the value again as long as nobody edits what holds it. */
  readonly valueKey: string
  readonly refId: string
}

type ValueMoves = {
  readonly project: Project
  readonly reader: Package
  readonly share: {
    readonly follow: readonly InstanceIdChange[]
    readonly vacant: readonly InstanceIdChange[]
    readonly staying: readonly { readonly valueKey?: string; readonly refId: string }[]
  }
}

/** Gives conditions and calls of a package the new ids of the rows that they name. */
export function followInValues({ project, reader, share }: ValueMoves): {
  readonly edit: Package
  readonly dangling: readonly DanglingValue[]
} {
  const changes = prepareInstanceIdChanges(share.follow)
  const vacant = new Set(share.vacant.map(({ type, newId }) => rowIdKey(type, newId)))
  const isConcerned = ({ rowType, value }: TypedValue): boolean =>
    rowType !== undefined &&
    idsIn(value).some((id) => idChangeOf(changes, rowType, id) !== undefined || vacant.has(rowIdKey(rowType, id)))
  // To map the values would compare every condition and call of the package.
  if (!typedValuesOf(reader.id, project).some(isConcerned)) return { edit: reader, dangling: [] }
  const staying = new Set(share.staying.map(({ valueKey, refId }) => `${valueKey}/${refId}`))
  const dangling: DanglingValue[] = []
  const counts = new Map<string, number>()
  const edit = mapTypedValues(reader, project, ({ value, rowType, place }) => {
    if (rowType === undefined) return value
    const placeText = JSON.stringify(place)
    return mapIds(value, (id) => {
      const count = counts.get(placeText) ?? 0
      counts.set(placeText, count + 1)
      const valueKey = `${placeText}/${count}`
      if (vacant.has(rowIdKey(rowType, id))) dangling.push({ packageId: reader.id, valueKey, refId: id })
      return staying.has(`${valueKey}/${id}`) ? id : (idChangeOf(changes, rowType, id)?.newId ?? id)
    })
  })
  return { edit, dangling }
}

/** All ids in a value that names rows. */
export const idsIn = (value: StaticValue): readonly DomainTypeInstanceId[] => {
  const ids: DomainTypeInstanceId[] = []
  mapIds(value, (id) => {
    ids.push(id)
    return id
  })
  return ids
}

/** The value with other ids in the place of its own, be it one or a list. */
export function mapIds(value: StaticValue, map: (id: DomainTypeInstanceId) => DomainTypeInstanceId): StaticValue {
  const mapOne = (one: StaticValue) => (typeof one === 'string' ? map(DomainTypeInstanceId.trusted(one)) : one)
  return isStaticList(value) ? mapIfChanged(value, mapOne) : mapOne(value)
}
