/*
 * Gathers a resource with all that its deletion takes along, and can put that collection back
 * later. The gathering has to happen while the package still holds the descendants, because they
 * are looked up there. Putting back works on whatever the package has become since, and relies on
 * the order of the lists, in which parents precede their children.
 */
import { planMasterDataDeletion } from '#core/model/bound-resources/deletion-plans.ts'
import { subtreesOf } from '#core/model/bound-resources/resource-subtrees.ts'
import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import { ParentRef } from '#core/model/references/parent-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { isUserDataResource, type UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { MappableError } from '#core/values/errors/application-error-mapping.ts'
import { Result } from '#core/values/result.ts'
import type { EditedResource } from './edited-fields.ts'

/** A resource with all that goes with it when somebody deletes it, parents first. */
type ResourceSubtree = {
  readonly masterData: readonly MasterDataResource[]
  readonly userData: readonly UserDataResource[]
}

/** As the package holds them, but for the resource itself. */
export function subtreeOf(resource: EditedResource, pkg: Package): ResourceSubtree {
  const { masterDataResources, userDataResources } = pkg
  if (isUserDataResource(resource)) {
    const children = Map.groupBy(userDataResources, ({ parent }) => ParentRef.parentId(parent))
    return { masterData: [], userData: [...subtreesOf([resource], ({ id }) => children.get(id) ?? [])] }
  }
  // The deletion is only planned here, to learn which ids it would take; the package stays as it
  // is.
  const plan = planMasterDataDeletion(pkg.structure, resource.id, 'cascadeDelete')
  // Without a plan the resource stands alone, so its descendants are not part of the result.
  if (plan.kind === 'failure') return { masterData: [resource], userData: [] }
  const { masterDataIds, userDataIds } = plan.value
  // The resource passed in takes the place of the stored one with its id, so its edits are kept.
  // Ids that the package does not hold drop out.
  return {
    masterData: Array.from(masterDataIds).flatMap((id) =>
      id === resource.id ? [resource] : (masterDataResources.get(id) ?? []),
    ),
    userData: Array.from(userDataIds).flatMap((id) => userDataResources.get(id) ?? []),
  }
}

/** Without its parent a resource cannot come back. */
export function canCreateAgain({ parent }: EditedResource, pkg: Package): boolean {
  const parentId: string | undefined = parent.kind === 'root' ? undefined : parent.parentId
  return parentId === undefined || Array.from(pkg.iterateResources()).some(({ id }) => id === parentId)
}

/** What somebody else has put back meanwhile stays as it is. */
export const createAgain =
  ({ masterData, userData }: ResourceSubtree): PackageCommand<undefined, MappableError> =>
  ({ pkg }) => {
    // Carries the edit from step to step; after the first failure the remaining additions are
    // skipped and that failure is returned.
    let edited: Result<EditablePackage, MappableError> = editablePackageFromPackage(pkg)
    for (const resource of masterData) {
      edited = Result.flatMap(edited, (next) =>
        next.masterDataResources.has(resource.id)
          ? Result.success(next)
          : EditablePackage.addMasterDataResource(next, resource),
      )
    }
    // Player data follows the master data because it may be linked to it.
    for (const resource of userData) {
      edited = Result.flatMap(edited, (next) =>
        next.userDataResources.has(resource.id)
          ? Result.success(next)
          : EditablePackage.addUserDataResource(next, resource),
      )
    }
    return Result.map(edited, (edit) => ({ edit, result: undefined }))
  }
