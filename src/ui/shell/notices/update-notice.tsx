/*
 * Shows a notice about a newer app version, unless that version is the one remembered in session
 * storage; both closing the notice and following it to the download page remember it.
 */
import type { HostBridge } from '#core/contract/channels.ts'
import type { HostEvents } from '#core/contract/host-events.ts'
import { showNotice } from '#ui/kit/notices/toasts.tsx'
import { TranslatedText } from '#ui/shell/i18n/translated-text.tsx'
import { useUIStore } from '#ui/shell/stores/ui-store.ts'

const APP_UPDATE_NOTICE_ID = 'app-update-notice'
const DISMISSED_VERSION_SESSION_KEY = 'varn-dismissed-version'

/** A version that the user has waved off is not offered again while the page lives. */
export function showUpdateNotice(
  bridge: Pick<HostBridge, 'openDownloadPage'>,
  { latestVersion, currentVersion }: HostEvents['appUpdateAvailable'],
): void {
  // Only the exact version is held back: after 1.2 was dismissed, 1.3 is still offered and, once
  // dismissed itself, replaces 1.2 in the storage.
  if (sessionStorage.getItem(DISMISSED_VERSION_SESSION_KEY) === latestVersion) return
  const dismiss = () => sessionStorage.setItem(DISMISSED_VERSION_SESSION_KEY, latestVersion)
  showNotice({
    id: APP_UPDATE_NOTICE_ID,
    message: <TranslatedText textKey="common:appUpdate.available" latestVersion={latestVersion} />,
    description: <TranslatedText textKey="common:appUpdate.currentVersion" currentVersion={currentVersion} />,
    actionLabel: <TranslatedText textKey="common:appUpdate.openDownloadPage" />,
    onAction() {
      dismiss()
      bridge.openDownloadPage({ language: useUIStore.getState().locale })
    },
    onDismiss: dismiss,
  })
}
