import { type ComponentProps, type ReactNode, Suspense, useEffect } from 'react'
import { RouterProvider } from 'react-router/dom'
import { applyColorScheme } from '#ui/kit/color-scheme.ts'
import { Toaster } from '#ui/kit/notices/toaster.tsx'
import { TooltipProvider } from '#ui/kit/popups/tooltip.tsx'
import { ErrorWordingProvider } from '#ui/kit/status/error-wording-context.tsx'
import { LoadingSpinner } from '#ui/kit/status/loading-spinner.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { ErrorBoundary } from '#ui/shell/errors/error-boundary.tsx'
import { useGlobalErrorReporting } from '#ui/shell/errors/use-global-error-reporting.ts'
import { ApplicationMenu } from '#ui/shell/frame/application-menu.tsx'
import { useBrowserDefaults } from '#ui/shell/frame/use-browser-defaults.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'
import { useAppLanguage } from '#ui/shell/i18n/use-app-language.ts'
import { useRegionKeys } from '#ui/shell/navigation/regions.ts'
import { useShortcuts } from '#ui/shell/navigation/shortcuts.ts'
import { showTab } from '#ui/shell/navigation/show-tab.ts'
import { UnsavedChangesDialog } from '#ui/shell/navigation/unsaved-changes-dialog.tsx'
import { useCloseGuard } from '#ui/shell/navigation/use-leave-guards.ts'
import { useHostNotices } from '#ui/shell/notices/use-host-notices.ts'
import { takeInChanges } from '#ui/shell/persistence/disk-changes-notice.ts'
import { saveTab } from '#ui/shell/persistence/use-project-lifecycle.ts'
import type { CSharpGeneration } from '#ui/shell/start/csharp-generation.ts'
import { CSharpGenerationProvider } from '#ui/shell/start/csharp-generation-context.tsx'
import { useUIStore } from '#ui/shell/stores/ui-store.ts'

type Router = ComponentProps<typeof RouterProvider>['router']

type AppProps = { readonly router: Router; readonly generation: CSharpGeneration }

export function App({ router, generation }: AppProps) {
  return (
    <CSharpGenerationProvider generation={generation}>
      <ErrorBoundary>
        <Suspense fallback={<LoadingSpinner />}>
          <TooltipProvider>
            <AppContent router={router} />
          </TooltipProvider>
        </Suspense>
      </ErrorBoundary>
    </CSharpGenerationProvider>
  )
}

function AppContent({ router }: { router: Router }) {
  useAppLanguage()
  useGlobalErrorReporting()
  useHostNotices()
  useShortcuts()
  useRegionKeys()
  useBrowserDefaults()
  useCloseGuard()
  const t = useTranslate()
  const colorScheme = useUIStore((state) => state.colorScheme)
  useEffect(() => applyColorScheme(colorScheme), [colorScheme])
  return (
    <ErrorWords>
      <div className="flex h-screen flex-col">
        <nav aria-label={t('common:menu.label')}>
          <ApplicationMenu />
        </nav>
        <div className="min-h-0 flex-1">
          {/* "Back" draws at once, too. */}
          <RouterProvider router={router} useTransitions={false} />
        </div>
      </div>
      <UnsavedChangesDialog
        saveProject={(tabId) => saveTab(tabId)}
        takeInChanges={(tabId) => {
          showTab(tabId, router.navigate)
          void takeInChanges(tabId)
        }}
      />
      <div data-region="notices">
        <Toaster />
      </div>
    </ErrorWords>
  )
}

/** Draws its children anew only where they show an error. */
const ErrorWords = ({ children }: { children: ReactNode }) => (
  <ErrorWordingProvider words={useErrorWording()}>{children}</ErrorWordingProvider>
)
