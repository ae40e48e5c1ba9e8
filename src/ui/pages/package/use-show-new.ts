import { useNavigate } from 'react-router'
import { linkTo } from '#core/contract/app-routes.ts'
import { revealInTree } from '#ui/pages/package/tree/tree-stores.ts'
import { focusPage } from '#ui/shell/navigation/focus-page.ts'

/** Leads to the page of a thing that was just made, and opens the tree there. */
export function useShowNew(): (thingId: string, address: string) => void {
  const navigate = useNavigate()
  return (thingId, address) => {
    const shown = linkTo(address)
    revealInTree(thingId)
    if (shown === undefined) return
    // Else a dialog would give the focus back to its "+", where a second Enter opens it again. The page may lead it on.
    focusPage()
    navigate(shown, { state: { isNew: true } })
  }
}
