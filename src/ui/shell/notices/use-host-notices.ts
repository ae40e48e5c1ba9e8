import { useEffect } from 'react'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import { useUIStore } from '#ui/shell/stores/ui-store.ts'
import { showOffer } from './path-command-offer.tsx'
import { showUpdateNotice } from './update-notice.tsx'

/** Shows what the host has to offer; mounted once. */
export function useHostNotices(): void {
  useEffect(() => {
    const bridge = requireHostBridge()
    const endUpdates = bridge.onAppUpdateAvailable((info) => showUpdateNotice(bridge, info))
    const endOffers = bridge.onPathCommandOffer(() => {
      if (!useUIStore.getState().pathCommandOfferDismissed) showOffer(bridge)
    })
    return () => {
      endUpdates()
      endOffers()
    }
  }, [])
}
