import { useCallback } from 'react'
import { useNavigate } from 'react-router'
import { type RemainingId, remainingIds } from '#core/editing/grid/admission/remaining-ids.ts'
import { placeUrl } from '#core/messages/findings/finding-places.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { InstanceIdChange } from '#core/rows/composition/id-changes/id-changes.ts'
import { dismissToast, showLastingWarning } from '#ui/kit/notices/toasts.tsx'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'
import { scheduleSequentialCompute } from '#ui/shell/compute-queue/sequential-compute.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { activeTab } from '#ui/shell/workspace/workspace-store.ts'

type FormerIds = readonly Pick<InstanceIdChange, 'type' | 'oldId'>[]

const NOTICE = 'remaining-ids'

/**
 * Says after an edit where former ids of rows still stand as plain texts, which nothing can let follow. "Show" leads
 * from one place to the next.
 */
export function useRemainingIds(): (moves: FormerIds) => void {
  const navigate = useNavigate()
  return useCallback(
    (moves) => {
      if (moves.length === 0) return
      // The search takes longer than a frame, and nobody waits for it.
      scheduleSequentialCompute(() => {
        if (presentPlaces(moves).length === 0) return dismissToast(NOTICE)
        let shown = 0
        showLastingWarning(NOTICE, remainingText(presentPlaces(moves)), {
          label: (t) => t('common:button.show'),
          onClick() {
            const places = presentPlaces(moves)
            const next = places[shown % places.length]
            shown += 1
            const url = next && placeUrl(next.place, next.field)
            if (next === undefined) dismissToast(NOTICE)
            else if (url !== undefined) navigate(url)
          },
        })
      })
    },
    [navigate],
  )
}

/** Those that are left by now. */
function presentPlaces(moves: FormerIds): readonly RemainingId[] {
  const project = activeTab()?._project
  return project ? remainingIds(moves, { project, catalog: useCatalogStore.getState().catalog }) : []
}

const remainingText =
  (remaining: readonly RemainingId[]): LateText =>
  (t, { names }) => {
    const [first, ...others] = new Set(remaining.map(({ place }) => names.subject(place.subject)))
    const ids = [...new Set(remaining.map(({ id }) => id))]
    const place = first ?? ''
    const places =
      others.length === 0
        ? t('pages:masterDataEditor.notice.idRemainsPlace', { place })
        : t('pages:masterDataEditor.notice.idRemainsPlaces', { place, count: others.length })
    return t('pages:masterDataEditor.notice.idRemains', { id: NameList.format(t, ids), places })
  }
