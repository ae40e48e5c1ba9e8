/*
 * Gathers the rows that a reference may name from the edited package and the package that owns the
 * rows. The builder settles once which of the two are searched, and the index then keeps one list
 * for each pair of declaring package and target type. It answers for the project it was built
 * with, so a changed project needs a new index.
 */
import type { AuthoredDomainInstance } from '#core/model/instances/instance-records.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { RefTargetRequest } from '#core/model/project/project-package.ts'
import { visibleReferenceTargets } from '#core/rows/identity/references/visible-targets.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'

export type RefCandidate = Pick<AuthoredDomainInstance, 'id' | 'type' | 'values'>

export type MasterDataRefCandidateIndex = {
  readonly candidatesFor: (reference: RefTargetRequest) => readonly RefCandidate[]
}

type CandidateSources = {
  readonly project: Project
  /** That is edited. */
  readonly editDraftPkg?: Package
  /** That owns the rows. */
  readonly sourcePackage?: Package
}

const NO_CANDIDATES: readonly RefCandidate[] = []

/** The rows that references of a table may name; each type is looked up when it is first asked for. */
export function buildMasterDataRefCandidateIndex({
  project,
  editDraftPkg,
  sourcePackage,
}: CandidateSources): MasterDataRefCandidateIndex {
  // A draft that has the source package in its closure is searched alone. Without a draft this is
  // false, and the source package is searched by itself.
  const isReached =
    editDraftPkg !== undefined &&
    (sourcePackage === undefined || project.dependencyGraph.closureIncludes(editDraftPkg, sourcePackage.id))
  const searched = [editDraftPkg, isReached ? undefined : sourcePackage].filter((pkg) => pkg !== undefined)
  const known = new Map<string, readonly RefCandidate[]>()
  return {
    candidatesFor: (reference) =>
      cachedCompute(known, `${reference.declaringPackageId}/${reference.targetTypeId}`, () => {
        // The draft is searched first, so its row wins where both packages offer the same id.
        const rows = new Map<DomainTypeInstanceId, RefCandidate>()
        for (const pkg of searched) {
          const targets = visibleReferenceTargets({ pkg, project, view: 'package', ...reference })
          for (const row of targets.candidateRows()) if (!rows.has(row.id)) rows.set(row.id, row)
        }
        return rows.size === 0 ? NO_CANDIDATES : [...rows.values()]
      }),
  }
}
