/*
 * Offers the commands for opening and creating a project to the window frame, and holds the dialog
 * in which a project is created. Opening runs at once through the shared openings, while the
 * create command only shows the dialog, which then calls back for the folder and the creation.
 */
import { useEffect, useState } from 'react'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { showError } from '#ui/kit/notices/toasts.tsx'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import { offerFrameCommands } from '#ui/shell/navigation/frame-commands.ts'
import type { ChosenFolder } from '#ui/shell/persistence/create-project.ts'
import { useProjectLifecycle } from '#ui/shell/persistence/use-project-lifecycle.ts'
import { CreateProjectDialog } from './create-project-dialog.tsx'
import { closeOpenFailure, useOpenProjects } from './project-openings.tsx'

/** Opens and creates projects from whatever page is shown; stands once inside the router. */
export function ProjectEntrance() {
  const { openProject } = useOpenProjects()
  const { createProject } = useProjectLifecycle()
  const [isCreating, setIsCreating] = useState(false)
  // What the offer returns is the effect's cleanup. It is offered anew only when openProject
  // changes, which is why that function has to be memoized.
  useEffect(() => offerFrameCommands({ openProject, createProject: () => setIsCreating(true) }), [openProject])
  return (
    <CreateProjectDialog
      open={isCreating}
      onOpenChange={setIsCreating}
      createProject={async (project) => {
        const outcome = await createProject(project)
        // A failure from earlier is out of date once a project is open. Other outcomes leave its
        // card standing, and the dialog gets each outcome to act on.
        if (outcome.kind === 'opened') closeOpenFailure()
        return outcome
      }}
      chooseFolder={chooseFolder}
    />
  )
}

async function chooseFolder(): Promise<ChosenFolder | null> {
  try {
    // Awaited inside the try, so that a missing bridge and a rejected call both end as an error
    // notice and null.
    const directory = await requireHostBridge().selectDirectory()
    return directory && { kind: 'parent', directory }
  } catch (thrown) {
    showError(DisplayError.fromUnknown(thrown))
    return null
  }
}
