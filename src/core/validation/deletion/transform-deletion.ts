import type { Catalog } from '#core/catalog/catalog.ts'
import type { ActionTransformInUse } from '#core/model/package-sources/package-error.ts'
import { removeActionTransform } from '#core/model/packages/package-edits.ts'
import { usersOutlivingActionTransform } from '#core/model/packages/transform-references.ts'
import { editProjectPackage } from '#core/model/project/edits/project-package-edits.ts'
import type { ProjectEditRefusal } from '#core/model/project/edits/project-revisions.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { CoreError } from '#core/values/errors/core-error.ts'
import type { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type PackageDeletionImpact, packageDeletionImpacts } from './package-impact.ts'
import { concernedPackageIds } from './revisions.ts'

export type ActionTransformDeletionImpact =
  /** Things of its own package use the transform, which cannot be deleted as long as they do. */
  | { readonly kind: 'used'; readonly usedBy: readonly ProblemSubject[] }
  | { readonly kind: 'deletable'; readonly packages: readonly PackageDeletionImpact[] }

export function analyzeActionTransformDeletionImpact({
  project: before,
  catalog,
  packageId,
  transformId,
}: {
  readonly project: Project
  readonly catalog: Catalog
  readonly packageId: PackageId
  readonly transformId: ActionTransformId
}): Result<ActionTransformDeletionImpact, ProjectEditRefusal | ActionTransformInUse> {
  const pkg = before.getPackage(packageId)
  if (pkg === undefined) return Result.failure(CoreError.notFound('Package', packageId))
  const usedBy = usersOutlivingActionTransform(pkg.structure, transformId).map(({ subject }) => subject)
  if (usedBy.length > 0) return Result.success({ kind: 'used', usedBy })
  const removed = editProjectPackage(before, packageId, (editable) => removeActionTransform(editable, transformId))
  return Result.map(removed, (after) => ({
    kind: 'deletable',
    packages: packageDeletionImpacts({ before, after, catalog }, concernedPackageIds(before, packageId)),
  }))
}
