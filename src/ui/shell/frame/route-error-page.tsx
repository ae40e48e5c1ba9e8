import { Link } from 'react-router'
import { WELCOME_ROUTE } from '#core/contract/app-routes.ts'
import { Button, buttonClassName } from '#ui/kit/button.tsx'
import { ErrorFallbackCard } from '#ui/kit/status/error-fallback-card.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'

type RouteErrorPageProps = {
  /** For a page that may only have failed to load. */
  readonly onRetry?: () => void
}

/** Stands in for a page that could not be loaded or drawn. */
export function RouteErrorPage({ onRetry }: RouteErrorPageProps) {
  const t = useTranslate()
  return (
    <ErrorFallbackCard
      title={t('common:error.title')}
      description={t('common:error.unexpectedRoute')}
      action={
        <div className="flex flex-col gap-2">
          {onRetry && <Button onClick={onRetry}>{t('common:button.tryAgain')}</Button>}
          <Link to={WELCOME_ROUTE} className={`${buttonClassName()} w-full`}>
            {t('common:button.backToHome')}
          </Link>
        </div>
      }
      testId="route-error-page"
    />
  )
}
