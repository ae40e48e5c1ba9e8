import type { HostBridge } from '#core/contract/channels.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { showError, showNotice } from '#ui/kit/notices/toasts.tsx'
import { TranslatedText } from '#ui/shell/i18n/translated-text.tsx'
import { useUIStore } from '#ui/shell/stores/ui-store.ts'

const PATH_COMMAND_OFFER_ID = 'path-command-offer'

/** Offers the command line's command; whatever the user answers, the offer is made once. */
export function showOffer(bridge: Pick<HostBridge, 'installPathCommand'>): void {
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
    onDismiss: dismissPathCommandOffer,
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
