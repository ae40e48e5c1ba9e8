/*
 * Walks the rows of a package, its own and those it overrides, and reports keys of nested records
 * that their type does not have. `checkValue` finds the record type behind a value and
 * `checkRecord` looks at the keys, each calling the other as deep as the records go. Messages
 * gather in the one array that `Walk` carries. Scalar values are not judged here.
 */
import {
  type DomainPropertyType,
  type EffectiveProperties,
  elementSchemaOf,
  InlineElementSchema,
} from '#core/model/domain-types/properties/property-tree.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { bindPackage, type RefTargetIdentity, type RefTargetRequest } from '#core/model/project/project-package.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { resolveWriterType } from '#core/rows/composition/writer-views.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { type PackageId, PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'

/** The properties of a record inside a row, and the package to which their references belong. */
type RecordType = {
  readonly properties: EffectiveProperties
  /**
   * Asked for each property, because a type may inherit properties that another package declares.
   */
  readonly packageOf: (propertyId: PropertyId) => PackageId
}

type Walk = {
  readonly row: string
  readonly targetOf: (request: RefTargetRequest) => RefTargetIdentity | undefined
  readonly problems: string[]
}

/**
 * Keys of records inside rows that are no properties there. A script names them by the surface of another package, which
 * may have changed since.
 */
export function instanceValueProblems(pkg: Package, project: Project): readonly string[] {
  const problems: string[] = []
  const targetOf = bindPackage(project, pkg).createRefTargetIdentityLookup()
  const { authoredInstances, overlayInstances } = pkg
  // A type may have both kinds of rows; without `distinct` it would be walked twice and its
  // problems told twice.
  for (const type of PackageTypeKey.distinct([...authoredInstances.types, ...overlayInstances.types])) {
    const writer = resolveWriterType(project, pkg, type)
    if (writer.kind !== 'resolved') continue
    const record = recordTypeOfResolved(writer.resolution.resolved)
    // Only these kinds can hold records. Keys at the top level of a row are not looked at.
    const nested = record.properties.ordered.filter(({ type: { kind } }) => kind === 'list' || kind === 'inline')
    if (nested.length === 0) continue
    const checkValues = (row: string, values: ReadonlyMap<PropertyId, unknown>): void => {
      for (const { id, name, type: valueType } of nested) {
        // An overlay row holds only what it overrides, so an absent property is normal.
        if (!values.has(id)) continue
        checkValue({ row, targetOf, problems }, values.get(id), valueType, record.packageOf(id), name)
      }
    }
    for (const { id, values } of authoredInstances.getByType(type)) checkValues(id, values)
    for (const { sourceInstanceId, overrides } of overlayInstances.getByType(type)) {
      checkValues(sourceInstanceId, overrides)
    }
  }
  return problems
}

const recordTypeOfResolved = ({ effectiveProperties, properties, packageId }: ResolvedType): RecordType => ({
  properties: effectiveProperties,
  // Falls back to the package of the type itself when no declaring type is found.
  packageOf: (id) => properties.getDeclaringType(id)?.packageId ?? packageId,
})

/**
 * `packageId` is the package from which references in `type` are looked up. A value whose form
 * does not fit, such as an object where a list belongs, is passed over.
 */
function checkValue(walk: Walk, value: unknown, type: DomainPropertyType, packageId: PackageId, path: string): void {
  const record = recordTypeOf(walk, type, packageId)
  if (record === undefined) return
  if (type.kind === 'list' && Array.isArray(value)) {
    for (const [index, element] of value.entries()) {
      checkRecord(walk, element, record, path, `element ${index} of ${path} has`)
    }
  }
  if (type.kind === 'inline') checkRecord(walk, value, record, path, `${path} has`)
}

/**
 * A schema at the property itself keeps the package of that property for all its members; a named
 * target type brings its own. Undefined, for scalars and for targets that do not resolve, ends the
 * walk on this branch.
 */
function recordTypeOf({ targetOf }: Walk, type: DomainPropertyType, packageId: PackageId): RecordType | undefined {
  const schema = elementSchemaOf(type)
  if (schema !== undefined) {
    return { properties: InlineElementSchema.effectiveProperties(schema), packageOf: () => packageId }
  }
  const single = type.kind === 'list' ? type.elementType : type
  if (single.kind !== 'inline' || single.targetTypeId === undefined) return undefined
  const target = targetOf({ declaringPackageId: packageId, targetTypeId: single.targetTypeId })
  return target && recordTypeOfResolved(target.resolution.resolved)
}

/** `place` begins the sentence about a key. */
function checkRecord(walk: Walk, record: unknown, type: RecordType, path: string, place: string): void {
  if (!isPlainObject(record)) return
  for (const [key, value] of Object.entries(record)) {
    const property = type.properties.byId.get(PropertyId.trusted(key))
    // The reserved id is refused even if the type should have a property under it.
    if (property === undefined || key === RESERVED_ID) {
      walk.problems.push(`row ${walk.row}: ${place} key ${key}, which is not a property of the element type`)
    } else {
      // Recursion follows the value, so a type that contains itself ends where the record does.
      // The path has names but no indices: a wrong key in the first of the `parts` inside any
      // element of `rewards` is told as element 0 of rewards.parts.
      checkValue(walk, value, property.type, type.packageOf(property.id), `${path}.${property.name}`)
    }
  }
}
