import {
  buildMasterDataRefCandidateIndex,
  type MasterDataRefCandidateIndex,
} from '#core/editing/grid/planning/reference-candidates.ts'
import type { Language } from '#core/messages/language.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { Project } from '#core/model/project/project.ts'
import type { RefTargetRequest } from '#core/model/project/project-package.ts'
import { cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { SearchableOption } from '#ui/kit/fields/option-filter.ts'
import { RefCandidatePresenter } from './ref-candidate-presenter.ts'

type RefOptionsRequest = RefTargetRequest & {
  readonly project: Project
  /** That is edited. */
  readonly packageId: PackageId
  /** What the reference holds now. */
  readonly value: StaticValue | undefined
  readonly language: Language
  readonly t: Translate
}

/** The rows that a reference may name. */
export function referenceOptions({
  project,
  packageId,
  value,
  language,
  t,
  ...target
}: RefOptionsRequest): readonly SearchableOption[] {
  const candidates = candidatesIn(project, packageId).candidatesFor(target)
  return RefCandidatePresenter.fromCandidates(candidates).buildOptions(value, { project, language, t })
}

const candidateIndexes = new WeakMap<Project, Map<PackageId, MasterDataRefCandidateIndex>>()

const candidatesIn = (project: Project, packageId: PackageId): MasterDataRefCandidateIndex =>
  cachedComputeTwoLevel(candidateIndexes, project, packageId, () => {
    const editDraftPkg = project.getPackage(packageId)
    return buildMasterDataRefCandidateIndex({ project, ...(editDraftPkg && { editDraftPkg }) })
  })
