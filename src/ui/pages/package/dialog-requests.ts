import { createContext, useContext } from 'react'
import type { CreateLocation } from '#core/editing/resources/create/create-location.ts'
import type { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type {
  ActionTransformId,
  DomainTypeId,
  MasterDataResourceId,
  UiComponentDefinitionId,
  UserDataResourceId,
} from '#core/values/names/identifiers.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'

/** What each dialog of a package is told. The first ones make something new, where the tree has a "+". */
type RequestFields = {
  readonly domainType: unknown
  /** Leads to the page of the new type, unless it is wanted for something else. */
  readonly extendDomainType: { readonly onExtended?: (typeId: DomainTypeId) => void }
  readonly masterDataResource: {
    readonly location: CreateLocation
    /** Of which a namespace is wanted, or one of its models. */
    readonly service?: KvxServiceName
    readonly modelName?: KvxModelName
    /** What something refers to already, though nothing is called so yet. */
    readonly wantedName?: string | undefined
  }
  /** Below a root, in whose namespace the new one stands; without one the model decides. */
  readonly userDataResource: { readonly rootResourceId?: MasterDataResourceId }
  readonly actionTransform: { readonly category: ActionCategory }
  readonly uiComponent: unknown
  readonly deleteDomainType: { readonly domainTypeId: DomainTypeId }
  readonly deleteMasterDataResource: { readonly resourceId: MasterDataResourceId }
  readonly deleteUserDataResource: { readonly resourceId: UserDataResourceId }
  readonly deleteActionTransform: { readonly transformId: ActionTransformId }
  readonly deleteUiComponent: { readonly definitionId: UiComponentDefinitionId }
}

export type RequestKind = keyof RequestFields

/** One of the kinds, or exactly the one that is named. */
export type PackageDialogRequest<Kind extends RequestKind = RequestKind> = {
  [Each in Kind]: { readonly kind: Each } & RequestFields[Each]
}[Kind]

export type PackageDialogProps<Kind extends RequestKind> = {
  readonly request: PackageDialogRequest<Kind>
  readonly onClose: () => void
}

type AskFor = (request: PackageDialogRequest) => void

export const AskForContext = createContext<AskFor>(() => {})

/** Opens the dialog of a request, on any page of a package. */
export const useAskFor = (): AskFor => useContext(AskForContext)
