import { Link } from 'react-router'
import { WELCOME_ROUTE } from '#core/contract/app-routes.ts'
import { buttonClassName } from '#ui/kit/button.tsx'
import { ErrorFallbackCard } from '#ui/kit/status/error-fallback-card.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'

/** Stands in for a page that could not be loaded or drawn. */
export function RouteErrorPage() {
  const t = useTranslate()
  return (
    <ErrorFallbackCard
      title={t('common:error.title')}
      description={t('common:error.unexpectedRoute')}
      action={
        <Link to={WELCOME_ROUTE} className={`${buttonClassName()} w-full`}>
          {t('common:button.backToHome')}
        </Link>
      }
      testId="route-error-page"
    />
  )
}
