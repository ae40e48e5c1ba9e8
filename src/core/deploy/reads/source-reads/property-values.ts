/*
 * Reads one property of a row for a deploy and yields either a value with its warnings or a
 * warning that says why nothing could be read. A direct terminal is first held against the row it
 * is applied to; after that the cell goes through one sequence: missing or not, reserved id,
 * stored type, then references, whose ids are swapped for those under which rows are sent. The
 * look at deciding cells runs the same sequence for other properties and keeps only the warnings.
 * No state is held here: row, property tree and cell provenance all come from the context.
 */
import { deployMountAt } from '#core/deploy/reads/deploy-mounts.ts'
import type { IdNotNumber, PropertyReadReason, SourceReadWarning } from '#core/deploy/reads/read-warnings.ts'
import type { DirectTerminal } from '#core/model/bindings/binding-source.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { MountedRow } from '#core/model/instances/mounted-row.ts'
import { mountedSiteRowSourceCoordinate } from '#core/model/project/mounted-site.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import { numberOfId } from '#core/rows/binding-analysis/id-numbers.ts'
import { PropertyValueRead } from '#core/rows/checks/cell-rules.ts'
import { referenceReadCell } from '#core/rows/composition/row-provenance.ts'
import type { RowCriteria } from '#core/rows/identity/instance-view.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { type PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { PropertyValue, type StoredValueIssue } from '#core/values/types/property-value.ts'
import { refTargetOf, sentPropertyValue, sentRefValueWarnings } from './sent-reference-warnings.ts'
import {
  NOTHING_READ,
  propertiesOf,
  type SourceReadContext,
  type SourceReadResult,
  unreadBecause,
} from './source-read-context.ts'

/** A property of the row itself. */
export function readDirectPropertyValue(terminal: DirectTerminal, context: SourceReadContext): SourceReadResult {
  const { propertyId } = terminal
  const refusal = ownPropertyRefusal(terminal, context)
  // The refusal must come before the read: a row of another type could hold a property with the
  // same id, and its value would pass for the one meant.
  if (refusal !== undefined) return propertyNotFound(context, propertyId, refusal)
  return readPropertyValue(propertyId, context)
}

/** Why the terminal means no property of the row; the same for all rows of a type. */
export const ownPropertyRefusal = (
  { mountPath }: DirectTerminal,
  context: SourceReadContext,
): PropertyReadReason | undefined =>
  MountPath.typeRoute(mountPath).kind === 'local'
    ? mountMismatchOf(mountPath, context)
    : { reason: 'nonLocalMountPath' }

type MissingValueReason = ReturnType<typeof PropertyValueRead.missingValueReason>

/**
 * The default wording: 'valueMissing' becomes { reason: 'valueMissing' }. Callers that need
 * another shape pass their own function to readPropertyValue.
 */
const reasonItself = (reason: MissingValueReason): PropertyReadReason => ({ reason })

/** What is wrong in the cells that decide whether the row's value for the property counts. */
export function decidingCellWarnings(propertyId: PropertyId, context: SourceReadContext): SourceReadResult['warnings'] {
  const properties = propertiesOf(context)
  const deciding = properties === undefined ? [] : PropertyValueRead.decidingProperties(propertyId, properties)
  // This goes one level deep: readPropertyValue does not look for deciding cells in turn, so
  // properties that decide about each other cannot cause endless recursion.
  return deciding.flatMap(({ id }) => readPropertyValue(id, context).warnings)
}

/** What the row holds. `reasonOf` tells how the lack of a value is called. */
export function readPropertyValue(
  propertyId: PropertyId,
  context: SourceReadContext,
  reasonOf: (reason: MissingValueReason) => PropertyReadReason = reasonItself,
): SourceReadResult {
  const { instance } = context
  const properties = propertiesOf(context)
  const property = properties?.byId.get(propertyId)
  // With a property tree the effective value counts; without one only the raw cell can be asked
  // for.
  const value = properties
    ? PropertyValueRead.effectiveValue(instance, propertyId, properties)
    : instance.getValue(propertyId)
  // Without a definition there is no type to check against, so a value that is present goes out as
  // it is, and null counts as missing just like undefined.
  if (property === undefined || properties === undefined) {
    return value === undefined || value === null
      ? propertyNotFound(context, propertyId, reasonOf('valueMissing'))
      : { value, warnings: [] }
  }
  const isUnset = PropertyValue.isUnsetStoredCell(property.type, value)
  // A normal absence is not reported here. It falls through to the next check, where undefined and
  // null end as nothing read, without a warning.
  if (isUnset && !PropertyValueRead.isAbsenceNormal(property, instance, properties)) {
    return propertyNotFound(context, propertyId, reasonOf(PropertyValueRead.missingValueReason(property)))
  }
  if (value === undefined || value === null) return NOTHING_READ
  // The reserved id leaves before the type checks because its form depends on the field that
  // receives it, not on the type of the property.
  if (propertyId === RESERVED_ID) return readId(value, property, context)
  const ofType = valueTypeWarnings(property, value, context)
  const reference = refTargetOf(context, property)
  if (reference === undefined) return { value, warnings: ofType }
  // Takes the stored value, not the replaced one: the ids are matched as the writer of the cell
  // wrote them.
  const ofReferences = sentRefValueWarnings(property, value, context)
  // A type mismatch does not hold the value back; it is sent together with its warnings, those
  // about the type first.
  return {
    value: sentPropertyValue(value, propertyId, reference, context),
    warnings: ofType.length === 0 ? ofReferences : [...ofType, ...ofReferences],
  }
}

