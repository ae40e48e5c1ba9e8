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
import { rowSending } from './row-sending.ts'

const ROW_FACTS: RowFacts = { checksDraftModelRowMember, rowSending }

/** What is wrong with the master data of a package. Editors, checks and the deployment all ask here. */
export const packageMasterDataAnalysis = (scope: Omit<ResourceQuestion, 'resource'>): PackageMasterDataAnalysis =>
  computePackageMasterDataAnalysis(scope, ROW_FACTS)

/** For a draft, which stands among the stored resources of the package. */
export const analyzeMasterDataResourceCandidate = (question: ResourceQuestion): ResourceAnalysis =>
  analyzeMasterDataResource(question, ROW_FACTS)
