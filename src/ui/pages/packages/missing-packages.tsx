import { useId } from 'react'
import type { PackageRef } from '#core/model/packages/package.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Button } from '#ui/kit/button.tsx'
import { LoadingSpinner } from '#ui/kit/status/loading-spinner.tsx'
import { STATUS_TOKENS } from '#ui/kit/status/status-tokens.ts'
import { useStillBusy } from '#ui/kit/status/use-still-busy.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageNameList } from '#ui/shell/hooks/package-display-names.ts'

type MissingPackage = {
  readonly id: PackageId
  readonly users: readonly PackageRef[]
  /** Why it could not be loaded; missing when nobody has tried. */
  readonly reason?: string | undefined
}

type MissingPackagesProps = {
  readonly packages: readonly MissingPackage[]
  /** False while an unsaved edit would be lost by it. */
  readonly canRetry: boolean
  readonly isRetrying: boolean
  readonly onRetry: () => void
}

/** What the project needs and does not have. */
export function MissingPackages({ packages, canRetry, isRetrying, onRetry }: MissingPackagesProps) {
  const t = useTranslate()
  const namesOf = usePackageNameList()
  const titleId = useId()
  const isSlow = useStillBusy(isRetrying)
  const { icon: Icon, text } = STATUS_TOKENS.warning
  return (
    <section aria-labelledby={titleId} data-testid="missing-packages" className="border-border border-b pt-3 pb-3">
      <div className="flex min-h-8 items-center gap-3 pr-3 pl-4">
        <h2 id={titleId} className="font-semibold">
          {t('pages:packages.missing.title')}
        </h2>
        {isSlow && <LoadingSpinner variant="inline" />}
        {canRetry ? (
          <Button size="small" held={isRetrying} onClick={onRetry} testId="missing-packages-retry" className="ml-auto">
            {t('common:button.tryAgain')}
          </Button>
        ) : (
          <p className="ml-auto text-right text-muted text-sm">{t('pages:packages.missing.saveFirst')}</p>
        )}
      </div>
      <ul>
        {packages.map(({ id, users, reason }) => (
          <li key={id} className="flex gap-2 py-1.5 pr-4 pl-4">
            <Icon aria-hidden="true" className={`mt-0.5 size-4 shrink-0 ${text}`} />
            <div className="wrap-anywhere min-w-0">
              <p>
                <span className="font-medium">{id}</span>
                <span className="text-muted text-sm">
                  {' · '}
                  {t('pages:packages.usedBy', { packages: namesOf(users) })}
                </span>
              </p>
              <p className="text-sm">{reason ?? t('pages:packages.missing.noReason')}</p>
            </div>
          </li>
        ))}
      </ul>
    </section>
  )
}
