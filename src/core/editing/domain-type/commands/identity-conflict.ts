import { DomainTypeError } from '#core/model/domain-types/domain-type-error.ts'
import { IdentitySpec } from '#core/model/domain-types/identity/identity-spec.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { Result } from '#core/values/result.ts'

/** Refuses an edit that makes a type a single entry with a key. One that was so before can be mended step by step. */
export function admitIdentity(
  before: Project,
  after: Project,
  declaration: PackageTypeKey,
): Result<undefined, ApplicationError> {
  const name = after.getPackage(declaration.packageId)?.domainTypes.get(declaration.domainTypeId)?.name
  if (name === undefined || !isConflicted(after, declaration) || isConflicted(before, declaration)) {
    return Result.success()
  }
  return Result.failure(toApplicationError(DomainTypeError.structural(IdentitySpec.conflict(name))))
}

const isConflicted = ({ typeIndex }: Project, declaration: PackageTypeKey): boolean =>
  typeIndex.typeIdentity(typeIndex.rowTypeOf(declaration)).modeConflict.kind !== 'none'
