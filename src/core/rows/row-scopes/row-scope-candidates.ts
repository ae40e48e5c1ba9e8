/*
 * Lists the reference-based row selections that are open to a resource. For each ancestor that
 * supplies a row, it goes through the directions and the `ref` properties of the side that holds
 * the reference, and keeps what `matchSelection` accepts. Nothing is offered for a resource that
 * fans out, has no readable site or has a broken ancestor chain.
 */
import { mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import {
  MATCHED_ROW_SCOPE_DIRECTIONS,
  MasterDataRowSelection,
} from '#core/model/resources/master-data/row-selection.ts'
import { Result } from '#core/values/result.ts'
import {
  ancestorSuppliesRow,
  type MatchedRowScope,
  masterDataAncestorChain,
  matchSelection,
  type RowScopeContext,
  readSite,
} from './matched-row-scope.ts'

/** The selections that an author can choose for a resource, those of the nearest ancestor first. */
export function collectMasterDataRowScopeCandidates(context: RowScopeContext): readonly MatchedRowScope[] {
  const { resource } = context
  const child = readSite(context, resource)
  const chain = masterDataAncestorChain(context)
  const isFanout = MasterDataRowSelection.fanoutOf(resource.rowSelection) !== undefined
  if (isFanout || child === undefined || chain.kind === 'failure') return []
  return chain.value.filter(ancestorSuppliesRow).flatMap((ancestorResource) => {
    const ancestor = readSite(context, ancestorResource)
    if (ancestor === undefined) return []
    return MATCHED_ROW_SCOPE_DIRECTIONS.flatMap((direction) =>
      mountedSiteEffectiveProperties(direction === 'childRefToAncestor' ? child : ancestor)
        .ordered.filter(({ type }) => type.kind === 'ref')
        .flatMap(({ id: propertyId }) => {
          const selection = { kind: 'matched', ancestorResourceId: ancestorResource.id, direction, propertyId } as const
          // A selection that does not match is dropped without its issue, because `flatMap`
          // removes the empty array; a property that refers to some other type must not end the
          // search.
          return Result.valueOrUndefined(matchSelection(context, chain.value, selection)) ?? []
        }),
    )
  })
}
