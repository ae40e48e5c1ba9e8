import { useTranslation } from 'react-i18next'
import { Link, useRouteError } from 'react-router'
import { WELCOME_ROUTE } from '#core/contract/app-routes.ts'
import { buttonClassName } from '#ui/kit/button.tsx'
import { ErrorFallbackCard } from '#ui/kit/status/error-fallback-card.tsx'

/** Stands in for a page that could not be loaded or drawn. */
export function RouteErrorPage() {
  const { t } = useTranslation('common')
  const thrown = useRouteError()
  return (
    <ErrorFallbackCard
      title={t('error.title')}
      description={t('error.unexpectedRoute')}
      debugMessage={thrown instanceof Error ? thrown.message : undefined}
      action={
        <Link to={WELCOME_ROUTE} className={`${buttonClassName()} w-full`}>
          {t('button.backToHome')}
        </Link>
      }
      testId="route-error-page"
    />
  )
}
