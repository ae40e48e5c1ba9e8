import { useTranslation } from 'react-i18next'
import { APP_NAME, APP_VERSION } from '#core/values/app-identity.ts'
import { RecentProjects } from './recent-projects.tsx'
import { WindowSettings } from './window-settings.tsx'

/** The first page, without a project. */
export function WelcomePage() {
  const { t } = useTranslation('pages')
  return (
    <main data-testid="welcome-page" className="h-full overflow-auto">
      <div className="mx-auto flex min-h-full max-w-2xl flex-col gap-8 px-6 py-12">
        <header className="flex flex-wrap items-end justify-between gap-4">
          <div>
            <h1 className="font-semibold text-xl">{APP_NAME}</h1>
            <p className="text-muted">{t('welcome.version', { version: APP_VERSION })}</p>
          </div>
          <WindowSettings />
        </header>
        <RecentProjects />
      </div>
    </main>
  )
}
