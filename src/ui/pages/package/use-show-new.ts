import { useNavigate } from 'react-router'
import { linkTo } from '#core/contract/app-routes.ts'
import { revealInTree } from '#ui/pages/package/tree/tree-stores.ts'

/** Leads to the page of a thing that was just made, and opens the tree there. */
export function useShowNew(): (thingId: string, address: string) => void {
  const navigate = useNavigate()
  return (thingId, address) => {
    const shown = linkTo(address)
    revealInTree(thingId)
    if (shown !== undefined) navigate(shown, { state: { isNew: true } })
  }
}
