/*
 * Asks for the name and id of a new package and creates it on submit. While the id has not been
 * typed by hand, each change of the name writes a suggested free id into the id field. The schema
 * checks both fields against the rules and the taken ids; createPackage may still refuse, and its
 * error is then handed back to the form.
 */
import { useState } from 'react'
import { z } from 'zod'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { Result } from '#core/values/result.ts'
import { FormDialog } from '#ui/kit/dialogs/form-dialog.tsx'
import { FormTextField } from '#ui/kit/fields/form-text-field.tsx'
import { nameSchema } from '#ui/kit/fields/name-schema.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { suggestedPackageId } from './add/suggested-package-id.ts'
import { PackageFields } from './package-fields.ts'
import { refusedField } from './refused-field.ts'

type CreatePackageDialogProps = {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
  readonly takenIds: readonly PackageId[]
  readonly createPackage: (input: NewPackage) => Result<PackageId, DisplayError>
  readonly onCreated: (packageId: PackageId) => void
}

type NewPackage = { readonly packageId: string; readonly name: string }

/** The id follows the name until the user has typed one. */
export function CreatePackageDialog({
  open,
  onOpenChange,
  takenIds,
  createPackage,
  onCreated,
}: CreatePackageDialogProps) {
  const t = useTranslate()
  // True while the id field holds a text of the user's own. It is set by typing alone, not by the
  // suggestions written into the field.
  const [isIdTyped, setIsIdTyped] = useState(false)
  function change(next: boolean) {
    // Without this reset, an id typed before closing would keep the next package's id from
    // following its name.
    setIsIdTyped(false)
    onOpenChange(next)
  }
  return (
    <FormDialog
      open={open}
      onOpenChange={change}
      title={t('dialogs:createPackage.title')}
      testId="create-package-dialog"
      schema={z.object({ name: nameSchema(t), packageId: PackageFields.id(t, takenIds) })}
      defaultValues={{ name: '', packageId: '' }}
      submitTestId="create-package-submit"
      onSubmit={(input, { refuse }) => {
        const created = createPackage(input)
        if (created.kind === 'success') return created.value
        // The dialog tries to tie the error to the name or the id, the two fields a user can
        // correct here.
        return refuse(created.error, refusedField(created.error, ['name', 'packageId']))
      }}
      onSuccess={onCreated}
      fields={(form) => (
        <>
          <FormTextField
            form={form}
            name="name"
            label={t('dialogs:nameField.label')}
            onType={(name) => {
              form.setValue('name', name)
              // Typing "Season Pass" suggests "season-pass", or "season-pass-2" when that is
              // taken. A blank name empties the id, since suggestedPackageId would otherwise offer
              // its fallback for it.
              if (!isIdTyped) form.setValue('packageId', name.trim() === '' ? '' : suggestedPackageId(name, takenIds))
            }}
            testId="create-package-name"
          />
          <FormTextField
            form={form}
            name="packageId"
            label={t('dialogs:packageIdField.label')}
            hint={t('dialogs:packageIdField.hint')}
            onType={(packageId) => {
              // Clearing the field counts as not typed, so the id follows the name again from the
              // next change of the name on.
              setIsIdTyped(packageId !== '')
              form.setValue('packageId', packageId)
            }}
            testId="create-package-id"
          />
        </>
      )}
    />
  )
}
