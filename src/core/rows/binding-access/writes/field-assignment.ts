import { type EzPropertyPathIssue, resolveEzPropertyPath } from '#core/catalog/bind/ez-property-path.ts'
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
import { type DescribedModel, judgeWithLoader, type LoaderModel } from '#core/rows/binding-access/loader-model.ts'
import {
  type ResolvedCatalogField,
  resolveCatalogPropertyType,
} from '#core/rows/binding-analysis/catalog-field-type.ts'
import { mountScopeShapeOf } from '#core/rows/binding-analysis/sources/mount-shape.ts'
import {
  type BindingConversion,
  type BindingTypeGrade,
  FIELD_DIRECTIONS,
} from '#core/rows/binding-analysis/type-grade.ts'
import { gradeCatalogBindingAt } from '#core/rows/binding-analysis/type-grading.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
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
    (described) => property === undefined || fieldReadBack(described, parameterName, property, mode).kind !== 'read',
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

/** What becomes of a field whose value a binding took from a property. */
export type FieldReadBack =
  | {
      readonly kind: 'read'
      /** From the loaded record on. */
      readonly path: readonly KvxPropertyName[]
      readonly field: ResolvedCatalogField
      readonly conversion: BindingConversion
    }
  /** Keys are sent to find a record, never read back from it. */
  | { readonly kind: 'key' }
  | { readonly kind: 'notInRecord'; readonly issue: EzPropertyPathIssue }
  | { readonly kind: 'notInCatalog' }
  | { readonly kind: 'typeDiffers'; readonly field: ResolvedCatalogField; readonly grade: BindingTypeGrade }

export function fieldReadBack(
  { model, catalog }: Pick<DescribedModel, 'model' | 'catalog'>,
  parameterPath: BindingParameterPath,
  { type: propertyType }: DomainTypeProperty,
  mode: SchemaMode,
): FieldReadBack {
  const isKey = model.keyChain.fieldNames.some((name) => name === String(parameterPath))
  // Nothing is found by the key of a record that only lies in another one.
  if (isKey && catalog.bind.getLoaderSurfaceForModel(model)?.standalone) return { kind: 'key' }
  const path = resolveEzPropertyPath(model, parameterPath, catalog)
  if (path.kind === 'failure') return { kind: 'notInRecord', issue: path.error }
  const field = resolveCatalogPropertyType({ catalog, model, mode, parameterPath })
  if (field.kind === 'failure') return { kind: 'notInCatalog' }
  const flow = { direction: FIELD_DIRECTIONS[mode] }
  const grade = gradeCatalogBindingAt({ ...field.value, propertyType, flow })
  return grade.kind === 'usable'
    ? { kind: 'read', path: path.value, field: field.value, conversion: grade.conversion }
    : { kind: 'typeDiffers', field: field.value, grade }
}
