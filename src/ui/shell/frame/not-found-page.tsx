import { Link } from 'react-router'
import { WELCOME_ROUTE } from '#core/contract/app-routes.ts'
import { buttonClassName } from '#ui/kit/button.tsx'
import { CenteredStateCard } from '#ui/kit/layout/centered-state-card.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'

/** The page of every path that is no route. */
export function NotFoundPage() {
  const t = useTranslate()
  return (
    <CenteredStateCard
      title={t('common:error.notFoundTitle')}
      description={t('common:error.notFoundDescription')}
      actions={
        <Link to={WELCOME_ROUTE} className={buttonClassName('plain', 'small')}>
          {t('common:button.backToHome')}
        </Link>
      }
      testId="not-found-page"
    />
  )
}
