/*
 * Holds the forms that add a dependency from the project, change a version range and reinstall a
 * dependency from another source. The first runs a package command directly and gets its result at
 * once. The other two build a wanted value from the form and pass it to the addition dialog, which
 * calls `add` with it and hands the outcome to the warnings display. None keeps an open state, so
 * the parent mounts one to show it and unmounts it in `onClose`.
 */
import { validRange } from 'semver'
import { z } from 'zod'
import { addProjectDependency } from '#core/editing/packages/dependency-declaration.ts'
import type { RemotePackageLocator } from '#core/model/package-sources/remote-package-locator.ts'
import type { Package } from '#core/model/packages/package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { FormDialog } from '#ui/kit/dialogs/form-dialog.tsx'
import { FormChoiceField } from '#ui/kit/fields/form-choice-field.tsx'
import { FormTextField } from '#ui/kit/fields/form-text-field.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { AdditionDialog } from '#ui/pages/packages/add/addition-dialog.tsx'
import { showAdditionWarnings } from '#ui/pages/packages/add/show-warnings.tsx'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { usePackageCommand } from '#ui/shell/hooks/use-package-command.ts'
import { changeDependencyRange, reinstallDependency } from './dependency-changes.ts'
import type { DependencyRow } from './dependency-rows.ts'

type DialogProps = { readonly pkg: Package; readonly onClose: () => void }

/** Each of these dialogs is open as long as it is mounted. */
export function ProjectDependencyDialog({
  pkg,
  candidates,
  onClose,
}: DialogProps & { candidates: readonly Package[] }) {
  const t = useTranslate()
  const nameOf = usePackageDisplayNameLookup()
  // Bound to the package that receives the dependency, not to the one that is chosen.
  const run = usePackageCommand(pkg.id)
  return (
    <FormDialog
      open
      onOpenChange={onClose}
      title={t('dialogs:addProjectDependency.title')}
      description={t('dialogs:addProjectDependency.description', { name: nameOf(pkg.id) ?? pkg.name })}
      testId="project-dependency-dialog"
      submitTestId="project-dependency-submit"
      submitLabel={t('dialogs:addPackage.submit')}
      schema={z.object({ packageId: z.string().min(1, t('dialogs:addProjectDependency.missing')) })}
      defaultValues={{ packageId: '' }}
      onSubmit={({ packageId }, { refuse }) => {
        // The schema has already refused an empty choice, and the options are the ids of the
        // candidates, so the string can be taken as a package id here.
        const added = run(addProjectDependency(PackageId.trusted(packageId)), { silent: true })
        // A failure goes to `refuse`, which gets the error for the form. Success returns
        // undefined.
        return added.kind === 'failure' ? refuse(added.error) : undefined
      }}
      fields={(form) => (
        <FormChoiceField
          form={form}
          name="packageId"
          label={t('dialogs:addProjectDependency.label')}
          options={candidates.map(({ id, name }) => ({ value: id, label: nameOf(id) ?? name, description: id }))}
          placeholder={t('common:packageSelect.choose')}
          searchPlaceholder={t('common:packageSelect.search')}
          emptyText={t('common:packageSelect.noneFound')}
          testId="project-dependency"
        />
      )}
    />
  )
}

type RowDialogProps = DialogProps & { readonly row: DependencyRow }

/**
 * Starts from the range in the row, or from an empty field if it has none. The field accepts what
 * semver can read as a range: `^1.2.0` passes and `abc` does not. An empty field passes too and
 * becomes undefined after trimming, which stands for no range at all.
 */
export function DependencyVersionDialog({ pkg, row, onClose }: RowDialogProps) {
  const t = useTranslate()
  // A package without a known display name goes by its id.
  const name = usePackageDisplayNameLookup()(row.packageId) ?? row.packageId
  return (
    <AdditionDialog
      open
      onOpenChange={onClose}
      ownPackages={[pkg]}
      title={t('dialogs:changeDependencyVersion.title', { name })}
      submitLabel={t('common:button.change')}
      testId="dependency-version"
      schema={z.object({
        version: z.string().refine((version) => validRange(version) !== null, t('dialogs:addPackage.versionInvalid')),
      })}
      defaultValues={{ version: row.versionRange ?? '' }}
      wantedFor={({ version }) => version.trim() || undefined}
      add={(range, options) => changeDependencyRange({ ownerId: pkg.id, packageId: row.packageId }, range, options)}
      onAdded={showAdditionWarnings}
      fields={(form) => (
        <FormTextField
          form={form}
          name="version"
          label={t('dialogs:addPackage.version')}
          hint={t('dialogs:changeDependencyVersion.hint')}
          testId="dependency-version-range"
        />
      )}
    />
  )
}

/**
 * Has no fields, so its schema and default values are empty and the form serves only to confirm.
 * The wanted value joins the given source with the range already in the row, so reinstalling keeps
 * the declared range. The description names an npm source by its package and any other as owner
 * and repository, such as `team/tools`.
 */
export function ReinstallDialog({ pkg, row, source, onClose }: RowDialogProps & { source: RemotePackageLocator }) {
  const t = useTranslate()
  const name = usePackageDisplayNameLookup()(row.packageId) ?? row.packageId
  const { packageId, versionRange } = row
  return (
    <AdditionDialog
      open
      onOpenChange={onClose}
      ownPackages={[pkg]}
      title={t('dialogs:reinstallDependency.title', { name })}
      description={t('dialogs:reinstallDependency.description', {
        name,
        source: source.kind === 'npm' ? source.packageName : `${source.owner}/${source.repo}`,
      })}
      submitLabel={t('dialogs:reinstallDependency.submit')}
      testId="dependency-reinstall"
      schema={z.object({})}
      defaultValues={{}}
      wantedFor={() => ({ source, versionRange })}
      add={(wanted, options) => reinstallDependency({ ownerId: pkg.id, packageId }, wanted, options)}
      onAdded={showAdditionWarnings}
    />
  )
}
