import { type ComponentType, createElement, type ReactNode, useCallback, useEffect, useState } from 'react'
import { useSearchParams } from 'react-router'
import { NEW_PARAMETER } from '#core/contract/app-routes.ts'
import { CreateMasterDataDialog } from '#ui/pages/create-resource/master-data-dialog.tsx'
import { CreateTransformDialog } from '#ui/pages/create-resource/transform-dialog.tsx'
import { CreateUserDataDialog } from '#ui/pages/create-resource/user-data-dialog.tsx'
import {
  DeleteActionTransformDialog,
  DeleteDomainTypeDialog,
  DeleteResourceDialog,
} from '#ui/pages/deletion/package-deletions.tsx'
import { CreateTypeDialog } from '#ui/pages/domain-type/create-type-dialog.tsx'
import { ExtendTypeDialog } from '#ui/pages/domain-type/extend-type-dialog.tsx'
import { CreateUiComponentDialog } from '#ui/pages/ui-component/create-dialog.tsx'
import { DeleteUiComponentDialog } from '#ui/pages/ui-component/delete-dialog.tsx'
import { requestNavigation } from '#ui/shell/navigation/unsaved-changes-store.ts'
import {
  AskForContext,
  type PackageDialogProps,
  type PackageDialogRequest,
  type RequestKind,
} from './dialog-requests.ts'

type DialogTable = {
  readonly [Kind in RequestKind]?: ComponentType<PackageDialogProps<Kind>>
}

/** They come with the page: whoever clicks on "+" types on at once, and a dialog that is still fetched loses that. */
const PACKAGE_DIALOGS: DialogTable = {
  domainType: CreateTypeDialog,
  extendDomainType: ExtendTypeDialog,
  masterDataResource: CreateMasterDataDialog,
  userDataResource: CreateUserDataDialog,
  actionTransform: CreateTransformDialog,
  uiComponent: CreateUiComponentDialog,
  deleteDomainType: DeleteDomainTypeDialog,
  deleteMasterDataResource: DeleteResourceDialog,
  deleteUserDataResource: DeleteResourceDialog,
  deleteActionTransform: DeleteActionTransformDialog,
  deleteUiComponent: DeleteUiComponentDialog,
}

/** Whether somebody has built the dialog for such a request. */
export const isRequestAnswered = (kind: PackageDialogRequest['kind']): boolean => PACKAGE_DIALOGS[kind] !== undefined

function PackageDialog<Kind extends RequestKind>(props: PackageDialogProps<Kind>) {
  const Dialog: ComponentType<PackageDialogProps<Kind>> | undefined = PACKAGE_DIALOGS[props.request.kind]
  return Dialog && createElement(Dialog, props)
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
