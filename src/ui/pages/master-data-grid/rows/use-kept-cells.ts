import { useCallback, useEffect, useRef } from 'react'
import { useLocation, useNavigate } from 'react-router'
import type { KeptCell } from '#core/editing/grid/grid-payload.ts'
import { dismissToast, type ShownError, showError, showErrorWithPlaces } from '#ui/kit/notices/toasts.tsx'

const NOTICE = 'kept-cells'

/** Another table takes its place. */
export const forgetKeptCells = (): void => dismissToast(NOTICE)

/** Tells what was left out of a pasted table. The notice leads from one cell that kept its value to the next. */
export function useKeptCells(): (error: ShownError, cells: readonly KeptCell[]) => void {
  const navigate = useNavigate()
  const location = useLocation()
  const latest = useRef(location)
  useEffect(() => {
    latest.current = location
  }, [location])
  return useCallback(
    (error, cells) => {
      if (cells.length === 0) return showError(error, { id: NOTICE })
      const { pathname, search } = latest.current
      let shown = 0
      showErrorWithPlaces(NOTICE, error, {
        label: (t) => t('pages:masterDataEditor.showCells'),
        onClick() {
          const cell = cells[shown % cells.length]
          shown += 1
          if (cell === undefined) return
          const address = new URLSearchParams(search)
          address.set('row', cell.rowKey)
          address.set('property', cell.propertyId)
          navigate(`${pathname}?${address}`)
        },
      })
    },
    [navigate],
  )
}
