import { z } from 'zod'
import { FormDialog } from '#ui/kit/dialogs/form-dialog.tsx'
import { FormTextField } from '#ui/kit/fields/form-text-field.tsx'
import { useTranslate } from '#ui/shell/i18n/use-translate.ts'
import type { RemoteAddition } from './add-remote-package.ts'
import { type AdditionDialogProps, AdditionProgressLine, useAdditionForm } from './addition-form.tsx'
import { readGitHubAddress, readGitHubRepository, readGitHubVersion } from './github-address.ts'
import { firstTargetValues, targetOf, targetShape } from './target-package.ts'
import { TargetPackageField } from './target-package-field.tsx'

export function GitHubDialog({ open, onOpenChange, ownPackages, add, onAdded }: AdditionDialogProps<RemoteAddition>) {
  const t = useTranslate()
  const { progress, submit } = useAdditionForm()
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title={t('dialogs:addPackage.github.title')}
      testId="github-dialog"
      schema={z.object({
        repository: z.string().transform((text, context) => {
          const source = readGitHubRepository(text)
          if (source !== undefined) return source
          context.addIssue(t('dialogs:addPackage.github.repositoryInvalid'))
          return z.NEVER
        }),
        folder: z.string(),
        version: z.string().transform((text, context) => {
          const version = readGitHubVersion(text)
          if (version !== undefined) return version
          context.addIssue(t('dialogs:addPackage.github.versionInvalid'))
          return z.NEVER
        }),
        ...targetShape(t, ownPackages),
      })}
      defaultValues={{ repository: '', folder: '', version: '', ...firstTargetValues(ownPackages) }}
      submitLabel={t('dialogs:addPackage.submit')}
      submittingLabel={t('common:button.adding')}
      submitTestId="github-submit"
      errorTestId="github-error"
      canCancelSubmit
      onSubmit={({ repository, folder, version: { versionRange, ...commit }, ...target }, context) => {
        const subdirectory = folder.trim().replace(/^\/+|\/+$/g, '')
        const source = { ...repository, ...(subdirectory !== '' && { subdirectory }), ...commit }
        return submit(context, (options) => add({ source, versionRange, target: targetOf(target) }, options))
      }}
      onSuccess={onAdded}
      fields={(form) => (
        <>
          <FormTextField
            form={form}
            name="repository"
            label={t('common:installField.repo')}
            hint={t('dialogs:addPackage.github.repositoryHint')}
            onType={(text) => {
              const address = readGitHubAddress(text)
              form.setValue('repository', address?.repository ?? text)
              if (address === undefined) return
              if (address.folder !== '') form.setValue('folder', address.folder)
              if (address.ref !== '') form.setValue('version', address.ref)
            }}
            testId="github-repository"
          />
          <FormTextField
            form={form}
            name="folder"
            label={t('common:installField.subdirectory')}
            placeholder={t('dialogs:addPackage.github.folderPlaceholder')}
            testId="github-folder"
          />
          <FormTextField
            form={form}
            name="version"
            label={t('dialogs:addPackage.github.version')}
            placeholder={t('dialogs:addPackage.newestVersion')}
            testId="github-version"
          />
          <TargetPackageField form={form} ownPackages={ownPackages} />
          <AdditionProgressLine progress={progress} />
        </>
      )}
    />
  )
}
