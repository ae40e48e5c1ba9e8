import { validRange } from 'semver'
import { z } from 'zod'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import { Result } from '#core/values/result.ts'
import { FormDialog } from '#ui/kit/dialogs/form-dialog.tsx'
import { FormTextField } from '#ui/kit/fields/form-text-field.tsx'
import { useTranslate } from '#ui/shell/i18n/use-translate.ts'
import type { RemoteAddition } from './add-remote-package.ts'
import { type AdditionDialogProps, AdditionProgressLine, useAdditionForm } from './addition-form.tsx'
import { firstTargetValues, targetOf, targetShape } from './target-package.ts'
import { TargetPackageField } from './target-package-field.tsx'

export function RegistryDialog({ open, onOpenChange, ownPackages, add, onAdded }: AdditionDialogProps<RemoteAddition>) {
  const t = useTranslate()
  const { progress, submit } = useAdditionForm()
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title={t('dialogs:addPackage.registry.title')}
      testId="registry-dialog"
      schema={z.object({
        packageName: z
          .string()
          .refine((name) => PackageSource.npm(name).kind === 'success', t('dialogs:addPackage.registry.nameInvalid')),
        version: z.string().refine((version) => validRange(version) !== null, t('dialogs:addPackage.versionInvalid')),
        ...targetShape(t, ownPackages),
      })}
      defaultValues={{ packageName: '', version: '', ...firstTargetValues(ownPackages) }}
      submitLabel={t('dialogs:addPackage.submit')}
      submittingLabel={t('common:button.adding')}
      submitTestId="registry-submit"
      errorTestId="registry-error"
      canCancelSubmit
      onSubmit={({ packageName, version, ...target }, context) =>
        submit(context, (options) => {
          const source = Result.unwrap(PackageSource.npm(packageName))
          return add({ source, versionRange: version.trim() || undefined, target: targetOf(target) }, options)
        })
      }
      onSuccess={onAdded}
      fields={(form) => (
        <>
          <FormTextField
            form={form}
            name="packageName"
            label={t('common:installField.packageName')}
            testId="registry-name"
          />
          <FormTextField
            form={form}
            name="version"
            label={t('dialogs:addPackage.version')}
            placeholder={t('dialogs:addPackage.newestVersion')}
            testId="registry-version"
          />
          <TargetPackageField form={form} ownPackages={ownPackages} />
          <AdditionProgressLine progress={progress} />
        </>
      )}
    />
  )
}
