import {
  type ComponentType,
  createContext,
  createElement,
  type LazyExoticComponent,
  type ReactNode,
  Suspense,
  useContext,
  useState,
} from 'react'
import type { CreateLocation } from '#core/editing/resources/create/create-location.ts'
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
  readonly masterDataResource: { readonly location: CreateLocation }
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

type RequestKind = keyof RequestFields

/** One of the kinds, or exactly the one that is named. */
export type PackageDialogRequest<Kind extends RequestKind = RequestKind> = {
  [Each in Kind]: { readonly kind: Each } & RequestFields[Each]
}[Kind]

export type PackageDialogProps<Kind extends RequestKind> = {
  readonly request: PackageDialogRequest<Kind>
  readonly onClose: () => void
}

type DialogTable = {
  readonly [Kind in RequestKind]?: LazyExoticComponent<ComponentType<PackageDialogProps<Kind>>>
}

/** Each is loaded when it is asked for and open while it is mounted. What has none is not offered. */
export const PACKAGE_DIALOGS: DialogTable = {}

/** Whether somebody has built the dialog for such a request. */
export const isRequestAnswered = (kind: PackageDialogRequest['kind']): boolean => PACKAGE_DIALOGS[kind] !== undefined

function PackageDialog<Kind extends RequestKind>(props: PackageDialogProps<Kind>) {
  const Dialog: ComponentType<PackageDialogProps<Kind>> | undefined = PACKAGE_DIALOGS[props.request.kind]
  return Dialog && <Suspense>{createElement(Dialog, props)}</Suspense>
}

type AskFor = (request: PackageDialogRequest) => void

const AskForContext = createContext<AskFor>(() => {})

/** Opens the dialog of a request, on any page of a package. */
export const useAskFor = (): AskFor => useContext(AskForContext)

/** Stands around the pages of a package and keeps which of its dialogs is open. */
export function PackageDialogs({ children }: { readonly children: ReactNode }) {
  const [request, setRequest] = useState<PackageDialogRequest | null>(null)
  return (
    <AskForContext value={setRequest}>
      {children}
      {request !== null && <PackageDialog request={request} onClose={() => setRequest(null)} />}
    </AskForContext>
  )
}
