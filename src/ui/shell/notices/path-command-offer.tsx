import type { HostBridge } from '#core/contract/channels.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { dismissToast, showError, showNotice } from '#ui/kit/notices/toasts.tsx'
import { TranslatedText } from '#ui/shell/i18n/translated-text.tsx'
import { useUIStore } from '#ui/shell/stores/ui-store.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'

const PATH_COMMAND_OFFER_ID = 'path-command-offer'

/**
 * Makes the offer while no project is open, where it covers nobody's work, and only to who has left a project in advanced
 * mode: to others a command line means nothing. Gives back how to end it.
 */
export function offerPathCommand(bridge: Pick<HostBridge, 'installPathCommand'>): () => void {
  const noteMode = (openProjects: number) => {
    const { mode, noteAdvancedMode } = useUIStore.getState()
    if (openProjects > 0 && mode === 'advanced') noteAdvancedMode()
  }
  const follow = (openProjects: number) => {
    const { pathCommandOfferDismissed, hasUsedAdvancedMode } = useUIStore.getState()
    if (openProjects > 0) dismissToast(PATH_COMMAND_OFFER_ID)
    else if (hasUsedAdvancedMode && !pathCommandOfferDismissed) showOffer(bridge)
  }
  const noteLastMode = () => noteMode(openProjectCount())
  follow(openProjectCount())
  window.addEventListener('pagehide', noteLastMode)
  const endFollowing = useWorkspaceStore.subscribe(({ tabs }, before) => {
    if (tabs.size < before.tabs.size) noteMode(before.tabs.size)
    if (tabs.size !== before.tabs.size) follow(tabs.size)
  })
  return () => {
    window.removeEventListener('pagehide', noteLastMode)
    endFollowing()
  }
}

const openProjectCount = (): number => useWorkspaceStore.getState().tabs.size

/** Offers the command line's command; whatever the user answers, the offer is made once. */
function showOffer(bridge: Pick<HostBridge, 'installPathCommand'>): void {
  const { dismissPathCommandOffer } = useUIStore.getState()
  showNotice({
    id: PATH_COMMAND_OFFER_ID,
    message: <TranslatedText textKey="common:pathCommandOffer.message" />,
    description: <TranslatedText textKey="common:pathCommandOffer.description" />,
    actionLabel: <TranslatedText textKey="common:pathCommandOffer.install" />,
    onAction() {
      dismissPathCommandOffer()
      installPathCommand(bridge)
    },
    // An opened project takes the notice away, which is no answer.
    onDismiss: () => openProjectCount() === 0 && dismissPathCommandOffer(),
  })
}

/** The host asks, installs and reports by itself, unless it cannot even ask. */
export async function installPathCommand(bridge: Pick<HostBridge, 'installPathCommand'>): Promise<void> {
  try {
    await bridge.installPathCommand()
  } catch (reason) {
    console.warn('The kvxvarn command install request failed:', reason)
    showError(DisplayError.fromUnknown(reason))
  }
}
