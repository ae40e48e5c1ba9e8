import type { Catalog } from '#core/catalog/catalog.ts'
import { type EditOutcome, judgeMasterDataEdit } from '#core/editing/resources/judge-edit.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { MasterDataFault } from '#core/transforms/saving/master-data-errors.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { Result } from '#core/values/result.ts'
import { createMasterDataResource, type NewMasterDataResource } from './create-resource.ts'

/** What a save would say to the resource at its place. The command itself refuses no findings, because it may run again. */
export function judgeNewResource(
  created: NewMasterDataResource,
  scope: { readonly project: Project; readonly pkg: Package; readonly catalog: Catalog },
): Result<EditOutcome<MasterDataFault>, ApplicationError> {
  return Result.map(createMasterDataResource(created)(scope), (value) => {
    const pkg = 'edit' in value ? value.edit : scope.pkg
    return judgeMasterDataEdit({ ...scope, pkg, edited: value.result.resource })
  })
}
