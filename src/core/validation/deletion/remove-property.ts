import { absentPropertyValuesOf } from '#core/deploy/rows/views/absent-property-values.ts'
import { editElementSchema, removeElementProperty, removeProperty } from '#core/model/domain-types/domain-type-edits.ts'
import { EditablePackage } from '#core/model/packages/editable-package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { declaresMember, withChangedRecords, withoutAbsentRecordValues } from '#core/validation/types/record-values.ts'
import { storedRowTypes } from '#core/validation/types/unsent-rows.ts'
import { CoreError, type DuplicateError, type NotFoundError } from '#core/values/errors/core-error.ts'
import type { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { withChangedMember, withChangedMemberOf, withChangedValues } from './changed-values.ts'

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
      const inRecords = withoutMemberInRecords({ project, pkg: without, typeId }, [...(propertyPath ?? []), propertyId])
      const rowType = project.typeIndex.rowTypeOf({ packageId: pkg.id, domainTypeId: typeId })
      if (propertyPath === undefined) return withoutOldCells({ project, pkg: inRecords, rowType }, propertyId)
      const [listId, ...further] = propertyPath
      return withChangedValues(inRecords, rowType, listId, (list) =>
        withChangedMember(list, [...further, propertyId], () => undefined),
      )
    },
  )
}

type TypeOfPackage = Pick<PropertyToRemove, 'project' | 'pkg' | 'typeId'>

type RowsOfPackage = Pick<PropertyToRemove, 'project' | 'pkg'> & { readonly rowType: PackageTypeKey }

/** Rows of any type can hold records of this one. A member that another declaration still has stays. */
function withoutMemberInRecords(
  { project: before, pkg, typeId }: TypeOfPackage,
  path: readonly PropertyId[],
): EditablePackage {
  const { project } = requirePackageRevision(before, pkg)
  const type = project.typeIndex.rowTypeOf({ packageId: pkg.id, domainTypeId: typeId })
  if (path.length === 1 && path.every((id) => declaresMember(project, type, id))) return pkg
  return storedRowTypes({ pkg }).reduce(
    (edited, rowType) =>
      withChangedRecords(edited, rowType, project, (record, recordType) =>
        PackageTypeKey.equals(recordType, type) ? withChangedMemberOf(record, path, () => undefined) : record,
      ),
    pkg,
  )
}

/** Takes values out of the package's rows that no declaration reads any more, also out of the records in them. */
export function withoutOldValues(rows: RowsOfPackage): EditablePackage {
  const pkg = withoutOldCells(rows)
  return withoutAbsentRecordValues(pkg, rows.rowType, requirePackageRevision(rows.project, pkg).project)
}

/** Only values of cells, and of one property if it is given. */
function withoutOldCells({ project, pkg, rowType }: RowsOfPackage, propertyId?: PropertyId): EditablePackage {
  const absent = absentPropertyValuesOf(requirePackageRevision(project, pkg), rowType)
  if (absent.kind === 'sourceUnresolved') return pkg
  return absent.removableProperties
    .filter((id) => propertyId === undefined || id === propertyId)
    .reduce((edited, id) => withChangedValues(edited, rowType, id, () => undefined), pkg)
}
