/*
 * Asks for a GitHub repository, a folder in it and a version, and turns the answers into the
 * source and version range that are to be added. A full page address may be given in the
 * repository field. It is spread over the three fields in two places: by takeAddressApart in the
 * visible form, and once more in the schema when the form is submitted. Only after that does the
 * schema read the repository and the version.
 */
import { z } from 'zod'
import type { DialogForm } from '#ui/kit/dialogs/use-dialog-form.ts'
import { FormTextField } from '#ui/kit/fields/form-text-field.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { RemoteAddition } from './add-remote-package.ts'
import { AdditionDialog, type AdditionDialogProps } from './addition-dialog.tsx'
import { type GitHubFields, readGitHubRepository, readGitHubVersion, withAddressTakenApart } from './github-address.ts'

export function GitHubDialog(props: AdditionDialogProps<RemoteAddition>) {
  const t = useTranslate()
  const address = z.object({ repository: z.string(), folder: z.string(), version: z.string() })
  // Reads the fields once the address has been taken apart, so the repository must be
  // "owner/repository" by now. An empty version is valid and gives an object without range or
  // commit.
  const parts = z.object({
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
  })
  return (
    <AdditionDialog
      {...props}
      title={t('dialogs:addPackage.github.title')}
      testId="github"
      // Enter submits the address while it still stands in its field.
      schema={address.transform(withAddressTakenApart).pipe(parts)}
      defaultValues={{ repository: '', folder: '', version: '' }}
      wantedFor={({ repository, folder, version: { versionRange, ...commit } }, target) => {
        // Slashes at both ends are dropped, so "/packages/ui/" becomes "packages/ui", and "/"
        // alone counts as no folder.
        const subdirectory = folder.trim().replace(/^\/+|\/+$/g, '')
        // A commit belongs to the source, a range stands beside it. "^1.2.0" thus leaves the
        // source as it is, while 40 hex digits end up in it as commitSha with versionRange
        // undefined. Without a folder the subdirectory key is left out, not set to an empty text.
        const source = { ...repository, ...(subdirectory !== '' && { subdirectory }), ...commit }
        return { source, versionRange, target }
      }}
      fields={(form) => (
        <>
          <FormTextField
            form={form}
            name="repository"
            label={t('common:installField.repo')}
            hint={t('dialogs:addPackage.github.repositoryHint')}
            onWholeText={(text) => takeAddressApart(form, text)}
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
        </>
      )}
    />
  )
}

/** False for a text that is no address. */
function takeAddressApart(form: DialogForm<GitHubFields>, text: string): boolean {
  const { folder, version } = form.values
  const entered = { repository: text, folder, version }
  const fields = withAddressTakenApart(entered)
  // Compares identity, not content: withAddressTakenApart hands back the very object it was given
  // when the text is no address. A copy returned there would make every text count as an address.
  if (fields === entered) return false
  for (const name of ['repository', 'folder', 'version'] as const) form.setValue(name, fields[name])
  return true
}
