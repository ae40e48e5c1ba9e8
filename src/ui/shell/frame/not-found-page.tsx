import { useTranslation } from 'react-i18next'
import { Link } from 'react-router'
import { WELCOME_ROUTE } from '#core/contract/app-routes.ts'
import { buttonClassName } from '#ui/kit/button.tsx'
import { CenteredStateCard } from '#ui/kit/layout/centered-state-card.tsx'

/** The page of every path that is no route. */
export function NotFoundPage() {
  const { t } = useTranslation('common')
  return (
    <CenteredStateCard
      title={t('error.notFoundTitle')}
      description={t('error.notFoundDescription')}
      actions={
        <Link to={WELCOME_ROUTE} className={buttonClassName('plain', 'small')}>
          {t('button.backToHome')}
        </Link>
      }
      testId="not-found-page"
    />
  )
}
