/*
 * Asks for a new ID for one package in a single-field form and hands the entry to the caller, who
 * does the renaming. The schema checks the entry against the IDs already taken before the submit
 * handler runs. What the handler then gets from the caller decides how it goes on: stay open,
 * refuse with an error, or hand the new ID to the success callback.
 */
import { z } from 'zod'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { Result } from '#core/values/result.ts'
import { FormDialog } from '#ui/kit/dialogs/form-dialog.tsx'
import { FormTextField } from '#ui/kit/fields/form-text-field.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { PackageFields } from './package-fields.ts'
import { refusedField } from './refused-field.ts'

/**
 * Lets a caller answer at once or with a promise; the `await` in the submit handler takes both.
 */
type MaybeLater<Value> = Value | Promise<Value>

type RenamePackageIdDialogProps = {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
  readonly packageId: PackageId
  readonly takenIds: readonly PackageId[]
  /** Gives undefined when the user has turned back on the way. */
  readonly renameLocalPackage: (nextPackageId: string) => MaybeLater<Result<PackageId, DisplayError> | undefined>
  /**
   * Gets the ID out of the success result, not the text that was typed.
   */
  readonly onRenamed?: (packageId: PackageId) => void
}

export function RenamePackageIdDialog({
  open,
  onOpenChange,
  packageId,
  takenIds,
  renameLocalPackage,
  onRenamed,
}: RenamePackageIdDialogProps) {
  const t = useTranslate()
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      resetKey={packageId}
      title={t('dialogs:renamePackageId.title')}
      description={t('dialogs:renamePackageId.description')}
      testId="rename-package-id-dialog"
      submitTestId="rename-package-id-submit"
      errorTestId="rename-package-id-root-error"
      submitLabel={t('common:button.change')}
      submittingLabel={t('common:button.changing')}
      schema={z.object({ id: PackageFields.id(t, takenIds) })}
      defaultValues={{ id: String(packageId) }}
      requireDirty
      submitDisabled={({ values }) => values.id.trim() === packageId}
      onSubmit={async ({ id }, { refuse, stay }) => {
        const renamed = await renameLocalPackage(id)
        // Must come before `kind` is read, since turning back gives no result object at all.
        if (renamed === undefined) return stay()
        if (renamed.kind === 'success') return renamed.value
        // The error calls the field `packageId`, the form calls it `id`. An error about
        // `packageId` therefore lands on the input, while any other gives undefined and concerns
        // the form as a whole.
        return refuse(renamed.error, refusedField(renamed.error, ['packageId']) && 'id')
      }}
      onSuccess={onRenamed}
      fields={(form) => (
        <FormTextField
          form={form}
          name="id"
          label={t('dialogs:renamePackageId.label')}
          hint={t('dialogs:packageIdField.hint')}
          testId="rename-package-id-input"
        />
      )}
    />
  )
}
