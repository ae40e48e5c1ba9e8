import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { ApplicationError } from '#core/values/errors/application-error.ts'
import { ADAPTER_ERROR_CODES, DisplayError } from '#core/values/errors/display-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { PROJECT_NOT_LOADED } from '#ui/shell/workspace/store-mutation-error.ts'

type PackageReadContext = { readonly project: Project; readonly pkg: Package }

/** A package of the open project, for pages that read it. */
export function resolvePackageReadContext({
  project,
  packageId,
}: {
  readonly project: Project | null
  readonly packageId: PackageId
}): Result<PackageReadContext, DisplayError> {
  if (project === null) return Result.failure(PROJECT_NOT_LOADED)
  const pkg = project.getPackage(packageId)
  if (pkg !== undefined) return Result.success({ project, pkg })
  const cause = ApplicationError.notFound('Package', packageId)
  return Result.failure(
    DisplayError.adapter(ADAPTER_ERROR_CODES.PACKAGE_NOT_FOUND, `Package not found: ${packageId}`, { cause }),
  )
}
