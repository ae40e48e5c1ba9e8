import { followMountBelow, stepsBetween } from '#core/editing/bindings/follow-mount.ts'
import { editPackageInProject } from '#core/editing/packages/package-commands.ts'
import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackageRevision } from '#core/model/project/project-package.ts'
import { isUserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { MappableError } from '#core/values/errors/application-error-mapping.ts'
import { CoreError } from '#core/values/errors/core-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type EditedResource, type ResourceEdit, rebaseResource } from './edited-fields.ts'
import { followStored, rowsOf } from './resource-draft.ts'
import { keysOfReference } from './settle-reference.ts'
import { followPlayerSteps } from './user-data/follow-rows.ts'

/** What an edit did to a stored resource: `base` is what it found there, `edited` what it left. */
export type StoredResourceEdit = ResourceEdit & { readonly packageId: PackageId }

/**
 * Puts what the edit changes into the resource as it is stored now. It never refuses for findings: the page asks before
 * it, and an edit that is made again over changes of others would be lost as a whole.
 */
export const applyResourceEdit =
  (edit: ResourceEdit): PackageCommand<StoredResourceEdit, MappableError> =>
  ({ pkg, project, catalog }) =>
    Result.map(withResourceEdit(project, pkg, edit), ({ pkg: next, ...applied }) => ({
      edit: next,
      result: {
        packageId: pkg.id,
        ...applied,
        keys: keysOfReference(applied.edited, { bound: requirePackageRevision(project, pkg), catalog }),
      },
    }))

/** Resources that have their rows from the edited one go on with those that it gets. */
export function withResourceEdit(
  project: Project,
  pkg: Package,
  edit: ResourceEdit,
): Result<ResourceEdit & { readonly pkg: Package }, MappableError> {
  const editable = editablePackageFromPackage(pkg)
  if (editable.kind === 'failure') return editable
  const present = storedResource(pkg, edit.edited)
  if (present === undefined) return Result.failure(CoreError.notFound('Resource', edit.edited.id))
  const bound = requirePackageRevision(project, pkg)
  const { resource: edited } = followStored({ ...edit, present }, bound)
  const below =
    isUserDataResource(present) || isUserDataResource(edited) || present.ownMountPath === edited.ownMountPath
      ? []
      : followMountBelow({ resource: present, mountPath: edited.ownMountPath, bound })
  const updated = Result.flatMap(withResources(editable.value, [edited, ...below]), (next) =>
    withResources(next, playerDataOnOtherRows(next, bound)),
  )
  return Result.map(updated, (next) => ({ pkg: next, base: present, edited, rows: rowsOf(edited, next) }))
}

const withResources = (
  pkg: EditablePackage,
  resources: readonly EditedResource[],
): Result<EditablePackage, MappableError> =>
  resources.reduce<Result<EditablePackage, MappableError>>(
    (updated, resource) =>
      Result.flatMap(updated, (next) =>
        isUserDataResource(resource)
          ? EditablePackage.updateUserDataResource(next, resource)
          : EditablePackage.updateMasterDataResource(next, resource),
      ),
    Result.success(pkg),
  )

/** Player data that had other rows before the edit, with what it writes there. */
const playerDataOnOtherRows = (edited: Package, before: ProjectPackage): readonly EditedResource[] =>
  edited.userDataResources.toArray().flatMap((resource) => {
    const steps = stepsBetween({ from: rowsOf(resource, before.pkg), to: rowsOf(resource, edited), bound: before })
    return steps === undefined ? [] : [followPlayerSteps(resource, steps)]
  })

/** The resource with the same id that the package holds now. */
export const storedResource = (pkg: Package, resource: EditedResource): EditedResource | undefined =>
  isUserDataResource(resource) ? pkg.userDataResources.get(resource.id) : pkg.masterDataResources.get(resource.id)

/** Whether a part of the edit has no place in this project any more, because a child fills it now. */
export function isTakenOverInPart({ packageId, ...edit }: StoredResourceEdit, project: Project): boolean {
  const pkg = project.getPackage(packageId)
  const present = pkg && storedResource(pkg, edit.edited)
  return (
    pkg !== undefined &&
    present !== undefined &&
    followStored({ ...edit, present }, requirePackageRevision(project, pkg)).takenOver.length > 0
  )
}

/** Two edits in a row as one; nothing when they are about different resources. */
export function joinedResourceEdit(
  first: StoredResourceEdit | undefined,
  second: StoredResourceEdit | undefined,
): StoredResourceEdit | undefined {
  const isSame = first?.packageId === second?.packageId && first?.edited.id === second?.edited.id
  if (first === undefined || second === undefined || !isSame) return undefined
  // Others may have changed the resource between the two, which is no part of either edit.
  const base = rebaseResource({ base: first.edited, edited: first.base, present: second.base })
  return { ...second, base }
}

/** The edit as it was made again: what it found in the resource this time, and what it left. */
export function remadeResourceEdit(
  { packageId, edited: last, keys }: StoredResourceEdit,
  step: { readonly before: Project; readonly after: Project },
): StoredResourceEdit | undefined {
  const [base, edited] = [step.before, step.after].map((project) => {
    const pkg = project.getPackage(packageId)
    return pkg && storedResource(pkg, last)
  })
  const after = step.after.getPackage(packageId)
  return base && edited && after && { packageId, base, edited, rows: rowsOf(edited, after), keys }
}

export const replayOfResourceEdit =
  ({ packageId, ...edit }: StoredResourceEdit) =>
  (project: Project): Result<Project, unknown> =>
    editPackageInProject(project, packageId, (pkg) =>
      Result.map(withResourceEdit(project, pkg, edit), (applied) => applied.pkg),
    )
