/*
 * Connects the project channels to their handlers and turns folders that a user picked, created or
 * opened before into capabilities of the asking window. Later requests name such a capability
 * instead of a path, and the host finds the folder from it. Loading, saving and watching share one
 * record of open projects, created at registration. Handlers that waited for a dialog or the disk
 * check that the asking document is still current before they issue a right, and a closing window
 * loses its watches, capabilities and grants.
 */
import type { OpenOutcome } from '#core/contract/project-channels.ts'
import type { ChannelHandler, ChannelRegistry } from '#host/channels/channel-registry.ts'
import type { HandlerContext } from '#host/channels/handler-context.ts'
import { filesystemCapabilities } from '#host/files/directory-capabilities.ts'
import { canonicalPathOf } from '#host/files/directory-identity.ts'
import { createProjectDirectoryAt, placeOfProjectFolder } from '#host/project-store/create-project-directory.ts'
import { probeProjectDirectory } from '#host/project-store/open-probe.ts'
import { ProjectWatcher } from '#host/project-store/project-watcher.ts'
import type { ShellWindow } from '#host/shell/desktop-shell.ts'
import { fetchMissingPackages, loadProject } from './load-project.ts'
import { authorizedProject, OpenProjects, type ProjectServices } from './project-services.ts'
import { saveProject } from './save-project.ts'

/** The channels that choose, create, open, save and watch projects. Gives what ends with a window. */
export function registerProjectIpc(
  channels: ChannelRegistry,
  services: ProjectServices,
): { onWindowClosed(window: ShellWindow): void } {
  // Created once per registration and handed to several handlers. With a record of its own, a
  // watch would not know what a save has written.
  const openProjects = new OpenProjects()
  const watcher = new ProjectWatcher()
  channels.register('selectDirectory', selectDirectory(services))
  channels.register('createProjectDirectory', createProjectDirectory)
  channels.register('openProject', openProject(services))
  channels.register('openRecentProject', openRecentProject(services))
  channels.register('loadProject', loadProject(services, openProjects))
  channels.register('fetchMissingPackages', fetchMissingPackages(services))
  channels.register('saveProject', saveProject(services, openProjects))
  channels.register('watchProjectChanges', watchProjectChanges(watcher, openProjects))
  channels.register('unwatchProjectChanges', ({ projectCapabilityId }, { window, assertCurrent }) => {
    assertCurrent()
    // Runs whether or not a watch exists. The reply tells only if there was one to stop.
    openProjects.forget(window, projectCapabilityId)
    return watcher.stop(window, projectCapabilityId)
  })
  return {
    onWindowClosed(window) {
      // The record of open projects needs no call here, because it holds its owners weakly.
      watcher.stopAll(window)
      filesystemCapabilities.revokeOwner(window)
      services.localDependencies.revokeOwner(window)
    },
  }
}

const selectDirectory =
  ({ dialogs, textFor }: ProjectServices): ChannelHandler<'selectDirectory'> =>
  async (_, { window, assertCurrent }) => {
    const title = textFor(window)('dialogs:native.selectDirectory.parent')
    const path = await dialogs.pickFolder({ window, title, canCreate: true })
    // The dialog can stay open for long, and the document that asked may be gone by then. It must
    // not receive a right any more.
    assertCurrent()
    // Null means that the user picked nothing. Otherwise the right is bound to the canonical path,
    // so a link and its target count as the same folder.
    return path === null ? null : filesystemCapabilities.issueDirectory(window, 'parent', canonicalPathOf(path))
  }

const openProject =
  ({ dialogs, textFor }: ProjectServices): ChannelHandler<'openProject'> =>
  async (_, context) => {
    const { window, assertCurrent } = context
    const t = textFor(window)
    const title = t('dialogs:native.openProject.title')
    const message = t('dialogs:native.openProject.message')
    const path = await dialogs.pickFolder({ window, title, message, canCreate: false })
    assertCurrent()
    return path === null ? null : openFolder(canonicalPathOf(path), context)
  }

const openRecentProject =
  ({ recentProjects }: ProjectServices): ChannelHandler<'openRecentProject'> =>
  async ({ recentProjectId }, context) => {
    const project = await recentProjects.find(recentProjectId)
    context.assertCurrent()
    // An id that is no longer in the list gives null, the same reply as a dismissed dialog.
    return project === null ? null : openFolder(project.canonicalPath, context)
  }

/** The window loads the project with the right that it gets here. */
async function openFolder(path: string, { window, assertCurrent }: HandlerContext): Promise<OpenOutcome> {
  const probe = await probeProjectDirectory(path)
  assertCurrent()
  if (probe.kind === 'failure') return probe
  // The right is for the path that the probe settled on, which need not be the one passed in.
  return { kind: 'open', project: filesystemCapabilities.issueDirectory(window, 'project', probe.targetPath) }
}

const createProjectDirectory: ChannelHandler<'createProjectDirectory'> = (
  { parentCapabilityId, dirName },
  { window, assertCurrent },
) => {
  assertCurrent()
  // The right to the parent is reserved while the folder is made and used up only by commit. After
  // a refused name, release hands it back for another try.
  const parent = filesystemCapabilities.reserveDirectory({
    owner: window,
    capabilityId: parentCapabilityId,
    kind: 'parent',
  })
  // Passed on to the creation and called again after it, since the window's document or the parent
  // folder can change in between.
  const assertAuthorized = (): void => {
    assertCurrent()
    parent.revalidate()
  }
  try {
    const created = createProjectDirectoryAt(placeOfProjectFolder(parent.path, dirName), dirName, assertAuthorized)
    // The parent stays usable for another name.
    if (created.kind === 'failure') return created
    assertAuthorized()
    const project = filesystemCapabilities.issueDirectory(window, 'project', created.path)
    // Comes last, so that an error while the new right is issued does not use up the parent.
    parent.commit()
    return { kind: 'success', project, path: created.path }
  } finally {
    parent.release()
  }
}

const watchProjectChanges =
  (watcher: ProjectWatcher, openProjects: OpenProjects): ChannelHandler<'watchProjectChanges'> =>
  ({ projectCapabilityId }, context): true => {
    const { window, assertCurrent, commit } = context
    const { projectDir } = authorizedProject(projectCapabilityId, context)
    assertCurrent()
    watcher.start(window, projectCapabilityId, {
      projectDir,
      knownState: openProjects.knownStateOf(window, projectCapabilityId),
      // The watch can report after its window was destroyed, and sending to such a window has to
      // be avoided.
      onChange(isKnown, isGone) {
        if (window.isDestroyed()) return
        // A flag is sent only when it is true: spreading false adds no key, so a plain change
        // carries the capability id alone.
        window.send('projectChanged', { projectCapabilityId, ...(isKnown && { isKnown }), ...(isGone && { isGone }) })
      },
    })
    // Reached only when the watch has started; an error before this line leaves the request
    // uncommitted.
    commit()
    return true
  }
