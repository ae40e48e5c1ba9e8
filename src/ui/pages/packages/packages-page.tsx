import { useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { AppRoutes } from '#core/contract/app-routes.ts'
import { ProjectEditJournal } from '#core/editing/journal/project-edit-journal.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Button } from '#ui/kit/button.tsx'
import { CenteredStateCard } from '#ui/kit/layout/centered-state-card.tsx'
import { PageHeader } from '#ui/kit/layout/page-header.tsx'
import { currentRowKey, focusCurrentRow } from '#ui/kit/tables/use-row-focus.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageManagement } from '#ui/shell/hooks/use-package-management.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'
import { loadMissingPackages } from '#ui/shell/persistence/load-missing-packages.ts'
import { tellOfReload } from '#ui/shell/persistence/watch-projects.tsx'
import { getUIProjectModel, type UIPackageModel } from '#ui/shell/stores/project-read-model.ts'
import { reasonForMissing } from '#ui/shell/workspace/folder-condition.ts'
import { usePageScroll } from '#ui/shell/workspace/page-state.ts'
import { AddPackageMenu, type PackageOrigin } from './add/add-package-menu.tsx'
import { likelyTargetsFirst } from './add/target-package.ts'
import { useAdditions } from './add/use-additions.tsx'
import { CreatePackageDialog } from './create-package-dialog.tsx'
import { DeletePackageDialog } from './delete-package-dialog.tsx'
import { EditPackageMetadataDialog } from './edit-package-metadata-dialog.tsx'
import { MissingPackages } from './missing-packages.tsx'
import { packageDeletion } from './package-deletion.ts'
import { type PackageAction, PackageList } from './package-list.tsx'
import { ProjectFaults } from './project-faults.tsx'
import { RenamePackageIdDialog } from './rename-package-id-dialog.tsx'
import { useShownPackage } from './use-shown-package.ts'

type OpenDialog = { readonly kind: 'create' } | { readonly kind: PackageAction; readonly pkg: UIPackageModel }

/** What the open project is made of. */
export function PackagesPage() {
  const t = useTranslate()
  const navigate = useNavigate()
  const { tab, project } = useProjectPage()
  const { packages, usersOf } = getUIProjectModel(project)
  const list = useRef<HTMLTableElement>(null)
  const scroll = usePageScroll('packages.scroll')
  const [dialog, setDialog] = useState<OpenDialog | null>(null)
  const [shownId, show] = useShownPackage()
  const lastTargetId = useRef<PackageId>(undefined)
  const ownPackages = packages.filter(({ isEditable }) => isEditable)

  const additions = useAdditions(({ installedPackageId }, target) => {
    lastTargetId.current = target.kind === 'present' ? target.packageId : undefined
    show(installedPackageId)
  })
  const { offersFeatures, isAdding } = additions

  function choose(kind: PackageOrigin) {
    if (kind === 'create') return setDialog({ kind })
    additions.choose(kind, likelyTargetsFirst(ownPackages, currentRowKey(list.current), lastTargetId.current))
  }

  return (
    <div data-testid="packages-page" className="flex h-full flex-col">
      <PageHeader
        title={t('pages:packages.title')}
        actions={<AddPackageMenu offersFeatures={offersFeatures} isAdding={isAdding} onChoose={choose} />}
      />
      <main ref={scroll} className="min-h-0 flex-1 overflow-y-auto">
        {packages.length === 0 ? (
          <CenteredStateCard
            title={t('pages:packages.empty.title')}
            description={t('pages:packages.empty.hint')}
            actions={
              <>
                <Button variant="primary" onClick={() => choose('create')} testId="create-first-package">
                  {t('pages:packages.addMenu.create')}
                </Button>
                {offersFeatures && (
                  <Button onClick={() => choose('feature')}>{t('pages:packages.empty.addFeature')}</Button>
                )}
              </>
            }
          />
        ) : (
          <div className="max-w-4xl pb-6">
            <ProjectMissingPackages />
            <ProjectFaults />
            <PackageList
              packages={packages}
              usersOf={usersOf}
              onOpen={(packageId) => navigate(AppRoutes.packageUrl(packageId))}
              onAction={(kind, pkg) => setDialog({ kind, pkg })}
              shownId={shownId}
              list={list}
            />
            {isUntouched(packages) && (
              <div className="flex flex-wrap items-center gap-3 px-4 pt-6 text-muted">
                <p>{t('pages:packages.empty.hint')}</p>
                {offersFeatures && (
                  <Button size="small" onClick={() => choose('feature')} testId="add-first-feature">
                    {t('pages:packages.empty.addFeature')}
                  </Button>
                )}
              </div>
            )}
          </div>
        )}
      </main>
      {additions.dialogs}
      <OwnPackageDialogs
        project={project}
        unsaved={tab.editJournal}
        dialog={dialog}
        onClose={() => setDialog(null)}
        onChanged={show}
        onDeleted={() => queueMicrotask(() => focusCurrentRow(list.current))}
      />
    </div>
  )
}

/** As a new project is: it holds one empty package of the user's own. */
const isUntouched = ([only, ...others]: readonly UIPackageModel[]): boolean =>
  others.length === 0 && only?.isEditable === true && only.domainTypeCount === 0 && only.resourceCount === 0

type OwnPackageDialogsProps = {
  readonly project: Project
  readonly unsaved: ProjectEditJournal
  readonly dialog: OpenDialog | null
  readonly onClose: () => void
  readonly onChanged: (packageId: PackageId) => void
  readonly onDeleted: () => void
}

function OwnPackageDialogs({ project, unsaved, dialog, onClose, onChanged, onDeleted }: OwnPackageDialogsProps) {
  const pkg = dialog !== null && 'pkg' in dialog ? dialog.pkg : undefined
  const management = usePackageManagement(pkg?.id)
  const takenIds = [...project.packages.keys()]
  const deletion =
    dialog?.kind === 'delete' && pkg !== undefined ? packageDeletion(project, pkg.id, unsaved) : undefined
  return (
    <>
      <CreatePackageDialog
        open={dialog?.kind === 'create'}
        onOpenChange={onClose}
        takenIds={takenIds}
        createPackage={management.createPackage}
        onCreated={onChanged}
      />
      {pkg !== undefined && (
        <>
          <EditPackageMetadataDialog
            open={dialog?.kind === 'editDetails'}
            onOpenChange={onClose}
            pkg={pkg}
            updatePackageMetadata={management.updatePackageMetadata}
            onUpdated={() => onChanged(pkg.id)}
          />
          <RenamePackageIdDialog
            open={dialog?.kind === 'changeId'}
            onOpenChange={onClose}
            packageId={pkg.id}
            takenIds={takenIds}
            renameLocalPackage={(nextPackageId) => management.renameLocalPackage({ packageId: pkg.id, nextPackageId })}
            onRenamed={onChanged}
          />
        </>
      )}
      {deletion !== undefined && (
        <DeletePackageDialog
          deletion={deletion}
          onOpenChange={onClose}
          removePackage={() => {
            management.removePackage(deletion.pkg.packageId)
          }}
          onDeleted={onDeleted}
        />
      )}
    </>
  )
}

function ProjectMissingPackages() {
  const { tabId, tab, project } = useProjectPage()
  const wording = useErrorWording()
  const [isRetrying, setIsRetrying] = useState(false)
  const { missingPackageIds, usersOf } = getUIProjectModel(project)
  if (missingPackageIds.length === 0) return null
  const missing = missingPackageIds.map((id) => {
    const failure = reasonForMissing(id, tab.dependencyLoadFailures)
    return { id, users: usersOf(id), reason: failure && wording.diagnostic(failure) }
  })
  return (
    <MissingPackages
      packages={missing}
      canRetry={ProjectEditJournal.canReplay(tab.editJournal)}
      isRetrying={isRetrying}
      onRetry={async () => {
        setIsRetrying(true)
        tellOfReload(tabId, await loadMissingPackages(tabId))
        setIsRetrying(false)
      }}
    />
  )
}
