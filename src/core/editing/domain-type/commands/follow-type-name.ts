import { updateMetadata } from '#core/model/domain-types/domain-type-edits.ts'
import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import { updateProjectPackage } from '#core/model/project/edits/project-revisions.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { ApplicationErrorMapping, toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { freeName } from '#core/values/names/suggested-names.ts'
import { Result } from '#core/values/result.ts'

/** A declaration that was renamed along with the one on which it builds. */
export type TypeNameFollower = PackageRef & { readonly domainTypeId: DomainTypeId }

type Renaming = {
  /** Before the declaration was renamed. */
  readonly before: Project
  readonly after: Project
  readonly declaration: PackageTypeKey
  readonly oldName: DomainTypeName
  readonly newName: DomainTypeName
}

/**
 * An extension that keeps the old name of its source counts as renamed on purpose, and the game's class would keep that
 * name. So extensions of the same name follow; those that have another one stay.
 */
export function withFollowingNames({
  before,
  after,
  declaration,
  oldName,
  newName,
}: Renaming): Result<{ readonly project: Project; readonly followers: readonly TypeNameFollower[] }, ApplicationError> {
  const { typeIndex } = before
  const renamed = PackageTypeKey.toKeyString(declaration)
  const following = typeIndex
    .declarationsOfCanonicalType(typeIndex.rowTypeOf(declaration))
    .filter(({ ancestors, domainType }) => ancestors.has(renamed) && domainType.name === oldName)
  const isTaken = (name: string) =>
    [...following.map(({ pkg }) => pkg), before.getPackage(declaration.packageId)].some((pkg) =>
      pkg?.domainTypes.some((type) => type.name === name),
    )
  let project = after
  for (const { pkg, domainType } of following) {
    const { packageId, packageName } = pkg.toRef()
    const current = editablePackageFromPackage(project.getPackage(packageId) ?? pkg)
    if (current.kind === 'failure') {
      return refusal('domainType.renameBlockedByReadOnly', { packageId, packageName })
    }
    const edited = EditablePackage.updateDomainType(current.value, updateMetadata(domainType, { name: newName }))
    if (edited.kind === 'failure') {
      const suggestion = freeName(newName, isTaken)
      return refusal('domainType.renameBlockedByName', { packageId, packageName, name: newName, suggestion })
    }
    const updated = updateProjectPackage(project, packageId, edited.value)
    if (updated.kind === 'failure') return Result.failure(toApplicationError(updated.error))
    project = updated.value
  }
  const followers = following.map(({ pkg, domainType }) => ({ ...pkg.toRef(), domainTypeId: domainType.id }))
  return Result.success({ project, followers })
}

const refusal = (
  code: 'domainType.renameBlockedByName' | 'domainType.renameBlockedByReadOnly',
  context: Readonly<Record<string, string>>,
) => Result.failure(ApplicationErrorMapping.typedValidation('name', code, context))
