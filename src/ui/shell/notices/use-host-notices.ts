import { useEffect } from 'react'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import { offerPathCommand } from './path-command-offer.tsx'
import { showUpdateNotice } from './update-notice.tsx'

/** Shows what the host has to offer; mounted once. */
export function useHostNotices(): void {
  useEffect(() => {
    const bridge = requireHostBridge()
    const endUpdates = bridge.onAppUpdateAvailable((info) => showUpdateNotice(bridge, info))
    let endOffer = () => {}
    const endOffers = bridge.onPathCommandOffer(() => {
      endOffer()
      endOffer = offerPathCommand(bridge)
    })
    return () => {
      endUpdates()
      endOffers()
      endOffer()
    }
  }, [])
}
