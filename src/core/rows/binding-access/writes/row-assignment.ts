import { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { DomainTypeProperty, EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import type { Project } from '#core/model/project/project.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { SourceInspection } from '#core/rows/binding-analysis/sources/source-inspection.ts'
import type { SourceProperty, SourcePropertyFailure } from '#core/rows/binding-analysis/sources/source-property.ts'
import { type PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'

/** Into which property of a row a value goes back that a source once took from there. */
export type RowAssignment =
  /** The value is the id of the row that the reference names. */
  | { readonly kind: 'ownReference'; readonly reference: DomainTypeProperty }
  | { readonly kind: 'ownProperty'; readonly propertyId: PropertyId }
  /** Through a reference of the row to itself. */
  | { readonly kind: 'sameRowRead'; readonly propertyId: PropertyId; readonly reference: DomainTypeProperty }
  | {
      readonly kind: 'unassigned'
      readonly issue: SourcePropertyFailure | { readonly kind: UnassignedReason }
      /** Absent when the source leads to no property. */
      readonly sourcePropertyName?: PropertyName
    }

type UnassignedReason = 'targetUnresolvable' | 'referencedRow' | 'differentRoot'

type RowAssignmentQuestion = {
  readonly source: BindingSource
  readonly sourceProperty: SourceInspection
  readonly project: Project
  /** Absent when the rows are not known. */
  readonly rowCoordinate: RowSourceCoordinate | undefined
  readonly rowProperties: EffectiveProperties['byId']
}

export function resolveBindingSourceRowAssignment({
  source,
  sourceProperty,
  project,
  rowCoordinate,
  rowProperties,
}: RowAssignmentQuestion): RowAssignment {
  if (sourceProperty.kind === 'failure') return { kind: 'unassigned', issue: sourceProperty.error }
  const { property, coordinate } = sourceProperty.value
  const unassigned = (kind: UnassignedReason): RowAssignment => ({
    kind: 'unassigned',
    issue: { kind },
    sourcePropertyName: property.name,
  })
  if (rowCoordinate === undefined) return unassigned('targetUnresolvable')
  const propertyId = BindingSource.getPropertyId(source)
  const reference = departureReference(source, sourceProperty.value, rowCoordinate, rowProperties)
  if (reference !== undefined && propertyId === RESERVED_ID) return { kind: 'ownReference', reference }
  if (!RowSourceCoordinate.equals(rowCoordinate, coordinate)) return unassigned('differentRoot')
  if (source.terminal.kind !== 'idRef') return { kind: 'ownProperty', propertyId }
  return reference !== undefined && canNameOwnFixedRow(project, rowCoordinate)
    ? { kind: 'sameRowRead', propertyId, reference }
    : unassigned('referencedRow')
}

/** The only reference of a source, when it leaves from the row itself. Behind a second one stands another row's. */
function departureReference(
  { terminal }: BindingSource,
  { departureCoordinate }: SourceProperty,
  rowCoordinate: RowSourceCoordinate,
  rowProperties: EffectiveProperties['byId'],
): DomainTypeProperty | undefined {
  if (terminal.kind !== 'idRef' || terminal.refChain.length > 1 || departureCoordinate === undefined) return undefined
  if (!RowSourceCoordinate.equals(departureCoordinate, rowCoordinate)) return undefined
  return rowProperties.get(terminal.refChain[0].refPropertyId)
}

/** The only row of a type has a fixed id, so that a reference to the type names the row itself. */
const canNameOwnFixedRow = ({ typeIndex }: Project, rowCoordinate: RowSourceCoordinate): boolean =>
  rowCoordinate.kind === 'ordinary' && typeIndex.typeIdentity(rowCoordinate.type).singleEntry.kind === 'singleEntry'
