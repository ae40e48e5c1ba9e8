/*
 * Asks for confirmation before a package drops a dependency, and shows what the removal would
 * affect. The impact check runs for the pair of package and dependency, its result is turned into
 * sections for the dialog, and the dependency is removed only on confirmation.
 */
import type { Package } from '#core/model/packages/package.ts'
import { analyzeProjectDependencyDeletionImpact } from '#core/validation/deletion/dependency-deletion.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { ImpactDeleteDialog } from '#ui/kit/dialogs/impact-delete-dialog.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { deletionSections } from '#ui/pages/deletion/impact-sections.ts'
import { impactCheckOf, useImpactCheck } from '#ui/pages/deletion/use-impact-check.ts'
import { useSectionNames } from '#ui/pages/deletion/use-section-names.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { usePackageManagement } from '#ui/shell/hooks/use-package-management.ts'

/**
 * Created once at module level, so each render passes the same check to `useImpactCheck`. The
 * dependency's id joins the common question as `firstHopPackageId`, the package at which the
 * analysed path starts.
 */
const dependencyImpact = impactCheckOf((question, firstHopPackageId: PackageId) =>
  analyzeProjectDependencyDeletionImpact({ ...question, firstHopPackageId }),
)

type DeleteDependencyDialogProps = {
  readonly pkg: Package
  readonly dependencyPackageId: PackageId
  readonly onClose: () => void
}

/** Open as long as it is mounted. */
export function DeleteDependencyDialog({ pkg, dependencyPackageId, onClose }: DeleteDependencyDialogProps) {
  // The dialog has no open state: `onClose` must make the parent unmount it.
  const t = useTranslate()
  const names = useSectionNames()
  const nameOf = usePackageDisplayNameLookup()
  const management = usePackageManagement(pkg.id)
  return (
    <ImpactDeleteDialog
      onOpenChange={onClose}
      title={t('dialogs:deleteDependency.title')}
      description={t('dialogs:deleteDependency.description', {
        user: names.packageName(pkg.toRef()),
        name: nameOf(dependencyPackageId) ?? dependencyPackageId,
      })}
      testId="delete-dependency-dialog"
      confirmTestId="delete-dependency-confirm"
      targetKey={`${pkg.id}:${dependencyPackageId}`}
      impactCheck={useImpactCheck(pkg.id, dependencyPackageId, dependencyImpact)}
      sectionsOf={(impact) => deletionSections.dependency(impact, names)}
      onConfirm={() => {
        // Removes the entry from `pkg`, the package whose management was requested above.
        management.removeDependency(dependencyPackageId)
      }}
    />
  )
}
