/*
 * Turns an edited package or a new package id into a new project, or refuses it with a reason.
 * Both ways end in the same acceptance check, which compares the project before and after and
 * objects only to doubled overlays that the change brought in. An update may skip that check when
 * types and dependencies are untouched; a rename first rewrites all packages, then looks for new
 * dependency circles, and only then asks for acceptance.
 */
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { Package } from '#core/model/packages/package.ts'
import { PackageCollection } from '#core/model/packages/package.ts'
import { renamePackageId } from '#core/model/packages/package-rename.ts'
import type { PackageDependencyCycle } from '#core/model/project/dependency-cycles.ts'
import { type PackageIdRefusal, Project } from '#core/model/project/project.ts'
import type { DuplicateCanonicalOverlay } from '#core/model/project/types/declaration-roots.ts'
import type { ApplicationError, PackageNotEditable } from '#core/values/errors/application-error.ts'
import { ApplicationErrorMapping, toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { NotFoundError } from '#core/values/errors/core-error.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

export type PackageIdRename = { readonly oldId: PackageId; readonly newId: PackageId }

/** The id that a package has after all of them, in their order. */
export const packageIdAfter = (renames: readonly PackageIdRename[], id: PackageId): PackageId =>
  renames.reduce((current, { oldId, newId }) => (current === oldId ? newId : current), id)

export type ProjectEditRefusal = NotFoundError | PackageNotEditable | DuplicateCanonicalOverlay

type PackageRenameRefusal =
  | PackageIdRefusal
  | DuplicateCanonicalOverlay
  /** A package that cannot be rewritten names the old id. */
  | { readonly kind: 'externalReferences'; readonly externalPackageId: PackageId }
  | { readonly kind: 'dependencyCycle'; readonly cycle: PackageDependencyCycle }

/** Refuses a second overlay of one type in a package, unless both were there before. */
export function acceptProjectRevision(
  before: Project,
  after: Project,
  rename?: PackageIdRename,
): Result<Project, DuplicateCanonicalOverlay> {
  // Leads from an id in the new project to the one in the old. Without a rename nothing matches
  // and the id stays as it is.
  const earlierId = (id: PackageId) => (id === rename?.newId ? rename.oldId : id)
  const wasThere = ({ packageId, canonicalType, firstOverlayId, duplicateOverlayId }: DuplicateCanonicalOverlay) => {
    const pkg = before.getPackage(earlierId(packageId))
    if (pkg === undefined) return false
    // The root type may itself lie in the renamed package, so its id is translated as well;
    // otherwise an old pair would look new after a rename.
    const root = { ...canonicalType, packageId: earlierId(canonicalType.packageId) }
    const ids = new Set(before.typeIndex.declarationsOfRoot(pkg, root).map(({ id }) => id))
    // Both overlays must have been there. With Item and Gem before, a pair of Item and Coin counts
    // as new although Item is old.
    return ids.has(firstOverlayId) && ids.has(duplicateOverlayId)
  }
  // All packages are checked, not just the edited one, and the first new duplicate found ends the
  // search.
  for (const pkg of after) {
    const duplicates = after.typeIndex.duplicateCanonicalOverlaysOf(pkg)
    const added = duplicates.find((duplicate) => !wasThere(duplicate))
    if (added !== undefined) return Result.failure(added)
  }
  return Result.success(after)
}

/** Puts an edited package in the place of the one with its id. */
export function updateProjectPackage(
  project: Project,
  packageId: PackageId,
  edit: Package,
): Result<Project, ProjectEditRefusal> {
  if (edit.id !== packageId) return invariantViolation('package update changed package identity')
  const previous = project.getPackage(packageId)
  const edited = project.withUpdatedPackage(edit)
  if (edited.kind === 'failure') return edited
  // Compared by identity, so an edit that only changes other fields, such as the name, skips the
  // check. An equal but newly built collection merely costs the check and does not change the
  // outcome.
  const keepsTypes = edit.domainTypes === previous?.domainTypes && edit.dependencies === previous.dependencies
  return keepsTypes ? edited : acceptProjectRevision(project, edited.value)
}

/** Gives a package of the project folder a new id, wherever the project names the old one. */
export function renameLocalPackage(
  project: Project,
  packageId: PackageId,
  nextPackageId: PackageId,
): Result<Project, PackageRenameRefusal> {
  // Returns the very same project object, before any ground for refusal is looked at.
  if (packageId === nextPackageId) return Result.success(project)
  const refusal = project.localPackageRenameRefusal(packageId, nextPackageId)
  if (refusal !== undefined) return Result.failure(refusal)
  const packages = Result.traverse(project, (pkg): Result<Package, PackageRenameRefusal> => {
    const renamed = renamePackageId(pkg, packageId, nextPackageId)
    const isRewritable = PackageSource.isPersistedInProjectDirectory(pkg.source)
    // A result that is not the same object means that the package named the old id. Only then does
    // it matter whether it can be rewritten, so packages from elsewhere that do not mention the id
    // do not block the rename.
    return renamed.kind === 'success' && renamed.value !== pkg && !isRewritable
      ? Result.failure({ kind: 'externalReferences', externalPackageId: pkg.id })
      : renamed
  })
  if (packages.kind === 'failure') return packages
  // Duplicate ids cannot come from user input at this point, because the refusal check above has
  // already turned down an id that is not free. A failure here is therefore a broken invariant.
  const unique = Result.unwrapInvariant(
    PackageCollection.from(packages.value),
    'a rename onto a free id keeps package ids unique',
  )
  const after = new Project(unique, project.namespacePrefix)
  const rename = { oldId: packageId, newId: nextPackageId }
  // The rename is passed along so that a circle that was there under the old id is not taken for a
  // new one: p1 → p2 → p3 → p1 may become q1 → p2 → p3 → q1.
  const cycle = after.dependencyGraph.cycleClosedSince(project.dependencyGraph, { rename })
  return cycle === undefined
    ? acceptProjectRevision(project, after, rename)
    : Result.failure({ kind: 'dependencyCycle', cycle })
}

/** The refusal at the form field of the new id. */
export function packageRenameRefusalToApplicationError(refusal: PackageRenameRefusal): ApplicationError {
  switch (refusal.kind) {
    case 'externalReferences':
      return ApplicationErrorMapping.typedValidation('packageId', 'packageIdRename.externalReferences', {
        externalPackage: refusal.externalPackageId,
      })
    case 'dependencyCycle':
      return ApplicationErrorMapping.typedValidation('packageId', 'packageIdRename.dependencyCycle', {
        cycle: refusal.cycle.packageIds.join(' → '),
      })
    // The kinds left are the refusals of the id itself and the doubled overlay, which the general
    // mapping covers without a form field being chosen here.
    default:
      return toApplicationError(refusal)
  }
}
