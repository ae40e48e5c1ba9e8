import type {
  ActionTransformId,
  DomainTypeId,
  MasterDataResourceId,
  PropertyId,
  UiComponentDefinitionId,
  UiComponentItemId,
  UserDataResourceId,
} from '#core/values/names/identifiers.ts'

/** Gives the things of a package their ids by the names that the script gives them. */
export type IdProvider = {
  readonly domainTypeId: (typeName: string, fresh: () => DomainTypeId) => DomainTypeId
  readonly propertyId: (scope: string, propertyName: string, fresh: () => PropertyId) => PropertyId
  /** `typePart` is "type:" and the name of a type of this package, and the id of any other. */
  readonly rowKey: <Key extends string>(
    packageId: string,
    typePart: string,
    instanceId: string,
    fresh: () => Key,
  ) => Key
  readonly transformId: (transformName: string, fresh: () => ActionTransformId) => ActionTransformId
  readonly masterResourceId: (token: string, defaultId: MasterDataResourceId) => MasterDataResourceId
  readonly userResourceId: (token: string, defaultId: UserDataResourceId) => UserDataResourceId
  readonly uiDefinitionId: (token: string, defaultId: UiComponentDefinitionId) => UiComponentDefinitionId
  readonly uiItemId: (token: string, defaultId: UiComponentItemId) => UiComponentItemId
}
