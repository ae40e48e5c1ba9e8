import { Download } from 'lucide-react'
import { Link } from 'react-router'
import { APP_ROUTES, AppRoutes } from '#core/contract/app-routes.ts'
import type { DeployTemplatePreparation } from '#core/deploy/template/preparation/template-preparation.ts'
import { sendersOfRows } from '#core/editing/domain-type/views/type-usages.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { Package } from '#core/model/packages/package.ts'
import { Button, buttonClassName } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { CenteredStateCard } from '#ui/kit/layout/centered-state-card.tsx'
import { useHasListColumn } from '#ui/kit/layout/list-and-page.tsx'
import { PageHeader } from '#ui/kit/layout/page-header.tsx'
import { LoadingSpinner } from '#ui/kit/status/loading-spinner.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { usePageScroll } from '#ui/shell/workspace/page-state.ts'
import { DeployLinesAlert } from '#ui/views/deploy/deploy-lines-alert.tsx'
import { startDeployment } from '#ui/views/deploy/deployment-entrance.tsx'
import { DeployExportOutcome } from '#ui/views/deploy/export/export-outcome.tsx'
import type { useDeployTemplateExport } from '#ui/views/deploy/export/use-template-export.ts'
import { useShownDeployLines } from '#ui/views/deploy/use-deploy-lines.ts'
import { TemplateText } from './template-text.tsx'
import { usePackageDeployPreview } from './use-package-deploy-preview.ts'

type PackageViewProps = {
  readonly pkg: Package
  readonly templateExport: ReturnType<typeof useDeployTemplateExport>
}

/** What one package sends, and what is wrong with it. */
export function PackageView({ pkg, templateExport }: PackageViewProps) {
  const t = useTranslate()
  const { id, name, masterDataResources } = pkg
  const { project } = useProjectPage()
  const nameOf = usePackageDisplayNameLookup()
  const hasListColumn = useHasListColumn()
  const preview = usePackageDeployPreview(id, { priority: true })
  const template = preview.kind === 'ready' ? preview.template : undefined
  const isBlocked = preview.kind === 'ready' && preview.sendPreparation.kind === 'blocked'
  const isEmpty = preview.kind === 'ready' && preview.sendPreparation.kind === 'noResources'
  return (
    <>
      <PageHeader
        back={hasListColumn ? undefined : { label: t('common:nav.deploy'), to: APP_ROUTES.deploy }}
        title={nameOf(id) ?? name}
        note={
          isEmpty || !hasListColumn ? undefined : t('pages:deploy.resourceCount', { count: masterDataResources.size })
        }
        actions={
          // The buttons beside the page do the same for the only package.
          isEmpty || (hasListColumn && project.packages.size === 1) ? undefined : (
            <>
              <Button
                variant="quiet"
                size="small"
                title={hasListColumn ? undefined : t('pages:deploy.exportPackage')}
                held={templateExport.isExporting}
                onClick={() => templateExport.exportTemplates({ kind: 'package', packageId: id })}
                testId="export-package"
              >
                <Download aria-hidden="true" />
                {/* On narrow pages the name of the package needs the room. */}
                <span className={hasListColumn ? undefined : 'sr-only'}>{t('pages:deploy.exportPackage')}</span>
              </Button>
              <Button
                size="small"
                onClick={() => startDeployment({ kind: 'package', packageId: id })}
                testId="deploy-package"
              >
                {t('pages:deploy.deployPackage')}
              </Button>
            </>
          )
        }
      />
      <main
        ref={usePageScroll(`deploy.${id}.scroll`)}
        className="flex min-h-0 flex-1 flex-col gap-4 overflow-auto p-4 *:shrink-0"
      >
        {templateExport.outcome !== undefined && <DeployExportOutcome outcome={templateExport.outcome} />}
        {preview.kind === 'loading' && <LoadingSpinner variant="inline" label={t('pages:deploy.generatingBadge')} />}
        <PackageDeployWarnings
          pkg={pkg}
          preparation={preview.kind === 'loading' ? undefined : preview.sendPreparation}
        />
        {isEmpty && <EmptyTemplate pkg={pkg} />}
        {template !== undefined && !isEmpty && (
          <>
            <p className="text-muted">
              {t(isBlocked ? 'pages:deploy.templateIncomplete' : 'pages:deploy.templateHint')}
            </p>
            <TemplateText key={id} template={template} />
          </>
        )}
      </main>
    </>
  )
}

function EmptyTemplate({ pkg }: { pkg: Package }) {
  const t = useTranslate()
  // Without types there is nothing yet that a resource could send.
  const canAdd = pkg.isEditable && !pkg.domainTypes.isEmpty
  const nameOf = usePackageDisplayNameLookup()
  const senders = Array.from(sendersOfRows(useProjectPage().project, pkg), (id) => nameOf(id) ?? id)
  if (senders.length > 0) {
    const packages = NameList.format(t, senders)
    return (
      <CenteredStateCard
        title={t('pages:deploy.empty.title')}
        description={t('pages:deploy.empty.rowsSent', { packages })}
      />
    )
  }
  return (
    <CenteredStateCard
      title={t('pages:deploy.empty.title')}
      description={t('pages:deploy.empty.hint')}
      actions={
        canAdd ? (
          <Link to={AppRoutes.newResourceUrl(pkg.id)} className={buttonClassName('primary')} data-testid="add-resource">
            {t('pages:deploy.empty.addResource')}
          </Link>
        ) : (
          <Link to={AppRoutes.packageUrl(pkg.id)} className={buttonClassName('primary')}>
            {t('pages:deploy.empty.action')}
          </Link>
        )
      }
    />
  )
}

type PackageDeployWarningsProps = {
  readonly pkg: Package
  readonly preparation: DeployTemplatePreparation | undefined
}

function PackageDeployWarnings({ pkg, preparation }: PackageDeployWarningsProps) {
  const t = useTranslate()
  const {
    lines: { blocking, others },
    isCurrent,
  } = useShownDeployLines(pkg.id, preparation)
  if (blocking.length + others.length === 0) return null
  return (
    <div aria-busy={!isCurrent} className={classNames('flex flex-col gap-4', !isCurrent && 'opacity-60')}>
      <DeployLinesAlert severity="error" title={t('pages:deploy.blockingErrorsTitle')} lines={blocking} />
      <DeployLinesAlert severity="warning" title={t('pages:deploy.warningsTitle')} lines={others} />
    </div>
  )
}
