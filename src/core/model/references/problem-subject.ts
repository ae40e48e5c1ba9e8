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
