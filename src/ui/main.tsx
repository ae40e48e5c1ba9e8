import '#ui/shell/start/validation-settings.ts'
import { applyColorScheme } from '#ui/kit/color-scheme.ts'
import '#ui/kit/theme.css'
import { splashPainted } from '#ui/shell/start/splash-painted.ts'
import { startApplication } from '#ui/shell/start/start-application.ts'
import { followOtherWindows, useUIStore } from '#ui/shell/stores/ui-store.ts'

/** The splash already follows the remembered scheme. */
async function applySettings(): Promise<void> {
  const { colorScheme, locale, setLocale } = useUIStore.getState()
  applyColorScheme(colorScheme)
  // The system's language counts once; from then on the window keeps its own.
  setLocale(locale)
  await splashPainted()
}

startApplication(
  async () => followOtherWindows(),
  applySettings,
  () => import('./draw-application.tsx'),
)
