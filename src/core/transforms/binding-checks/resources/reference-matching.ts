import type { DomainTypeProperty, EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import type { MountedRow } from '#core/model/instances/mounted-row.ts'
import { PropertyValueRead } from '#core/rows/checks/cell-rules.ts'
import type { ReferenceMatch } from '#core/rows/row-scopes/reference-match.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'

type RefMatchQuestion<Row> = {
  readonly instance: MountedRow
  readonly childProperties: EffectiveProperties
  /** Whether a reference means the type of the candidates. */
  readonly refersToCandidates: (property: DomainTypeProperty) => boolean
  /** The candidates that an id may mean, in their order. */
  readonly candidatesNamed: (refValue: string) => readonly Row[]
  /** Considers this reference alone. */
  readonly explicitRefPropertyId?: PropertyId | undefined
}

/** The candidates that the only reference of a row to their type names. Between two references none is guessed. */
export function resolveRefMatchedCandidates<Row>({
  instance,
  childProperties,
  refersToCandidates,
  candidatesNamed,
  explicitRefPropertyId,
}: RefMatchQuestion<Row>): ReferenceMatch<Row> {
  const explicit = explicitRefPropertyId && childProperties.byId.get(explicitRefPropertyId)
  const considered = explicitRefPropertyId === undefined ? childProperties.ordered : explicit ? [explicit] : []
  const references = considered.filter((property) => property.type.kind === 'ref' && refersToCandidates(property))
  const [reference, ...others] = references
  if (reference === undefined) return { kind: 'noRefProperty' }
  if (others.length > 0) return { kind: 'multipleRefProperties', refPropertyCount: references.length }
  const refValue = PropertyValueRead.effectiveValue(instance, reference.id, childProperties)
  return typeof refValue === 'string'
    ? { kind: 'resolved', refValue, matchedInstances: candidatesNamed(refValue) }
    : { kind: 'refValueMissing', refPropertyName: reference.name }
}
