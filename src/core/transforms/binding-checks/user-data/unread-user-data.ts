import type { ExternalResourceRef, ResourceRefTarget } from '#core/model/references/resource-ref.ts'
import type { UserDataLoaderVerdict } from '#core/rows/binding-access/loaders/loader-verdict.ts'
import type { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { DomainTypeName, PackageName } from '#core/values/names/names.ts'

type LoaderAbsence = Omit<Extract<UserDataLoaderVerdict, { readonly kind: 'loaderAbsent' }>, 'kind'>

type OfModel = { readonly service: KvxServiceName; readonly modelName: KvxModelName }

type UnreadFields = {
  /** Generated code writes only into the package's own types. */
  readonly mountedOnDependencyType: {
    readonly resource: ExternalResourceRef
    readonly typeName: DomainTypeName
    readonly typePackageName: PackageName
    /** The resource from which the mount is taken over. */
    readonly mountOwner?: ResourceRefTarget
    readonly packageEditable: boolean
    /** What the game would write if it could. */
    readonly unwritten: { readonly existence: boolean; readonly parameterNames: readonly string[] }
  }
  readonly inheritedMountWithoutMaster: {
    readonly resource: ExternalResourceRef
    readonly mountOwner: ResourceRefTarget
  }
  readonly loaderAbsent: LoaderAbsence & OfModel
  readonly binderNotGenerated: OfModel & { readonly typeName: DomainTypeName }
  readonly inheritedMasterOnType: {
    readonly resource: ExternalResourceRef
    readonly typeName: DomainTypeName
    readonly masterResource: ExternalResourceRef
  }
  readonly binderRefusedByOther: {
    readonly typeName: DomainTypeName
    readonly refusingResources: readonly [ExternalResourceRef, ...ExternalResourceRef[]]
  }
}

/** Why the game never reads the data of players that a resource binds. */
export type UnreadUserData = {
  [Kind in keyof UnreadFields]: { readonly kind: Kind } & UnreadFields[Kind]
}[keyof UnreadFields]

/** Fixed values for loaders that take none. */
export type DroppedLoaderLiterals = {
  readonly resource: ExternalResourceRef
  readonly parameters: readonly string[]
  /** Of the type whose generated class would use them. */
  readonly typeName: DomainTypeName
}
