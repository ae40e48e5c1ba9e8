import { assertNever } from '#core/values/invariant.ts'
import type {
  ActionTransformId,
  DomainTypeId,
  MasterDataResourceId,
  PackageId,
  UiComponentDefinitionId,
  UserDataResourceId,
} from '#core/values/names/identifiers.ts'

type InPackage = { readonly packageId: PackageId }

/** What a finding is about: a package, or one of the things that it declares. */
export type ProblemSubject =
  | (InPackage & { readonly kind: 'package' })
  | (InPackage & { readonly kind: 'masterDataResource'; readonly resourceId: MasterDataResourceId })
  | (InPackage & { readonly kind: 'userDataResource'; readonly resourceId: UserDataResourceId })
  | (InPackage & { readonly kind: 'domainType'; readonly domainTypeId: DomainTypeId })
  | (InPackage & { readonly kind: 'uiComponent'; readonly definitionId: UiComponentDefinitionId })
  | (InPackage & { readonly kind: 'actionTransform'; readonly actionTransformId: ActionTransformId })

export const ProblemSubject = {
  /** Two subjects share a key exactly when they are equal. */
  toKeyString(subject: ProblemSubject): string {
    const { kind, packageId } = subject
    switch (kind) {
      case 'package':
        return `${kind}/${packageId}`
      case 'domainType':
        return `${kind}/${packageId}/${subject.domainTypeId}`
      case 'masterDataResource':
      case 'userDataResource':
        return `${kind}/${packageId}/${subject.resourceId}`
      case 'actionTransform':
        return `${kind}/${packageId}/${subject.actionTransformId}`
      case 'uiComponent':
        return `${kind}/${packageId}/${subject.definitionId}`
      default:
        return assertNever(kind)
    }
  },

  /** Each once, where it stands first. */
  distinct(subjects: readonly ProblemSubject[]): readonly ProblemSubject[] {
    return [...new Map(subjects.map((subject) => [ProblemSubject.toKeyString(subject), subject])).values()]
  },
}
