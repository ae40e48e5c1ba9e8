/*
 * Asks for the name of a new project, hands it to createProject and acts on the outcome. The first
 * attempt carries no folder. If creating fails, the folder from the outcome is kept and shown, and
 * the next attempt passes it along with the corrected name. Closing the dialog forgets the folder.
 */
import { useState } from 'react'
import { z } from 'zod'
import { Button } from '#ui/kit/button.tsx'
import { FormDialog } from '#ui/kit/dialogs/form-dialog.tsx'
import { FormTextField } from '#ui/kit/fields/form-text-field.tsx'
import { nameSchema } from '#ui/kit/fields/name-schema.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { ChosenFolder, NewProject } from '#ui/shell/persistence/create-project.ts'
import type { CreationOutcome } from '#ui/shell/persistence/use-project-lifecycle.ts'

type CreateProjectDialogProps = {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
  /**
   * The outcome tells three cases apart: nothing was chosen, the project was opened, or it failed
   * with an error and a folder.
   */
  readonly createProject: (project: NewProject) => Promise<CreationOutcome>
  /** Null when the user cancels. */
  readonly chooseFolder: () => Promise<ChosenFolder | null>
}

/** Asks for the name alone; the system asks for the place, and only once. */
export function CreateProjectDialog({ open, onOpenChange, createProject, chooseFolder }: CreateProjectDialogProps) {
  const t = useTranslate()
  // Undefined until an attempt has failed. From then on the dialog shows the path and a button to
  // change it; a cancelled choice keeps the present folder.
  const [folder, setFolder] = useState<ChosenFolder>()
  function close(next: boolean) {
    // Without this, the folder of an abandoned attempt would still be set when the dialog is
    // opened again.
    setFolder(undefined)
    onOpenChange(next)
  }
  return (
    <FormDialog
      open={open}
      onOpenChange={close}
      title={t('dialogs:createProject.title')}
      testId="create-project-dialog"
      schema={z.object({ name: nameSchema(t) })}
      defaultValues={{ name: '' }}
      submitLabel={folder === undefined ? t('dialogs:createProject.submit') : t('common:button.create')}
      submitTestId="create-project-submit"
      onSubmit={async ({ name }, { refuse, stay }) => {
        const outcome = await createProject({ name, folder })
        // Choosing nothing is no error: the dialog stays as it is, without a message.
        if (outcome.kind === 'nothingChosen') return stay()
        if (outcome.kind === 'opened') return undefined
        // Reached only on failure, since both other outcomes have returned. The folder is stored
        // before refusing, so that the person can change the name and submit again for the same
        // place.
        setFolder(outcome.folder)
        // The error is attached to the name field.
        return refuse(outcome.error, 'name')
      }}
      fields={(form) => (
        <>
          <FormTextField
            form={form}
            name="name"
            label={t('dialogs:nameField.label')}
            hint={folder === undefined ? t('dialogs:createProject.nameHint') : undefined}
            testId="create-project-name"
          />
          {folder !== undefined && (
            <div className="flex items-center gap-3" data-testid="create-project-folder">
              <p className="wrap-anywhere min-w-0 flex-1">
                {t('dialogs:createProject.folder', { path: folder.directory.path })}
              </p>
              <Button
                size="small"
                held={form.submitting}
                onClick={async () => setFolder((await chooseFolder()) ?? folder)}
              >
                {t('dialogs:createProject.changeFolder')}
              </Button>
            </div>
          )}
        </>
      )}
    />
  )
}
