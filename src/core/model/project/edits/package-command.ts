import type { Catalog } from '#core/catalog/catalog.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type PackageIdRename, type ProjectEditRefusal, updateProjectPackage } from './project-revisions.ts'

export type PackageCommandContext = {
  readonly project: Project
  /** The package of the project that is edited. */
  readonly pkg: Package
  readonly catalog: Catalog
}

/** The edited package, or the whole project when other packages change too; `result` is for the caller. */
type PackageCommandValue<Value> = { readonly result: Value } & (
  | { readonly edit: Package }
  | { readonly project: Project }
)

/**
 * An edit that can be run again on another project. It reads nothing but its context: new ids, row keys and times are
 * made before.
 */
export type PackageCommand<Value, Refusal> = (
  context: PackageCommandContext,
) => Result<PackageCommandValue<Value>, Refusal>

/** The edited project, or the given one when nothing changes; `result` is for the caller. */
type ProjectCommandValue<Value> = {
  readonly project: Project
  readonly result: Value
  /** There when the command gives a package another id. */
  readonly rename?: PackageIdRename
}

/** An edit of the whole project, under the same rule. */
export type ProjectCommand<Value, Refusal> = (
  context: Pick<PackageCommandContext, 'project' | 'catalog'>,
) => Result<ProjectCommandValue<Value>, Refusal>

/** The project with what a command of the package gave; the same one when that changes nothing. */
export const commitPackageMutation = (
  project: Project,
  packageId: PackageId,
  value: PackageCommandValue<unknown>,
): Result<Project, ProjectEditRefusal> =>
  'edit' in value ? updateProjectPackage(project, packageId, value.edit) : Result.success(value.project)
