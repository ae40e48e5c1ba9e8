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
  const candidates = candidatesIn(project, packageId, target.declaringPackageId).candidatesFor(target)
  return RefCandidatePresenter.fromCandidates(candidates).buildOptions(value, { project, language, t })
}

const candidateIndexes = new WeakMap<Project, Map<string, MasterDataRefCandidateIndex>>()

/** A package does not reach the declaring one yet before it has changed rows of it. */
const candidatesIn = (project: Project, packageId: PackageId, declaringId: PackageId): MasterDataRefCandidateIndex =>
  cachedComputeTwoLevel(candidateIndexes, project, `${packageId}/${declaringId}`, () => {
    const [editDraftPkg, sourcePackage] = [packageId, declaringId].map((id) => project.getPackage(id))
    return buildMasterDataRefCandidateIndex({
      project,
      ...(editDraftPkg && { editDraftPkg }),
      ...(sourcePackage && { sourcePackage }),
    })
  })
