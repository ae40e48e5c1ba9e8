import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { SchemaMode } from '#core/catalog/schema/schema-resolution.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { type MountedSite, mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import {
  type BindingWriter,
  type ResourceBindingRead,
  ResourceBindingWrite,
  type WriteLocation,
} from '#core/rows/binding-access/access-records.ts'
import {
  type DescribedModel,
  ezRefuses,
  judgeWithLoader,
  type LoaderModel,
} from '#core/rows/binding-access/loader-model.ts'
import { resolveCatalogPropertyType } from '#core/rows/binding-analysis/catalog-field-type.ts'
import { mountScopeShapeOf } from '#core/rows/binding-analysis/sources/mount-shape.ts'
import { FIELD_DIRECTIONS } from '#core/rows/binding-analysis/type-grade.ts'
import { gradeCatalogBindingAt } from '#core/rows/binding-analysis/type-grading.ts'
import { type PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { type RowAssignment, resolveBindingSourceRowAssignment } from './row-assignment.ts'

type AssignedRow = {
  readonly bound: ProjectPackage
  readonly location: WriteLocation
  readonly site: MountedSite
  readonly loader: LoaderModel
  /** Whose fields are read back. */
  readonly mode: SchemaMode
}

/** The write by which the value of a field returns to the property that a binding took it from. */
export function fieldAssignmentWrite(
  writer: BindingWriter,
  { source, sourceProperty, parameterName }: ResourceBindingRead,
  { bound, location, site, loader, mode }: AssignedRow,
): ResourceBindingWrite {
  const properties = mountedSiteEffectiveProperties(site).byId
  const assignment = resolveBindingSourceRowAssignment({
    source,
    sourceProperty,
    project: bound.project,
    rowCoordinate: mountScopeShapeOf(site)?.coordinate,
    rowProperties: properties,
  })
  const assignedId = assignedPropertyId(assignment)
  const property = assignedId && properties.get(assignedId)
  const verdict = judgeWithLoader(
    property !== undefined && isAssignable(property),
    loader,
    (described) => property === undefined || !isReadBack(described, parameterName, property, mode),
  )
  const propertyId = assignedId ?? BindingSource.getPropertyId(source)
  return ResourceBindingWrite.writeOf({ writer, location, propertyId }, verdict, site)
}

/** Nothing when the value belongs into no property of the row. */
function assignedPropertyId(assignment: RowAssignment): PropertyId | undefined {
  if (assignment.kind === 'unassigned') return undefined
  return assignment.kind === 'ownReference' ? assignment.reference.id : assignment.propertyId
}

/** The id of a row is settled before its values are read, and lists of records are filled by decoders. */
export const isAssignable = ({ id, type }: DomainTypeProperty): boolean =>
  id !== RESERVED_ID && !(type.kind === 'list' && ['inline', 'inlineElement'].includes(type.elementType.kind))

/** Keys are sent to find a record, never read back from it. */
function isReadBack(
  described: DescribedModel,
  parameterPath: BindingParameterPath,
  { type: propertyType }: DomainTypeProperty,
  mode: SchemaMode,
): boolean {
  const { model, catalog } = described
  if (isKeyField(model, parameterPath) || ezRefuses(described, parameterPath)) {
    return false
  }
  const field = resolveCatalogPropertyType({ catalog, model, mode, parameterPath })
  if (field.kind === 'failure') return false
  const flow = { direction: FIELD_DIRECTIONS[mode] }
  return gradeCatalogBindingAt({ ...field.value, propertyType, flow }).kind === 'usable'
}

const isKeyField = ({ keyChain }: ModelCatalog, parameterPath: string): boolean =>
  keyChain.fieldNames.some((name) => name === parameterPath)
