import type { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { type AncestorRowRule, ancestorRowRule } from '#core/rows/row-scopes/ancestor-row-rule.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'

const rules = new WeakChainCache<AncestorRowRule>()

/** How the rows of two resources pair. It follows from no row, so that it is asked once for all of them. */
export const rowRuleBetween = (
  { bound, catalog = invariantViolation('rows are deployed without a catalog') }: PackageReadScope,
  child: MasterDataResource,
  ancestor: MasterDataResource,
): AncestorRowRule =>
  cachedComputeWeakChain(rules, [bound.project.structure, catalog, child, ancestor], bound.pkg.id, () =>
    ancestorRowRule({ childId: child.id, ancestorId: ancestor.id, bound, catalog }),
  )
