import {
  AuthoredDomainInstance,
  type InstanceValues,
  OverlayDomainInstance,
} from '#core/model/instances/instance-records.ts'
import { EditablePackage } from '#core/model/packages/editable-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { isStaticList, isStaticObject, type StaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'

/**
 * Changes one value in all rows of a type that the package writes, and in what it changes in rows of others. Null leaves
 * the first without a value, and the others with an emptied one.
 */
export function withChangedValues(
  pkg: EditablePackage,
  type: PackageTypeKey,
  propertyId: PropertyId,
  change: (value: StaticValue) => StaticValue | undefined,
): EditablePackage {
  const changed = (values: InstanceValues, isOwn = false): InstanceValues => {
    const value = values.get(propertyId)
    if (value === undefined) return values
    const next = change(value)
    if (next === value) return values
    if (next !== undefined && !(isOwn && next === null)) return new Map(values).set(propertyId, next)
    return new Map([...values].filter(([id]) => id !== propertyId))
  }
  return EditablePackage.restoreInstanceRows(pkg, {
    rows: Array.from(pkg.authoredInstances.getByType(type), (row) =>
      AuthoredDomainInstance.withValues(row, changed(row.values, true)),
    ),
    removed: [],
    overlays: Array.from(pkg.overlayInstances.getByType(type), (overlay) =>
      OverlayDomainInstance.withOverrides(overlay, changed(overlay.overrides)),
    ),
  })
}

/** The elements of a list with one of their members changed, or of those of lists further down; the path leads to it. */
export function withChangedMember(
  list: StaticValue,
  [memberId, ...further]: readonly PropertyId[],
  change: (value: StaticValue) => StaticValue | undefined,
): StaticValue {
  if (!isStaticList(list) || memberId === undefined) return list
  return list.map((element) => {
    if (!isStaticObject(element)) return element
    const { [memberId]: member, ...others } = element
    if (member === undefined) return element
    const next = further.length === 0 ? change(member) : withChangedMember(member, further, change)
    return next === undefined || next === null ? others : { ...element, [memberId]: next }
  })
}

/** The same for a record or an element by itself. */
export function withChangedMemberOf(
  object: StaticObject,
  path: readonly PropertyId[],
  change: (value: StaticValue) => StaticValue | undefined,
): StaticObject {
  const changed = withChangedMember([object], path, change)
  const [next] = isStaticList(changed) ? changed : []
  return next !== undefined && isStaticObject(next) ? next : object
}
