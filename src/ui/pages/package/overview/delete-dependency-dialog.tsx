import type { Package, PackageRef } from '#core/model/packages/package.ts'
import { removeDependency } from '#core/model/project/edits/project-package-edits.ts'
import type { Project } from '#core/model/project/project.ts'
import { newErrors } from '#core/validation/deletion/new-errors.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type ImpactSection, itemsBlock } from '#ui/kit/dialogs/impact-blocks.tsx'
import { ImpactDeleteDialog } from '#ui/kit/dialogs/impact-delete-dialog.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useImpactCheck } from '#ui/pages/deletion/use-impact-check.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import { usePackageManagement } from '#ui/shell/hooks/use-package-management.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { StoreMutationError } from '#ui/shell/workspace/store-mutation-error.ts'

type DependencyDeletion = {
  /** They are in the project for this dependency alone. */
  readonly removedPackages: readonly PackageRef[]
  /** By package, the errors that it would get. */
  readonly newErrors: readonly (PackageRef & { readonly errors: readonly Finding[] })[]
}

type DeleteDependencyDialogProps = {
  readonly pkg: Package
  readonly dependencyPackageId: PackageId
  readonly onClose: () => void
}

/** Open as long as it is mounted. */
export function DeleteDependencyDialog({ pkg, dependencyPackageId, onClose }: DeleteDependencyDialogProps) {
  const t = useTranslate()
  const nameOf = usePackageDisplayNameLookup()
  const { lineIn } = useFindingWording()
  const management = usePackageManagement(pkg.id)
  const impactCheck = useImpactCheck(pkg.id, dependencyPackageId, dependencyDeletion)
  const nameOfRef = ({ packageId, packageName }: PackageRef) => nameOf(packageId) ?? packageName

  function sectionsOf({ removedPackages, newErrors: broken }: DependencyDeletion): readonly ImpactSection[] {
    const removal: ImpactSection = {
      key: 'removedPackages',
      kind: 'consequence',
      title: t('dialogs:deleteDependency.removedPackages', { count: removedPackages.length }),
      hint: t('dialogs:deleteDependency.removedPackagesHint'),
      blocks: [{ kind: 'bullets', texts: removedPackages.map(nameOfRef) }],
    }
    return [
      ...(removedPackages.length === 0 ? [] : [removal]),
      ...broken.map(
        ({ errors, ...ref }): ImpactSection => ({
          key: ref.packageId,
          kind: 'consequence',
          title: t('dialogs:deleteDependency.newErrors', { name: nameOfRef(ref), count: errors.length }),
          blocks: [
            itemsBlock(errors, (error) => {
              const { key, message: label, to } = lineIn('package')(error)
              return { key, label, to }
            }),
          ],
        }),
      ),
    ]
  }
  return (
    <ImpactDeleteDialog
      onOpenChange={onClose}
      title={t('dialogs:deleteDependency.title')}
      description={t('dialogs:deleteDependency.description', {
        user: nameOfRef(pkg.toRef()),
        name: nameOf(dependencyPackageId) ?? dependencyPackageId,
      })}
      testId="delete-dependency-dialog"
      confirmTestId="delete-dependency-confirm"
      targetKey={`${pkg.id}:${dependencyPackageId}`}
      impactCheck={impactCheck}
      sectionsOf={sectionsOf}
      onConfirm={() => {
        management.removeDependency(dependencyPackageId)
      }}
    />
  )
}

/** Found out by trying it. Packages that use this one may lose what they have through it. */
function dependencyDeletion(
  before: Project,
  pkg: Package,
  dependencyPackageId: PackageId,
): Result<DependencyDeletion, DisplayError> {
  const removed = removeDependency({ project: before, packageId: pkg.id, dependencyPackageId })
  if (removed.kind === 'failure') return Result.mapError(removed, StoreMutationError.mapCommandFailure)
  const { project: after, removedPackageIds } = removed.value
  const tried = { before, after, catalog: useCatalogStore.getState().catalog }
  const affected = [pkg, ...before.dependencyGraph.getTransitiveReverseDependents(pkg.id)]
  return Result.success({
    removedPackages: removedPackageIds.map((id) => before.packageRef(id)),
    newErrors: affected
      .map((each) => ({ ...each.toRef(), errors: newErrors(tried, each.id) }))
      .filter(({ errors }) => errors.length > 0),
  })
}
