import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { type MountedSite, mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import {
  MATCHED_ROW_SCOPE_DIRECTIONS,
  MasterDataRowSelection,
  type MatchedRowSelection,
} from '#core/model/resources/master-data/row-selection.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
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
          return Result.valueOrUndefined(matchSelection(context, chain.value, selection)) ?? []
        }),
    )
  })
}

export type RowScopeSelectionTargets = {
  readonly ancestor?: { readonly resource: MasterDataResource; readonly site?: MountedSite }
  readonly property?: DomainTypeProperty
}

/** What an authored selection names, also when it cannot be used. */
export function findMatchedRowScopeSelectionTargets(
  context: RowScopeContext,
  { ancestorResourceId, direction, propertyId }: MatchedRowSelection,
): RowScopeSelectionTargets {
  const resource = context.bound.pkg.masterDataResources.get(ancestorResourceId)
  const ancestor = resource && { resource, site: readSite(context, resource) }
  const owner = direction === 'childRefToAncestor' ? readSite(context, context.resource) : ancestor?.site
  return { ancestor, property: owner && mountedSiteEffectiveProperties(owner).byId.get(propertyId) }
}
