import { z } from 'zod'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { Result } from '#core/values/result.ts'
import { FormDialog } from '#ui/kit/dialogs/form-dialog.tsx'
import { FormTextField } from '#ui/kit/fields/form-text-field.tsx'
import { nameSchema } from '#ui/kit/fields/name-schema.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { PackageFields } from './package-fields.ts'

type PackageMetadata = { readonly name: string; readonly version: string }

type EditPackageMetadataDialogProps = {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
  readonly pkg: PackageMetadata & { readonly id: PackageId }
  /** Takes what has changed. */
  readonly updatePackageMetadata: (update: Partial<PackageMetadata>) => Result<unknown, DisplayError>
  readonly onUpdated?: () => void
}

export function EditPackageMetadataDialog({
  open,
  onOpenChange,
  pkg,
  updatePackageMetadata,
  onUpdated,
}: EditPackageMetadataDialogProps) {
  const t = useTranslate()
  const { id, name, version } = pkg
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      resetKey={id}
      title={t('dialogs:editPackageMetadata.title')}
      description={t('dialogs:editPackageMetadata.description')}
      testId="edit-package-metadata-dialog"
      submitTestId="edit-package-metadata-submit"
      errorTestId="edit-package-metadata-error"
      submitLabel={t('common:button.change')}
      submittingLabel={t('common:button.changing')}
      schema={z.object({ name: nameSchema(t), version: PackageFields.version(t) })}
      defaultValues={{ name, version }}
      requireDirty
      onSubmit={(values, { refuse }) => {
        const updated = updatePackageMetadata({
          ...(values.name !== name && { name: values.name }),
          ...(values.version !== version && { version: values.version }),
        })
        return updated.kind === 'failure' ? refuse(updated.error) : undefined
      }}
      onSuccess={onUpdated}
      fields={(form) =>
        (['name', 'version'] as const).map((field) => (
          <FormTextField
            key={field}
            form={form}
            name={field}
            label={t(`dialogs:editPackageMetadata.${field}`)}
            testId={`edit-package-${field}`}
          />
        ))
      }
    />
  )
}
