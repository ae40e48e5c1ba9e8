/*
 * Asks for an npm package and a version range, and turns them into what is to be added. The schema
 * does the reading: the name field comes out as a package source, so wantedFor only has to rename
 * it. The version stays a text that semver must accept as a range; an empty one passes, since
 * semver reads it as any version, and is then handed on as undefined.
 */
import { validRange } from 'semver'
import { z } from 'zod'
import { FormTextField } from '#ui/kit/fields/form-text-field.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { RemoteAddition } from './add-remote-package.ts'
import { AdditionDialog, type AdditionDialogProps } from './addition-dialog.tsx'
import { readRegistryPackage } from './registry-package.ts'

export function RegistryDialog(props: AdditionDialogProps<RemoteAddition>) {
  const t = useTranslate()
  return (
    <AdditionDialog
      {...props}
      title={t('dialogs:addPackage.registry.title')}
      testId="registry"
      schema={z.object({
        packageName: z.string().transform((text, context) => {
          // Takes a bare name as well as the address of a package page, such as one ending in
          // "/package/left-pad". When neither gives a source, the issue added below makes the
          // field fail, and z.NEVER just satisfies the type.
          const source = readRegistryPackage(text)
          if (source !== undefined) return source
          context.addIssue(t('dialogs:addPackage.registry.nameInvalid'))
          return z.NEVER
        }),
        version: z.string().refine((version) => validRange(version) !== null, t('dialogs:addPackage.versionInvalid')),
      })}
      defaultValues={{ packageName: '', version: '' }}
      wantedFor={({ packageName: source, version }, target) => ({
        source,
        versionRange: version.trim() || undefined,
        target,
      })}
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
        </>
      )}
    />
  )
}
