import type { Catalog } from '#core/catalog/catalog.ts'
import type { OrphanedUserDataPolicy } from '#core/model/bound-resources/deletion-plans.ts'
import {
  removeMasterDataResourceCascade,
  removeUserDataResourceCascade,
} from '#core/model/bound-resources/resource-removal.ts'
import type { EditablePackage } from '#core/model/packages/editable-package.ts'
import { editProjectPackage } from '#core/model/project/edits/project-package-edits.ts'
import type { ProjectEditRefusal } from '#core/model/project/edits/project-revisions.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { NotFoundError } from '#core/values/errors/core-error.ts'
import type { MasterDataResourceId, PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type PackageDeletionImpact, packageDeletionImpacts } from './package-impact.ts'
import { concernedPackageIds } from './revisions.ts'

export type DeletedResource =
  | {
      readonly kind: 'masterData'
      readonly resourceId: MasterDataResourceId
      readonly orphanedUserDataPolicy: OrphanedUserDataPolicy
    }
  | { readonly kind: 'userData'; readonly resourceId: UserDataResourceId }

export type ResourceDeletionImpact = {
  /** With all below the resource that goes with it. */
  readonly deletedMasterDataResourceIds: readonly MasterDataResourceId[]
  readonly deletedUserDataResourceIds: readonly UserDataResourceId[]
  /** The package of the resource, then those that build on it. */
  readonly packages: readonly PackageDeletionImpact[]
}

export const analyzeResourceDeletionImpact = ({
  project: before,
  catalog,
  packageId,
  target,
}: {
  readonly project: Project
  readonly catalog: Catalog
  readonly packageId: PackageId
  readonly target: DeletedResource
}): Result<ResourceDeletionImpact, ProjectEditRefusal> =>
  Result.map(
    editProjectPackage(before, packageId, (pkg) => removeResource(pkg, target)),
    (after) => {
      const { masterDataResources, userDataResources } = requirePackage(before, packageId).pkg
      const { pkg: now } = requirePackage(after, packageId)
      return {
        deletedMasterDataResourceIds: [...masterDataResources.keys()].filter((id) => !now.masterDataResources.has(id)),
        deletedUserDataResourceIds: [...userDataResources.keys()].filter((id) => !now.userDataResources.has(id)),
        packages: packageDeletionImpacts({ before, after, catalog }, concernedPackageIds(before, packageId)),
      }
    },
  )

/** With all that stands below it. */
export const removeResource = (
  pkg: EditablePackage,
  target: DeletedResource,
): Result<EditablePackage, NotFoundError> =>
  target.kind === 'masterData'
    ? removeMasterDataResourceCascade(pkg, target.resourceId, target.orphanedUserDataPolicy)
    : removeUserDataResourceCascade(pkg, target.resourceId)
