import { Link, useNavigate } from 'react-router'
import { APP_ROUTES, AppRoutes } from '#core/contract/app-routes.ts'
import type { DeployTemplatePreparation } from '#core/deploy/template/preparation/template-preparation.ts'
import type { Package } from '#core/model/packages/package.ts'
import { Button, buttonClassName } from '#ui/kit/button.tsx'
import { CenteredStateCard } from '#ui/kit/layout/centered-state-card.tsx'
import { useHasListColumn } from '#ui/kit/layout/list-and-page.tsx'
import { PageHeader } from '#ui/kit/layout/page-header.tsx'
import type { DiagnosticLine } from '#ui/kit/status/diagnostic-list.tsx'
import { LoadingSpinner } from '#ui/kit/status/loading-spinner.tsx'
import { StatusAlert } from '#ui/kit/status/status-alert.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { usePageScroll } from '#ui/shell/workspace/page-state.ts'
import { startDeployment } from '#ui/views/deploy/deployment-entrance.tsx'
import { useDeployLines } from '#ui/views/deploy/use-deploy-lines.ts'
import { TemplateText } from './template-text.tsx'
import { usePackageDeployPreview } from './use-package-deploy-preview.ts'

/** What one package sends, and what is wrong with it. */
export function PackageView({ pkg }: { pkg: Package }) {
  const t = useTranslate()
  const { id, name } = pkg
  const nameOf = usePackageDisplayNameLookup()
  const hasListColumn = useHasListColumn()
  const preview = usePackageDeployPreview(id, { priority: true })
  const template = preview.kind === 'ready' ? preview.template : undefined
  const isEmpty = preview.kind === 'ready' && preview.sendPreparation.kind === 'noResources'
  return (
    <>
      <PageHeader
        back={hasListColumn ? undefined : { label: t('common:nav.deploy'), to: APP_ROUTES.deploy }}
        title={nameOf(id) ?? name}
        note={template && !isEmpty ? t('pages:deploy.resourceCount', { count: template.resourceCount }) : undefined}
        actions={
          isEmpty ? undefined : (
            <Button
              size="small"
              onClick={() => startDeployment({ kind: 'package', packageId: id })}
              testId="deploy-package"
            >
              {t('pages:deploy.deployPackage')}
            </Button>
          )
        }
      />
      <main
        ref={usePageScroll(`deploy.${id}.scroll`)}
        className="flex min-h-0 flex-1 flex-col gap-4 overflow-auto p-4 *:shrink-0"
      >
        {preview.kind === 'loading' ? (
          <LoadingSpinner variant="inline" label={t('pages:deploy.generatingBadge')} />
        ) : (
          <PackageDeployWarnings pkg={pkg} preparation={preview.sendPreparation} />
        )}
        {isEmpty && <EmptyTemplate pkg={pkg} />}
        {template !== undefined && !isEmpty && <TemplateText key={id} template={template} />}
      </main>
    </>
  )
}

function EmptyTemplate({ pkg }: { pkg: Package }) {
  const t = useTranslate()
  return (
    <CenteredStateCard
      title={t('pages:deploy.empty.title')}
      description={t('pages:deploy.empty.hint')}
      actions={
        <Link to={AppRoutes.packageUrl(pkg.id)} className={buttonClassName('primary')}>
          {t('pages:deploy.empty.action')}
        </Link>
      }
    />
  )
}

type PackageDeployWarningsProps = { readonly pkg: Package; readonly preparation: DeployTemplatePreparation }

function PackageDeployWarnings({ pkg, preparation }: PackageDeployWarningsProps) {
  const t = useTranslate()
  const { blocking, others } = useDeployLines(useProjectPage().project, pkg.id, preparation)
  return (
    <>
      <DeployLinesAlert severity="error" title={t('pages:deploy.blockingErrorsTitle')} lines={blocking} />
      <DeployLinesAlert severity="warning" title={t('pages:deploy.warningsTitle')} lines={others} />
    </>
  )
}

type DeployLinesAlertProps = {
  readonly severity: 'error' | 'warning'
  readonly title: string
  readonly lines: readonly DiagnosticLine[]
}

const MAX_SHOWN_LINES = 50

/** Nothing without lines. */
export function DeployLinesAlert({ severity, title, lines }: DeployLinesAlertProps) {
  const t = useTranslate()
  const navigate = useNavigate()
  if (lines.length === 0) return null
  const more = lines.length - MAX_SHOWN_LINES
  const shown = lines.slice(0, MAX_SHOWN_LINES).map(({ message, to }) => ({
    text: message,
    ...(to !== undefined && {
      action: {
        label: t('pages:deploy.openPlace'),
        name: `${t('pages:deploy.openPlace')}: ${message}`,
        onSelect: () => navigate(to),
      },
    }),
  }))
  const rest = more > 0 ? [{ text: t('common:label.nameListMore', { count: more }) }] : []
  return <StatusAlert severity={severity} title={title} lines={[...shown, ...rest]} testId={`deploy-${severity}s`} />
}
