import { stepsBetween } from '#core/editing/bindings/follow-mount.ts'
import { followRows, rowsOf } from '#core/editing/resources/resource-draft.ts'
import { editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import type { ParentRef } from '#core/model/references/parent-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { nextArrayElement } from '#core/model/resources/resource-hierarchy.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { type AddedResource, addWithTransfer } from './add-with-transfer.ts'
import { type IntermediatePlacement, prepareIntermediateParent } from './intermediate-parent.ts'

export type NewMasterDataResource = {
  /** As the dialog has made it, with its id, keys and first values. Only its position in a list is taken here. */
  readonly resource: MasterDataResource
  /** Takes the place of the resource's parent. */
  readonly intermediate?: IntermediatePlacement
  /** Those that it reads without rows of its own. Others may have chosen another type there meanwhile. */
  readonly rowsAbove?: MountPath | undefined
}

type CreatedResource = {
  readonly resource: MasterDataResource
  /** Fields of the parent that keep a value which is no longer sent. */
  readonly staying: readonly string[]
}

/** Nothing is added unless all of it can be. */
export const createMasterDataResource =
  ({ resource, intermediate, rowsAbove }: NewMasterDataResource): PackageCommand<CreatedResource, ApplicationError> =>
  ({ project, pkg, catalog }) => {
    const editable = editablePackageFromPackage(pkg)
    if (editable.kind === 'failure') return Result.failure(toApplicationError(editable.error))
    const { parent } = resource
    const placedParent =
      parent.kind === 'arrayElement'
        ? nextArrayElement(pkg.masterDataResources, parent.parentId, parent.arrayProperty)
        : parent
    const prepared: Result<AddedResource & { readonly parent: ParentRef }, ApplicationError> =
      intermediate === undefined
        ? Result.success({ pkg: editable.value, staying: [], parent: placedParent })
        : prepareIntermediateParent(editable.value, intermediate, catalog)
    return Result.flatMap(prepared, (placed) => {
      const made = { ...resource, parent: placed.parent }
      const bound = requirePackageRevision(project, pkg)
      const child = followRows(made, stepsBetween({ from: rowsAbove, to: rowsOf(made, placed.pkg), bound }))
      return Result.map(addWithTransfer(placed.pkg, child, catalog), (added) => ({
        edit: added.pkg,
        result: {
          resource: added.pkg.masterDataResources.get(child.id) ?? child,
          staying: [...placed.staying, ...added.staying],
        },
      }))
    })
  }
