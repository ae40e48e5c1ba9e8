/*
 * Takes a resource out of a package together with whatever its deletion plan names. Both removals
 * compute the plan from the package's structure first and apply it afterwards; if planning fails,
 * the `NotFoundError` is passed on and no new package is made.
 */
import { EditablePackage } from '#core/model/packages/editable-package.ts'
import type { NotFoundError } from '#core/values/errors/core-error.ts'
import type { MasterDataResourceId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import {
  type OrphanedUserDataPolicy,
  planMasterDataDeletion,
  planUserDataDeletion,
  type ResourceDeletionPlan,
} from './deletion-plans.ts'

/** With all below the resource. What others refer to stays as it is written, so that people can see it is gone. */
export const removeMasterDataResourceCascade = (
  pkg: EditablePackage,
  resourceId: MasterDataResourceId,
  policy: OrphanedUserDataPolicy,
): Result<EditablePackage, NotFoundError> =>
  Result.map(planMasterDataDeletion(pkg.structure, resourceId, policy), (plan) => withoutPlanned(pkg, plan))

export const removeUserDataResourceCascade = (
  pkg: EditablePackage,
  resourceId: UserDataResourceId,
): Result<EditablePackage, NotFoundError> =>
  Result.map(planUserDataDeletion(pkg.structure, resourceId), (plan) => withoutPlanned(pkg, plan))

/**
 * Both collections are replaced in one call, so no package exists in between that has lost its
 * master data but still holds the user data planned to go with it.
 */
const withoutPlanned = (pkg: EditablePackage, { masterDataIds, userDataIds }: ResourceDeletionPlan): EditablePackage =>
  EditablePackage.withFields(pkg, {
    masterDataResources: pkg.masterDataResources.removeAll(masterDataIds),
    userDataResources: pkg.userDataResources.removeAll(userDataIds),
  })
