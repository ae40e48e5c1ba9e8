import { requirePackageRevision } from '#core/model/project/project-package.ts'
import {
  computePackageMasterDataAnalysis,
  type PackageMasterDataAnalysis,
} from '#core/transforms/binding-checks/analysis/package-analysis.ts'
import {
  analyzeMasterDataResource,
  type ResourceAnalysis,
  type RowFacts,
} from '#core/transforms/binding-checks/analysis/resource-analysis.ts'
import type { ResourceQuestion } from '#core/transforms/binding-checks/resources/resource-facts.ts'
import { checksDraftModelRowMember } from '#core/transforms/resource-facts/field-sources/model-row-members.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { rowsReachedByMasterData } from './mapping/reached-rows.ts'
import { rowSending } from './row-sending.ts'

const ROW_FACTS: RowFacts = { checksDraftModelRowMember, rowSending }

const analyses = new WeakChainCache<PackageMasterDataAnalysis>()

/**
 * What is wrong with the master data of a package. Editors, checks and the deployment all ask here. It outlives edits of
 * rows that the master data cannot reach.
 */
export function packageMasterDataAnalysis(scope: Omit<ResourceQuestion, 'resource'>): PackageMasterDataAnalysis {
  const bound = requirePackageRevision(scope.project, scope.pkg)
  const inputs = [bound.project.structure, scope.catalog, rowsReachedByMasterData(bound)]
  return cachedComputeWeakChain(analyses, inputs, bound.pkg.id, () =>
    computePackageMasterDataAnalysis(scope, ROW_FACTS),
  )
}

/** For a draft, which stands among the stored resources of the package. */
export const analyzeMasterDataResourceCandidate = (question: ResourceQuestion): ResourceAnalysis =>
  analyzeMasterDataResource(question, ROW_FACTS)
