import { absentPropertyValuesOf } from '#core/deploy/rows/views/absent-property-values.ts'
import { editElementSchema, removeElementProperty, removeProperty } from '#core/model/domain-types/domain-type-edits.ts'
import {
  AuthoredDomainInstance,
  type InstanceValues,
  OverlayDomainInstance,
} from '#core/model/instances/instance-records.ts'
import { EditablePackage } from '#core/model/packages/editable-package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { CoreError, type DuplicateError, type NotFoundError } from '#core/values/errors/core-error.ts'
import { isStaticList, isStaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import type { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

export type PropertyToRemove = {
  readonly project: Project
  readonly pkg: EditablePackage
  readonly typeId: DomainTypeId
  /** Down to the list whose elements have the property; absent for a property of the type itself. */
  readonly propertyPath?: readonly [PropertyId, ...PropertyId[]]
  readonly propertyId: PropertyId
}

/** Takes the property out of its type, and its values out of the package's rows unless something still reads them. */
export function removePropertyFromPackage({
  project,
  pkg,
  typeId,
  propertyPath,
  propertyId,
}: PropertyToRemove): Result<EditablePackage, NotFoundError | DuplicateError> {
  const type = pkg.domainTypes.get(typeId)
  if (type === undefined) return Result.failure(CoreError.notFound('DomainType', typeId))
  const edited =
    propertyPath === undefined
      ? removeProperty(type, propertyId)
      : editElementSchema(type, propertyPath, (schema) => removeElementProperty(schema, propertyId))
  return Result.map(
    Result.flatMap(edited, (next) => EditablePackage.updateDomainType(pkg, next)),
    (without) => {
      if (propertyPath === undefined) return withoutOldValues({ project, pkg: without, typeId }, propertyId)
      const [listId, ...further] = propertyPath
      const rowType = project.typeIndex.rowTypeOf({ packageId: pkg.id, domainTypeId: typeId })
      return withChangedValues(without, rowType, listId, (list) =>
        withChangedMember(list, [...further, propertyId], () => undefined),
      )
    },
  )
}

/** Takes values out of the package's rows that no declaration reads any more, or only those of one property. */
export function withoutOldValues(
  { project, pkg, typeId }: Pick<PropertyToRemove, 'project' | 'pkg' | 'typeId'>,
  propertyId?: PropertyId,
): EditablePackage {
  const scope = requirePackageRevision(project, pkg)
  const rowType = scope.project.typeIndex.rowTypeOf({ packageId: pkg.id, domainTypeId: typeId })
  const absent = absentPropertyValuesOf(scope, rowType)
  if (absent.kind === 'sourceUnresolved') return pkg
  return absent.removableProperties
    .filter((id) => propertyId === undefined || id === propertyId)
    .reduce((edited, id) => withChangedValues(edited, rowType, id, () => undefined), pkg)
}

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
