/*
 * Runs the opening of projects and keeps, outside of any component, which ones are under way and
 * the last failure. Each way in, by folder, from the recent list or as a retry, becomes one call
 * that differs only in how the folder is selected and what is known beforehand. That call lists
 * the project as opening, loads it, takes it off the list again and records a failure. It then
 * decides whether to lead the user to the start page or only to tell them.
 */
import { useMemo } from 'react'
import { useNavigate } from 'react-router'
import { create } from 'zustand'
import type { RecentProject } from '#core/contract/reply-schemas.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import { showNotice } from '#ui/kit/notices/toasts.tsx'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import { TranslatedText } from '#ui/shell/i18n/translated-text.tsx'
import { showStartPage } from '#ui/shell/navigation/show-tab.ts'
import { chooseProjectFolder, type ProjectSelection } from '#ui/shell/persistence/open-project.ts'
import { type ProjectLifecycle, useProjectLifecycle } from '#ui/shell/persistence/use-project-lifecycle.ts'
import { captureActiveWorkspaceOwner, isActiveWorkspaceOwnerCurrent } from '#ui/shell/workspace/workspace-owner.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import { readRecentProjects } from './recent-project-list.ts'

/** A project that did not open. What it says to do has paths in it, so that it stays until a project opens. */
export type OpenFailure = {
  readonly error: DisplayError
  /** Missing when the folder was refused before it had a name. */
  readonly project?: ProjectName
  /** Opens it once more without asking for the folder. */
  readonly selection?: ProjectSelection
  /** Of a recent project whose folder is gone. */
  readonly goneRecentId?: string
}

type ProjectName = { readonly name: string; readonly path: string }

type ProjectOpenings = {
  /** On their way into a tab. */
  readonly opening: readonly ProjectName[]
  readonly failure: OpenFailure | null
}

export const useProjectOpenings = create<ProjectOpenings>()(() => ({ opening: [], failure: null }))

const { getState, setState } = useProjectOpenings

/**
 * The state is merged, so the openings under way are untouched.
 */
export const closeOpenFailure = (): void => setState({ failure: null })

type OpenProjects = {
  /** Asks for the folder. */
  openProject(): Promise<void>
  openRecentProject(project: RecentProject): Promise<void>
  retry(): Promise<void>
}

export function useOpenProjects(): OpenProjects {
  const { loadProjectFromSelection: load } = useProjectLifecycle()
  const navigate = useNavigate()
  // Keeps the functions the same between renders; the effect that offers openProject as a command
  // depends on it.
  return useMemo(() => {
    const goHome = () => showStartPage(navigate)
    return {
      openProject: () => open({ selection: chooseProjectFolder }, load, goHome),
      openRecentProject: ({ id, name, displayPath }) =>
        open(
          {
            // The host is asked again each time this runs, so a retry goes by the id and not by an
            // earlier answer.
            selection: () => requireHostBridge().openRecentProject({ recentProjectId: id }),
            project: { name, path: displayPath },
            recentId: id,
          },
          load,
          goHome,
        ),
      async retry() {
        // Read at the time of the call, so that the memoized function does not hold an old
        // failure. Without a selection there is nothing to repeat.
        const { failure } = getState()
        if (failure?.selection === undefined) return
        await open({ selection: failure.selection, project: failure.project }, load, goHome)
      },
    }
  }, [load, navigate])
}

type Wanted = {
  readonly selection: ProjectSelection
  /** Unknown until the user has chosen a folder. */
  readonly project?: ProjectName | undefined
  readonly recentId?: string
}

async function open(
  { selection, project: known, recentId }: Wanted,
  load: ProjectLifecycle['loadProjectFromSelection'],
  goHome: () => void,
): Promise<void> {
  // Taken before the first wait, because the user can change tabs while the project loads.
  const owner = captureActiveWorkspaceOwner()
  let project = known
  // Keeps the very object that enters the list, as it is removed by identity later.
  const begin = (begun: ProjectName) => {
    project = begun
    setState(({ opening }) => ({ opening: [...opening, begun] }))
  }
  if (known !== undefined) begin(known)
  const outcome = await load(async () => {
    const selected = await selection()
    // A folder just chosen gets its name only here; a cancelled choice never shows as opening.
    if (known === undefined && selected?.kind === 'open') begin(selected.project)
    return selected
  })
  // If nothing had begun, project is undefined and the list keeps all its entries.
  setState(({ opening }) => ({ opening: opening.filter((other) => other !== project) }))
  // Not waited for; it catches its own errors.
  void readRecentProjects()
  if (outcome.kind !== 'failed') {
    // An outcome that is neither failed nor opened leaves an earlier failure in place.
    if (outcome.kind === 'opened') closeOpenFailure()
    return
  }
  const { error, project: folder, isFolderMissing } = outcome
  const isGone = isFolderMissing && recentId !== undefined
  // A recent project whose folder is gone gets the id for removal and no selection. One that
  // failed otherwise keeps its selection. A folder picked by hand is wrapped in a selection that
  // returns it without asking again.
  setState({
    failure: {
      error,
      ...(project && { project }),
      ...(isGone && { goneRecentId: recentId }),
      ...(!isGone && known !== undefined && { selection }),
      ...(known === undefined && folder && { selection: async () => ({ kind: 'open', project: folder }) }),
    },
  })
  // Without an active tab there is no one to lead away from a project; the stored failure is
  // enough.
  if (useWorkspaceStore.getState().activeTabId === null) return
  if (isActiveWorkspaceOwnerCurrent(owner)) goHome()
  // Who has gone on to another tab is at work there.
  else tellOfFailure(goHome, project?.name)
}

/**
 * The action only leads to the start page, so it shows whichever failure is stored by then.
 */
const tellOfFailure = (goHome: () => void, name: string | undefined): void =>
  showNotice({
    id: 'project-not-opened',
    message:
      name === undefined ? (
        <TranslatedText textKey="pages:welcome.openFailure.titleUnnamed" />
      ) : (
        <TranslatedText textKey="pages:welcome.openFailure.title" name={name} />
      ),
    actionLabel: <TranslatedText textKey="pages:welcome.openFailure.show" />,
    onAction: goHome,
  })
