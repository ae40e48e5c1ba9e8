import type { FileOwner, TypeOwner } from '#codegen/csharp-text/generated-file.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

/** Which of them people rename, where it is not one of two types. */
export function renamedOwner(owners: readonly FileOwner[]): 'list' | 'template' | undefined {
  if (owners.some(({ kind }) => kind !== 'type')) return 'template'
  return owners.some((owner) => owner.kind === 'type' && owner.type.kind === 'inlineElement') ? 'list' : undefined
}

/** Where people mend what is wrong with a generated class. */
export const subjectOfType = (packageId: PackageId, owner: TypeOwner): ProblemSubject =>
  owner.kind === 'domainType'
    ? { kind: 'domainType', packageId, domainTypeId: owner.typeId }
    : { kind: 'domainType', ...owner.declaringHost }

export const subjectOfFile = (packageId: PackageId, owner: FileOwner): ProblemSubject =>
  owner.kind === 'type' ? subjectOfType(packageId, owner.type) : { kind: 'package', packageId }
