import { type DomainPropertyType, elementSchemaOf } from '#core/model/domain-types/properties/property-tree.ts'
import type { EditablePackage } from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { withChangedValues } from '#core/validation/deletion/changed-values.ts'
import { mapIfChanged } from '#core/values/collections/collection.ts'
import { cachedComputeTwoLevel, entryOf } from '#core/values/collections/identity-cache.ts'
import { isStaticList, isStaticObject, type StaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import { type DomainTypeInstanceId, type PackageId, PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import { storedRowTypes } from './unsent-rows.ts'

/** The type of a property, read as the package does that declares it. */
type DeclaredType = { readonly type: DomainPropertyType; readonly packageId: PackageId }

type TypesById = ReadonlyMap<PropertyId, DeclaredType>

/** A record of a type, as a value inside a row; gives the same object when nothing in it changes. */
type ChangeOfRecord = (record: StaticObject, type: PackageTypeKey) => StaticObject

const declaredTypes = new WeakMap<ProjectStructure, Map<string, TypesById>>()

/** Those of all packages, which together make up the type. */
const declaredTypesOf = (project: Project, type: PackageTypeKey): TypesById =>
  cachedComputeTwoLevel(declaredTypes, project.structure, PackageTypeKey.toKeyString(type), () => {
    const declarations = project.typeIndex.declarationsOfCanonicalType(type)
    return new Map(
      declarations.flatMap(({ pkg, domainType }) =>
        domainType.declared.toArray().map(({ id, type: own }) => [id, { type: own, packageId: pkg.id }] as const),
      ),
    )
  })

/** Whether records of the type may have the value, whichever package describes it. */
export const declaresMember = (project: Project, type: PackageTypeKey, propertyId: PropertyId): boolean =>
  declaredTypesOf(project, type).has(propertyId)

/** Whether values of the type may hold records, themselves or in the elements of their lists. */
function holdsRecords(type: DomainPropertyType): boolean {
  const element = type.kind === 'list' ? type.elementType : type
  if (element.kind === 'inline') return true
  return elementSchemaOf(type)?.declared.some((member) => holdsRecords(member.type)) === true
}

/** Changes the records in the rows of a type that the package writes, also those that stand in others. */
export const withChangedRecords = (
  pkg: EditablePackage,
  rowType: PackageTypeKey,
  project: Project,
  change: ChangeOfRecord,
): EditablePackage =>
  Array.from(declaredTypesOf(project, rowType))
    .filter(([, { type }]) => holdsRecords(type))
    .reduce(
      (edited, [propertyId, declared]) =>
        withChangedValues(edited, rowType, propertyId, (value) => inValue(value, declared, project, change)),
      pkg,
    )

function inValue(
  value: StaticValue,
  { type, packageId }: DeclaredType,
  project: Project,
  change: ChangeOfRecord,
): StaticValue {
  const element = type.kind === 'list' ? type.elementType : type
  if (element.kind === 'inline') {
    const pkg = project.getPackage(packageId)
    const target = pkg && element.targetTypeId && project.typeIndex.canonicalType(pkg, element.targetTypeId)
    if (target === undefined) return value
    const members = declaredTypesOf(project, target)
    return inObjects(value, (record) =>
      change(
        inMembers(record, (id) => members.get(id), project, change),
        target,
      ),
    )
  }
  const schema = elementSchemaOf(type)
  if (schema === undefined || !holdsRecords(type)) return value
  const memberOf = (id: PropertyId): DeclaredType | undefined => {
    const member = schema.declared.get(id)
    return member && { type: member.type, packageId }
  }
  return inObjects(value, (object) => inMembers(object, memberOf, project, change))
}

const inObjects = (value: StaticValue, change: (object: StaticObject) => StaticObject): StaticValue => {
  if (isStaticList(value)) return mapIfChanged(value, (item) => inObjects(item, change))
  return isStaticObject(value) ? change(value) : value
}

function inMembers(
  object: StaticObject,
  memberOf: (id: PropertyId) => DeclaredType | undefined,
  project: Project,
  change: ChangeOfRecord,
): StaticObject {
  const changed = Object.entries(object).flatMap(([key, value]): [string, StaticValue][] => {
    const member = memberOf(PropertyId.trusted(key))
    const next = member === undefined ? value : inValue(value, member, project, change)
    return next === value ? [] : [[key, next]]
  })
  return changed.length === 0 ? object : { ...object, ...Object.fromEntries(changed) }
}

type Rows = { readonly pkg: Package; readonly project: Project }

/** Tells of each record in the rows of a type, with the values of the row. */
function visitRecords(
  { pkg, project }: Rows,
  rowType: PackageTypeKey,
  visit: (record: StaticObject, type: PackageTypeKey, rowId: DomainTypeInstanceId) => void,
): void {
  const holding = Array.from(declaredTypesOf(project, rowType)).filter(([, { type }]) => holdsRecords(type))
  if (holding.length === 0) return
  const rows = [
    ...Array.from(pkg.authoredInstances.getByType(rowType), ({ id, values }) => ({ id, values })),
    ...Array.from(pkg.overlayInstances.getByType(rowType), ({ sourceInstanceId: id, overrides }) => ({
      id,
      values: overrides,
    })),
  ]
  for (const { id, values } of rows) {
    const note: ChangeOfRecord = (record, type) => {
      visit(record, type, id)
      return record
    }
    for (const [propertyId, declared] of holding) {
      const value = values.get(propertyId)
      if (value !== undefined) inValue(value, declared, project, note)
    }
  }
}

/** Values in records that no declaration of their type describes any more, with the rows that have them. */
export function absentRecordValues(
  rows: Rows,
  rowType: PackageTypeKey,
): ReadonlyMap<PropertyId, ReadonlySet<DomainTypeInstanceId>> {
  const { project } = rows
  const found = new Map<PropertyId, Set<DomainTypeInstanceId>>()
  visitRecords(rows, rowType, (record, type, rowId) => {
    for (const id of absentMembersOf(record, type, project)) entryOf(found, id, () => new Set()).add(rowId)
  })
  return found.size === 0 || hasBrokenSources(project) ? new Map() : found
}

/** How many rows of a package have such a record. */
export const countRowsWithRecord = (
  rows: Rows,
  isMeant: (record: StaticObject, type: PackageTypeKey) => boolean,
): number =>
  storedRowTypes(rows).reduce((count, rowType) => {
    const found = new Set<DomainTypeInstanceId>()
    visitRecords(rows, rowType, (record, type, rowId) => isMeant(record, type) && found.add(rowId))
    return count + found.size
  }, 0)

/** The package without them. */
export const withoutAbsentRecordValues = (
  pkg: EditablePackage,
  rowType: PackageTypeKey,
  project: Project,
): EditablePackage =>
  hasBrokenSources(project)
    ? pkg
    : withChangedRecords(pkg, rowType, project, (record, type) => {
        const absent: ReadonlySet<string> = new Set(absentMembersOf(record, type, project))
        return absent.size === 0
          ? record
          : Object.fromEntries(Object.entries(record).filter(([key]) => !absent.has(key)))
      })

const absentMembersOf = (record: StaticObject, type: PackageTypeKey, project: Project): readonly PropertyId[] => {
  const declared = declaredTypesOf(project, type)
  return Object.keys(record)
    .map((key) => PropertyId.trusted(key))
    .filter((id) => id !== RESERVED_ID && !declared.has(id))
}

/** A declaration whose source is broken could describe what the others don't. */
const hasBrokenSources = (project: Project): boolean =>
  Array.from(project).some((pkg) =>
    Array.from(project.typeIndex.resolvedTypesInPackage(pkg).values()).some(
      ({ canonicalType }) => canonicalType === undefined,
    ),
  )
