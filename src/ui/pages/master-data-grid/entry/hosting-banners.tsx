import { useState } from 'react'
import { APP_ROUTES } from '#core/contract/app-routes.ts'
import type { HostingNotice } from '#core/editing/hosting/opened-table.ts'
import type { TableIssue } from '#core/messages/rows/hosting.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Button } from '#ui/kit/button.tsx'
import { CenteredStateMessage } from '#ui/kit/layout/centered-state-message.tsx'
import { PageHeader } from '#ui/kit/layout/page-header.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { SimpleHeader } from '#ui/pages/master-data-grid/rows/rows-header.tsx'
import { CreatePackageDialog } from '#ui/pages/packages/create-package-dialog.tsx'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import { usePackageManagement } from '#ui/shell/hooks/use-package-management.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'
import { PackageSelect } from '#ui/shell/package-select.tsx'

type HostingBannerProps = {
  readonly notice: HostingNotice
  readonly onChooseHost: (packageId: PackageId) => void
}

/** Above rows that nobody can edit yet: what is missing for that. */
export function HostingBanner({ notice, onChooseHost }: HostingBannerProps) {
  const wording = useErrorWording()
  const { tableIssueLine } = useFindingWording()
  switch (notice.kind) {
    case 'chooseHost':
      return <HostChoice options={notice.options} onChooseHost={onChooseHost} />
    case 'unavailable': {
      const { reason } = notice
      const needsPackage = reason.kind === 'noOwnPackage' || reason.kind === 'ownPackagesNeeded'
      return <Banner text={tableIssueLine(reason)}>{needsPackage && <NewHost onChooseHost={onChooseHost} />}</Banner>
    }
    case 'refused':
      return <Banner text={wording.errorParts(notice.error).headline} />
    default:
      return assertNever(notice)
  }
}

function Banner({ text, children }: { text: string; children?: React.ReactNode }) {
  return (
    <div
      role="status"
      data-testid="hosting-banner"
      className="flex flex-wrap items-center gap-x-4 gap-y-2 border-border border-b bg-info/6 px-4 py-2"
    >
      <p className="min-w-0 flex-1 basis-64">{text}</p>
      {children}
    </div>
  )
}

type HostChoiceProps = Pick<HostingBannerProps, 'onChooseHost'> & { readonly options: readonly PackageId[] }

function HostChoice({ options, onChooseHost }: HostChoiceProps) {
  const t = useTranslate()
  return (
    <Banner text={t('pages:masterDataEditor.host.choose')}>
      <div className="w-56">
        <PackageSelect packageIds={options} onChoose={onChooseHost} testId="choose-host" />
      </div>
    </Banner>
  )
}

function NewHost({ onChooseHost }: Pick<HostingBannerProps, 'onChooseHost'>) {
  const t = useTranslate()
  const { project } = useProjectPage()
  const { createPackage } = usePackageManagement()
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <Button size="small" onClick={() => setIsOpen(true)} testId="create-local-package">
        {t('pages:packages.addMenu.create')}
      </Button>
      <CreatePackageDialog
        open={isOpen}
        onOpenChange={setIsOpen}
        takenIds={[...project.packages.keys()]}
        createPackage={createPackage}
        onCreated={onChooseHost}
      />
    </>
  )
}

type EditorBlockedProps = { readonly reason: TableIssue; readonly header: SimpleHeader | undefined }

/** In the place of rows that cannot be shown. */
export function EditorBlocked({ reason, header }: EditorBlockedProps) {
  const t = useTranslate()
  const { tableIssueLine } = useFindingWording()
  return (
    <>
      <PageHeader
        back={
          header === undefined ? { label: t('pages:masterDataIndex.title'), to: APP_ROUTES.masterData } : header.back
        }
        title={t('pages:masterDataEditor.blockedTitle')}
      />
      <main className="min-h-0 flex-1">
        <CenteredStateMessage tone="destructive" testId="editor-blocked">
          {tableIssueLine(reason)}
        </CenteredStateMessage>
      </main>
    </>
  )
}