/** Fields of whole numbers take the number for which the id stands. */
function readId(value: StaticValue, property: DomainTypeProperty, context: SourceReadContext): SourceReadResult {
  const { idField } = context
  // Without a known id field the id stays text.
  if (idField === undefined || typeof value !== 'string') return { value, warnings: [] }
  const number = numberOfId(value, idField.type)
  // An id that stands for no number hands on only the warning, not the text, unlike a type
  // mismatch in readPropertyValue, where the value is still returned.
  return number === undefined
    ? unreadBecause(valueMismatch(property, { issue: { kind: 'idNotNumber', ...idField } }, context))
    : { value: number, warnings: [] }
}

export const propertyNotFound = (
  context: SourceReadContext,
  propertyId: PropertyId,
  reason: PropertyReadReason,
): SourceReadResult => {
  // The name may be unknown, since a missing definition is one of the cases that lead here; the
  // key is then left out instead of being set to undefined.
  const propertyName = propertiesOf(context)?.byId.get(propertyId)?.name
  // The fields of the reason are spread flat into the warning, so a mount mismatch adds mountType
  // and instanceType beside reason. Being last, they would replace fields of the same name.
  return unreadBecause({
    kind: 'propertyNotFound',
    instanceId: context.instance.id,
    parameterName: context.parameterName,
    readCell: referenceReadCell(context.cells?.cellProvenance, propertyId),
    propertyId,
    ...(propertyName === undefined ? {} : { propertyName }),
    ...reason,
  })
}

const NO_WARNINGS: readonly SourceReadWarning[] = []

/** Elements are checked member by member, where they are read. */
export function valueTypeWarnings(
  property: DomainTypeProperty,
  value: StaticValue,
  context: CellContext,
): readonly SourceReadWarning[] {
  const { type } = property
  if (PropertyType.isInlineElementList(type)) return []
  // A reference is checked as text, so the check says nothing about whether a row with that id
  // exists; sentRefValueWarnings answers that.
  const issues = PropertyValue.findStoredValueIssues(sentTypeOf(type), value)
  return issues.length === 0 ? NO_WARNINGS : issues.map((found) => valueMismatch(property, found, context))
}

/**
 * Only what a warning needs, so that the type check can be called without a whole read context.
 */
type CellContext = Pick<SourceReadContext, 'instance' | 'parameterName' | 'cells'>

/**
 * The index is compared with undefined, not tested for truth: a fault in the first element keeps
 * elementIndex 0, and readCell then points to that element.
 */
const valueMismatch = (
  { id: propertyId, name: propertyName }: DomainTypeProperty,
  { issue, index }: { readonly issue: StoredValueIssue | IdNotNumber; readonly index?: number },
  { instance, parameterName, cells }: CellContext,
): SourceReadWarning => ({
  kind: 'propertyValueTypeMismatch',
  instanceId: instance.id,
  parameterName,
  readCell: referenceReadCell(cells?.cellProvenance, propertyId, index),
  propertyId,
  propertyName,
  issue,
  ...(index === undefined ? {} : { elementIndex: index }),
})

/** A reference is sent as the id that it holds. */
function sentTypeOf(type: PropertyType): PropertyType {
  const text = PropertyType.primitive('string')
  if (type.kind === 'ref') return text
  // A list of references becomes a list of strings; any other type, lists of other elements
  // included, is returned unchanged.
  return type.kind === 'list' && type.elementType.kind === 'ref' ? { kind: 'list', elementType: text } : type
}

/** The binding means other rows than those of its resource. */
function mountMismatchOf(mountPath: MountPath, context: SourceReadContext): PropertyReadReason | undefined {
  const { instance, instanceResolver } = context
  const { site } = deployMountAt(context, mountPath)
  const expected = site && mountedSiteRowSourceCoordinate(site)
  // A mount without a site or without a row source gives nothing to compare with and counts as no
  // mismatch.
  if (expected === undefined || RowSourceCoordinate.equals(expected, rowSourceOf(instance))) return undefined
  const criteria: RowCriteria = { definitionTypeId: MountPath.typeId(mountPath) }
  return {
    reason: 'mountTypeMismatch',
    mountType: instanceResolver.typeRefFor(criteria),
    instanceType: instanceResolver.typeRefFor({ canonicalType: RowSourceCoordinate.hostType(rowSourceOf(instance)) }),
  }
}

/**
 * Brings both kinds of row into the form in which a mounted site names its source. An inline
 * element is identified by its host type together with its schema, so elements of two hosts do not
 * count as the same source.
 */
const rowSourceOf = (row: MountedRow): RowSourceCoordinate =>
  row.kind === 'authored'
    ? { kind: 'ordinary', type: row.type }
    : { kind: 'inlineElement', hostType: row.host.type, ...row.schema }
