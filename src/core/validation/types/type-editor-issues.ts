import type { DomainTypeStructuralError } from '#core/model/domain-types/domain-type-error.ts'
import { lacksPlaceForKey } from '#core/validation/deployment/built-fault.ts'
import type { Fault, Finding } from '#core/validation/packages/findings.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { assertNever, invariantViolation } from '#core/values/invariant.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { TypeIssue } from './type-issues.ts'

/** The parts of a type's page, each of which tells what is wrong in it. */
export type TypeEditorPart = 'source' | 'properties' | 'identity' | 'delegatedActions' | 'rows'

export type TypeEditIssues = {
  readonly byPart: Readonly<Record<TypeEditorPart, readonly Finding[]>>
  /** Those of `properties` that one property can end. */
  readonly byProperty: ReadonlyMap<PropertyId, readonly Finding[]>
}

/** Sorts the findings of a type to the controls by which they are mended. */
export function composeTypeEditIssues(findings: readonly Finding[]): TypeEditIssues {
  const byPart: Record<TypeEditorPart, Finding[]> = {
    source: [],
    properties: [],
    identity: [],
    delegatedActions: [],
    rows: [],
  }
  const byProperty = new Map<PropertyId, Finding[]>()
  for (const finding of findings) {
    const part = partOf(finding)
    byPart[part].push(finding)
    const [propertyId] = part === 'properties' ? propertyPathOf(finding) : []
    if (propertyId !== undefined) entryOf(byProperty, propertyId, () => []).push(finding)
  }
  return { byPart, byProperty }
}

const PART_OF_ISSUE: Readonly<Record<Exclude<TypeIssue['kind'], 'authoredTypeInvalid'>, TypeEditorPart>> = {
  assetDeliveryInlineRefused: 'properties',
  assetDeliveryInlineUnrepresentable: 'properties',
  canonicalCompositionDisabled: 'source',
  compositeKeyContested: 'identity',
  compositeKeyUnresolvable: 'identity',
  delegatedActionBlocking: 'delegatedActions',
  delegatedActionContested: 'delegatedActions',
  inlineElementDelegatedActionBlocking: 'properties',
  inlineElementSchemaInvalid: 'properties',
  orderPropertyMissing: 'identity',
  overlayInstanceOrphaned: 'rows',
  overlayOnSuppressedRow: 'rows',
  overlayOutsideDependencies: 'rows',
  overlayRowUnmatched: 'rows',
  overlaySourceUnresolved: 'source',
  projectIdentityModeConflict: 'identity',
  propertyIdConflict: 'properties',
  propertyNameReserved: 'properties',
  rowCompositionConflicts: 'rows',
  typeNameReserved: 'identity',
  valuesOfAbsentMembers: 'properties',
  valuesOfAbsentProperties: 'properties',
}

const PART_OF_ERROR: Readonly<Record<DomainTypeStructuralError['code'], TypeEditorPart>> = {
  compositeKeyMemberHintUnsupported: 'identity',
  duplicatePropertyId: 'properties',
  duplicatePropertyName: 'properties',
  elementKeyMemberHintNotMasterData: 'properties',
  elementPropertyHintUnsupported: 'properties',
  identityKeyDuplicateMember: 'identity',
  identityKeyMemberTypeUnsupported: 'identity',
  identityKeyReservedIdMember: 'identity',
  identityKeyUnknownMember: 'identity',
  identityModeConflict: 'identity',
  inlineElementHintUnsupported: 'properties',
  inlineListHintUnsupported: 'properties',
  inlineMasterDataScalarUnsupported: 'properties',
  inlineNamedMasterDataUnsupported: 'properties',
  localizedStringRequiresAssetDelivery: 'properties',
  reservedPropertyName: 'properties',
}

function partOf({ family, source }: Finding): TypeEditorPart {
  switch (family) {
    case 'typeIssue': {
      if (source.kind !== 'authoredTypeInvalid') return PART_OF_ISSUE[source.kind]
      return 'code' in source.error ? PART_OF_ERROR[source.error.code] : 'source'
    }
    case 'typeDefinition':
    case 'unboundHint':
    case 'fixedValue':
      return 'properties'
    case 'cell':
      return 'rows'
    case 'generation':
      if (source.inside !== undefined) return 'properties'
      return source.error?.kind === 'validationError' && source.error.code === 'codegen.compositeKeyMemberUnresolvable'
        ? 'identity'
        : 'source'
    // What only a deployment finds in a type has no control of its own.
    case 'package':
      return 'source'
    case 'deployment':
      if (lacksPlaceForKey(source.cause)) return 'identity'
      return source.rowPlaces.length > 0 ? 'rows' : 'source'
    case 'actionTransform':
    case 'masterData':
    case 'resourceTree':
    case 'uiComponent':
    case 'userData':
      return invariantViolation(`Invariant violation: a type has no findings of the family ${family}`)
    default:
      return assertNever(family)
  }
}

/** What one property of the elements in a list can end, by that property. The path leads from the type to the list. */
export function findingsInElements(
  findings: readonly Finding[],
  listPath: readonly PropertyId[],
): ReadonlyMap<PropertyId, readonly Finding[]> {
  const byProperty = new Map<PropertyId, Finding[]>()
  for (const finding of findings) {
    const path = propertyPathOf(finding)
    const propertyId = path[listPath.length]
    const isInside = listPath.every((id, index) => id === path[index])
    if (isInside && propertyId !== undefined) entryOf(byProperty, propertyId, () => []).push(finding)
  }
  return byProperty
}

/** From the type down to the property that is meant; empty for what several properties do together. */
export function propertyPathOf({ family, source }: Fault): readonly PropertyId[] {
  if (family === 'typeDefinition') {
    const members = 'memberPath' in source ? (source.memberPath ?? []) : []
    return [source.propertyId, ...members.map(({ propertyId }) => propertyId)]
  }
  if (family === 'fixedValue') return source.propertyPath.map(({ propertyId }) => propertyId)
  if (family === 'unboundHint') return [...source.lists, source].map(({ propertyId }) => propertyId)
  if (family === 'generation')
    return source.inside?.kind === 'property' ? source.inside.path.map(({ propertyId }) => propertyId) : []
  if (family !== 'typeIssue') return []
  if ('propertyPath' in source) return source.propertyPath
  const propertyId = propertyOfIssue(source)
  return propertyId === undefined ? [] : [propertyId]
}

function propertyOfIssue(issue: TypeIssue): PropertyId | undefined {
  switch (issue.kind) {
    case 'authoredTypeInvalid':
      return 'propertyId' in issue.error ? issue.error.propertyId : undefined
    case 'propertyIdConflict':
      return issue.diagnostic.propertyId
    default:
      return 'propertyId' in issue ? issue.propertyId : undefined
  }
}
