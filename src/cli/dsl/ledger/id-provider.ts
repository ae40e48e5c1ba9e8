import type {
  ActionTransformId,
  DomainTypeId,
  MasterDataResourceId,
  PropertyId,
  UiComponentDefinitionId,
  UiComponentItemId,
  UserDataResourceId,
} from '#core/values/names/identifiers.ts'
import type { IdLedger } from './id-ledger.ts'
import { propertyToken, rowToken, transformToken, typeToken } from './ledger-tokens.ts'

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

/** The ids that the ledger records; a thing without one gets a fresh or its default id. */
export function createLedgerIdProvider({ random, deterministicOverrides }: IdLedger): IdProvider {
  // The ids of a ledger were checked by the kinds of their tokens when it was read.
  const recorded = <Id extends string>(token: string, fresh: () => Id): Id =>
    (random.get(token) as Id | undefined) ?? fresh()
  const overridden = <Id extends string>(token: string, defaultId: Id): Id =>
    (deterministicOverrides.get(token) as Id | undefined) ?? defaultId
  return {
    domainTypeId: (typeName, fresh) => recorded(typeToken(typeName), fresh),
    propertyId: (scope, propertyName, fresh) => recorded(propertyToken(scope, propertyName), fresh),
    rowKey: (packageId, typePart, instanceId, fresh) => recorded(rowToken(packageId, typePart, instanceId), fresh),
    transformId: (transformName, fresh) => recorded(transformToken(transformName), fresh),
    masterResourceId: overridden,
    userResourceId: overridden,
    uiDefinitionId: overridden,
    uiItemId: overridden,
  }
}
