import {
  type ComponentType,
  createElement,
  type LazyExoticComponent,
  lazy,
  type ReactNode,
  Suspense,
  useCallback,
  useEffect,
  useState,
} from 'react'
import { useSearchParams } from 'react-router'
import { NEW_PARAMETER } from '#core/contract/app-routes.ts'
import { requestNavigation } from '#ui/shell/navigation/unsaved-changes-store.ts'
import {
  AskForContext,
  type PackageDialogProps,
  type PackageDialogRequest,
  type RequestKind,
} from './dialog-requests.ts'

type DialogTable = {
  readonly [Kind in RequestKind]?: LazyExoticComponent<ComponentType<PackageDialogProps<Kind>>>
}

const deletions = () => import('#ui/pages/deletion/package-deletions.tsx')

/** Each is loaded when it is asked for and open while it is mounted. What has none is not offered. */
export const PACKAGE_DIALOGS: DialogTable = {
  domainType: lazy(async () => {
    const { CreateTypeDialog } = await import('#ui/pages/domain-type/create-type-dialog.tsx')
    return { default: CreateTypeDialog }
  }),
  extendDomainType: lazy(async () => {
    const { ExtendTypeDialog } = await import('#ui/pages/domain-type/extend-type-dialog.tsx')
    return { default: ExtendTypeDialog }
  }),
  masterDataResource: lazy(async () => {
    const { CreateMasterDataDialog } = await import('#ui/pages/create-resource/master-data-dialog.tsx')
    return { default: CreateMasterDataDialog }
  }),
  userDataResource: lazy(async () => {
    const { CreateUserDataDialog } = await import('#ui/pages/create-resource/user-data-dialog.tsx')
    return { default: CreateUserDataDialog }
  }),
  actionTransform: lazy(async () => {
    const { CreateTransformDialog } = await import('#ui/pages/create-resource/transform-dialog.tsx')
    return { default: CreateTransformDialog }
  }),
  deleteDomainType: lazy(async () => ({ default: (await deletions()).DeleteDomainTypeDialog })),
  deleteMasterDataResource: lazy(async () => ({ default: (await deletions()).DeleteResourceDialog })),
  deleteUserDataResource: lazy(async () => ({ default: (await deletions()).DeleteResourceDialog })),
  deleteActionTransform: lazy(async () => ({ default: (await deletions()).DeleteActionTransformDialog })),
}

/** Whether somebody has built the dialog for such a request. */
export const isRequestAnswered = (kind: PackageDialogRequest['kind']): boolean => PACKAGE_DIALOGS[kind] !== undefined

function PackageDialog<Kind extends RequestKind>(props: PackageDialogProps<Kind>) {
  const Dialog: ComponentType<PackageDialogProps<Kind>> | undefined = PACKAGE_DIALOGS[props.request.kind]
  return Dialog && <Suspense>{createElement(Dialog, props)}</Suspense>
}

/** Stands around the pages of a package and keeps which of its dialogs is open. */
export function PackageDialogs({ children }: { readonly children: ReactNode }) {
  const [request, setRequest] = useState<PackageDialogRequest | null>(null)
  // What is new leads to its own page: whoever has to decide about a draft does so before anything is made.
  const ask = useCallback((asked: PackageDialogRequest) => {
    const open = () => setRequest(asked)
    if (asked.kind.startsWith('delete')) open()
    else requestNavigation('packageDialog', open, () => {})
  }, [])
  useAddressedRequest(ask)
  return (
    <AskForContext value={ask}>
      {children}
      {request !== null && <PackageDialog request={request} onClose={() => setRequest(null)} />}
    </AskForContext>
  )
}

/** Opens once what the address asks for, and takes it out of the address, so that "Back" does not open it again. */
function useAddressedRequest(ask: (request: PackageDialogRequest) => void): void {
  const [parameters, setParameters] = useSearchParams()
  const isAsked = parameters.has(NEW_PARAMETER)
  useEffect(() => {
    if (!isAsked) return
    ask({ kind: 'masterDataResource', location: { kind: 'root' } })
    setParameters({}, { replace: true })
  }, [isAsked, ask, setParameters])
}
