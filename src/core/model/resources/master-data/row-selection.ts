import { RestoreError } from '#core/values/errors/restore-error.ts'
import { DomainTypeId, MasterDataResourceId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/** Which of the two holds the property that refers to the other one. */
export const MATCHED_ROW_SCOPE_DIRECTIONS = ['childRefToAncestor', 'ancestorRefToChild'] as const

export type MatchedRowScopeDirection = (typeof MATCHED_ROW_SCOPE_DIRECTIONS)[number]

/** The rows that a reference connects with the row of an ancestor. */
export type MatchedRowSelection = {
  readonly kind: 'matched'
  readonly ancestorResourceId: MasterDataResourceId
  readonly direction: MatchedRowScopeDirection
  readonly propertyId: PropertyId
}

/** A row of its own for each row of the child type that refers to the mounted one. */
export type FkFanoutRowSelection = {
  readonly kind: 'fkFanout'
  readonly childDomainTypeId: DomainTypeId
  readonly fkPropertyId: PropertyId
}

export type AuthoredRowScope = { readonly kind: 'allRows' } | MatchedRowSelection

/** Which rows of its mount feed a master data resource. */
export type MasterDataRowSelection = AuthoredRowScope | FkFanoutRowSelection

const FIELDS: Readonly<Record<MasterDataRowSelection['kind'], readonly string[]>> = {
  allRows: [],
  matched: ['ancestorResourceId', 'direction', 'propertyId'],
  fkFanout: ['childDomainTypeId', 'fkPropertyId'],
}

export const MasterDataRowSelection = {
  scopeOf: (selection: MasterDataRowSelection | undefined): AuthoredRowScope | undefined =>
    selection?.kind === 'fkFanout' ? undefined : selection,

  fanoutOf: (selection: MasterDataRowSelection | undefined): FkFanoutRowSelection | undefined =>
    selection?.kind === 'fkFanout' ? selection : undefined,

  restore(json: unknown): Result<MasterDataRowSelection, RestoreError> {
    const refusal = RestoreError.unlessTaggedObject(json, 'row selection', FIELDS, 'allRows, matched or fkFanout')
    if (refusal) return refusal
    const fields = RestoreError.fieldsOf(json)
    if (fields.kind === 'allRows') return Result.success({ kind: 'allRows' })
    if (fields.kind === 'matched') return restoreMatched(fields)
    return Result.map(
      Result.combine({
        childDomainTypeId: () => RestoreError.parseAt(['childDomainTypeId'], fields.childDomainTypeId, DomainTypeId),
        fkPropertyId: () => RestoreError.parseAt(['fkPropertyId'], fields.fkPropertyId, PropertyId),
      }),
      (restored) => ({ kind: 'fkFanout', ...restored }),
    )
  },
}

const restoreMatched = ({
  ancestorResourceId,
  direction,
  propertyId,
}: Readonly<Record<string, unknown>>): Result<MatchedRowSelection, RestoreError> =>
  Result.map(
    Result.combine({
      ancestorResourceId: () => RestoreError.parseAt(['ancestorResourceId'], ancestorResourceId, MasterDataResourceId),
      direction: () =>
        RestoreError.oneOfAt(['direction'], direction, MATCHED_ROW_SCOPE_DIRECTIONS, 'matched row direction'),
      propertyId: () => RestoreError.parseAt(['propertyId'], propertyId, PropertyId),
    }),
    (restored) => ({ kind: 'matched', ...restored }),
  )
