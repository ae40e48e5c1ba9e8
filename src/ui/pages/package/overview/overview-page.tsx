import { useState } from 'react'
import { useNavigate } from 'react-router'
import { ADVANCED_HOME_ROUTE, AppRoutes } from '#core/contract/app-routes.ts'
import type { Package } from '#core/model/packages/package.ts'
import { PageHeader } from '#ui/kit/layout/page-header.tsx'
import { Section } from '#ui/kit/layout/section.tsx'
import { MenuItem, MenuSeparator } from '#ui/kit/popups/menu.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { DeletePackageDialog } from '#ui/pages/packages/delete-package-dialog.tsx'
import { EditPackageMetadataDialog } from '#ui/pages/packages/edit-package-metadata-dialog.tsx'
import { packageDeletion } from '#ui/pages/packages/package-deletion.ts'
import type { PackageAction } from '#ui/pages/packages/package-list.tsx'
import { RenamePackageIdDialog } from '#ui/pages/packages/rename-package-id-dialog.tsx'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { usePackageManagement } from '#ui/shell/hooks/use-package-management.ts'
import { editAndMoveOn } from '#ui/shell/workspace/tab-moves.ts'

export function PackageOverviewPage() {
  const t = useTranslate()
  const { pkg, isEditable } = usePackagePage()
  const name = usePackageDisplayNameLookup()(pkg.id) ?? pkg.name
  const [dialog, setDialog] = useState<PackageAction | null>(null)
  return (
    <>
      <PageHeader
        title={name}
        note={pkg.id}
        menu={
          <>
            {isEditable && (
              <>
                <MenuItem onSelect={() => setDialog('editDetails')} testId="package-edit-details">
                  {t('pages:packages.action.editDetails')}
                </MenuItem>
                <MenuItem onSelect={() => setDialog('changeId')} testId="package-change-id">
                  {t('pages:packages.action.changeId')}
                </MenuItem>
                <MenuSeparator />
              </>
            )}
            <MenuItem destructive onSelect={() => setDialog('delete')} testId="package-delete">
              {t('pages:packages.action.delete')}
            </MenuItem>
          </>
        }
      />
      <main data-testid="package-overview" className="min-h-0 flex-1 overflow-y-auto">
        <Section title={t('pages:packageOverview.contents')}>
          <Counts pkg={pkg} />
        </Section>
      </main>
      <PackageDialogs dialog={dialog} onClose={() => setDialog(null)} />
    </>
  )
}

/** How much there is of everything that a package can hold. */
function Counts({ pkg }: { pkg: Package }) {
  const t = useTranslate()
  const counts = [
    [t('common:tree.domainModels'), pkg.domainTypes.size],
    [t('common:tree.masterData'), pkg.masterDataResources.size],
    [t('common:tree.userData'), pkg.userDataResources.size],
    [t('common:tree.actionTransforms'), pkg.actionTransforms.size],
    [t('common:tree.uiComponents'), pkg.uiComponents.size],
  ] as const
  return (
    <dl className="grid max-w-4xl grid-cols-5 overflow-hidden rounded-md border border-border bg-surface @max-[672px]/page:grid-cols-2">
      {counts.map(([label, count]) => (
        <div
          key={label}
          className="flex flex-col-reverse border-border border-l px-3 py-2 shadow-[0_-1px] shadow-border first:border-l-0"
        >
          <dt className="text-muted">{label}</dt>
          <dd className="text-lg tabular-nums">{count}</dd>
        </div>
      ))}
    </dl>
  )
}

/** Change of ID and deletion take the shown page along. */
function PackageDialogs({ dialog, onClose }: { dialog: PackageAction | null; onClose: () => void }) {
  const navigate = useNavigate()
  const { tab, project, pkg } = usePackagePage()
  const { updatePackageMetadata, renameLocalPackage, removePackage } = usePackageManagement(pkg.id)
  const deletion = dialog === 'delete' ? packageDeletion(project, pkg.id, tab.editJournal) : undefined
  return (
    <>
      <EditPackageMetadataDialog
        open={dialog === 'editDetails'}
        onOpenChange={onClose}
        pkg={pkg}
        updatePackageMetadata={updatePackageMetadata}
      />
      <RenamePackageIdDialog
        open={dialog === 'changeId'}
        onOpenChange={onClose}
        packageId={pkg.id}
        takenIds={[...project.packages.keys()]}
        renameLocalPackage={(nextPackageId) =>
          editAndMoveOn({
            edit: () => renameLocalPackage({ packageId: pkg.id, nextPackageId }, { silentOnFailure: true }),
            to: AppRoutes.packageUrl,
            navigate,
          })
        }
      />
      {deletion !== undefined && (
        <DeletePackageDialog
          deletion={deletion}
          onOpenChange={onClose}
          removePackage={() =>
            editAndMoveOn({ edit: () => removePackage(pkg.id), to: () => ADVANCED_HOME_ROUTE, navigate })
          }
        />
      )}
    </>
  )
}
