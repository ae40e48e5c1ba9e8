/*
 * Builds the services behind the project, package and deployment channels and registers those
 * channels. Several registrations must share one instance: the grants link package import, folder
 * questions and project loading, and the deploy sessions link the backend and Unity channels. The
 * catalog is loaded on first use and kept. What holds state for a window is released through the
 * returned callback, which the caller has to run when the window closes.
 */
import { join } from 'node:path'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { Translate } from '#core/messages/translator.ts'
import { LOCAL_DEPENDENCY_GRANTS_FILE } from '#host/app-data/grant-store.ts'
import type { RecentProjectsStore } from '#host/app-data/recent-projects.ts'
import { DeploySessions } from '#host/backend/sessions/deploy-sessions.ts'
import { loadCatalogFromDirectory } from '#host/catalog-files/load-catalog.ts'
import { featuresDirIn } from '#host/packages/feature-catalog-file.ts'
import { LocalDependencyGrants } from '#host/packages/local-dependency-grants.ts'
import { createPackageDirectoryImporter } from '#host/packages/package-directory-import.ts'
import { composeRemotePackageAccess, type RemotePackageSettings } from '#host/packages/remote-package-access.ts'
import { RemotePackageOperations } from '#host/packages/remote-package-operations.ts'
import type { DesktopShell, ShellWindow } from '#host/shell/desktop-shell.ts'
import { registerBackendChannels } from './backend-channels.ts'
import type { ChannelRegistry } from './channel-registry.ts'
import { registerExportChannels } from './export-channels.ts'
import { createFolderQuestions } from './packages/local-dependency-dialogs.ts'
import { registerPackageFolderChannels } from './packages/package-folder-channels.ts'
import { registerRegistryChannels } from './packages/registry-channels.ts'
import { registerProjectIpc } from './projects/project-channels.ts'
import { registerUnityChannels } from './unity-channels.ts'

/**
 * Only the dialogs and the environment of the shell are needed, so the channels cannot open or
 * close windows through this type.
 */
type ProjectHostServices = {
  readonly shell: Pick<DesktopShell, 'dialogs' | 'environment'>
  readonly packageSources: RemotePackageSettings
  readonly recentProjects: RecentProjectsStore
  textFor(window: ShellWindow): Translate
  /** Takes what only the host's developers may read. */
  log(line: string): void
}

/** All channels that work on projects and their packages, and deploy them. Gives what ends with a window. */
export function registerProjectHost(
  channels: ChannelRegistry,
  { shell, packageSources, recentProjects, textFor, log }: ProjectHostServices,
): { onWindowClosed(window: ShellWindow): void } {
  const { dialogs, environment } = shell
  const { applicationRoot, appDataFolder } = environment
  // A second instance would not see the pending paths that an import remembers in memory, so this
  // one goes to every user of the grants.
  const localDependencies = new LocalDependencyGrants({
    getFilePath: () => join(appDataFolder, LOCAL_DEPENDENCY_GRANTS_FILE),
  })
  let shipped: Catalog | undefined
  const catalog = async (): Promise<Catalog> => {
    // Loading is synchronous, so two calls cannot both find the variable empty and load twice. If
    // it throws, the variable stays empty and the next call tries again.
    shipped ??= loadCatalogFromDirectory(join(applicationRoot, 'catalog')).catalog
    return shipped
  }
  // Composed anew on each call from the catalog it is given; only the catalog is cached.
  const remoteAccess = (given: Catalog) => composeRemotePackageAccess(given, { appDataFolder, ...packageSources })
  // Takes a function, not finished handlers, so registering the channels does not have to wait for
  // the catalog.
  const operations = new RemotePackageOperations(async () => remoteAccess(await catalog()).handlers)

  const projects = registerProjectIpc(channels, {
    recentProjects,
    localDependencies,
    dialogs,
    folderQuestions: createFolderQuestions({ dialogs, grants: localDependencies, textFor }),
    textFor,
    catalog,
    remoteAccess,
    log,
  })
  registerPackageFolderChannels(channels, {
    dialogs,
    localDependencies,
    importer: createPackageDirectoryImporter({ catalog }),
    featuresDir: featuresDirIn(applicationRoot),
    textFor,
  })
  registerRegistryChannels(channels, operations)
  // Shared by the backend and Unity channels below, so both work on the same sessions.
  const sessions = new DeploySessions()
  const backend = registerBackendChannels(channels, { appDataFolder, sessions })
  registerExportChannels(channels, { dialogs, textFor })
  const unity = registerUnityChannels(channels, { dialogs, appDataFolder, sessions, textFor, log })
  return {
    // Each part drops only its own state for the window. A new registration that keeps state per
    // window has to be added here as well.
    onWindowClosed(window) {
      projects.onWindowClosed(window)
      operations.revokeOwner(window)
      backend.onWindowClosed(window)
      unity.onWindowClosed(window)
    },
  }
}
