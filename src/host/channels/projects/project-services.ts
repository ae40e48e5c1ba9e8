import type { Catalog } from '#core/catalog/catalog.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { RecentProjectsStore } from '#host/app-data/recent-projects.ts'
import type { HandlerContext } from '#host/channels/handler-context.ts'
import { type CapabilityOwner, filesystemCapabilities } from '#host/files/directory-capabilities.ts'
import type { LocalDependencyGrants, MissingGrant } from '#host/packages/local-dependency-grants.ts'
import type { RemotePackageAccess } from '#host/packages/remote-package-access.ts'
import { KnownState } from '#host/project-store/save/known-state.ts'
import type { NativeDialogs, ShellWindow } from '#host/shell/desktop-shell.ts'

/** What the project channels need of the rest of the host. */
export type ProjectServices = {
  readonly recentProjects: RecentProjectsStore
  readonly localDependencies: LocalDependencyGrants
  readonly dialogs: NativeDialogs
  readonly folderQuestions: FolderQuestions
  textFor(window: ShellWindow): Translate
  /** The catalog that ships with the application. */
  catalog(): Promise<Catalog>
  /** A new one for each load. */
  remoteAccess(catalog: Catalog): RemotePackageAccess
  /** Takes what only the host's developers may read. */
  log(line: string): void
}

/** Asks for the folders of packages outside the project, and grants their reading. */
export type FolderQuestions = {
  requestReadGrants(
    context: HandlerContext,
    projectRoot: string,
    missing: readonly MissingGrant[],
  ): Promise<'granted' | 'openWithout' | 'cancelled'>
  /** False when the user picked none. Throws what is wrong with the folder. */
  pickDependencyForSave(context: HandlerContext, projectRoot: string, missing: MissingGrant): Promise<boolean>
}

/** The folder of a project that a request names, and the right to it. */
type AuthorizedProject = {
  readonly projectDir: string
  /** Throws when the document that asked is gone, or another folder has taken the project's place. */
  assertAuthorized(): void
}

export function authorizedProject(capabilityId: string, context: HandlerContext): AuthorizedProject {
  const capability = { owner: context.window, capabilityId, kind: 'project' } as const
  return {
    projectDir: filesystemCapabilities.resolveDirectory(capability),
    assertAuthorized() {
      context.assertCurrent()
      filesystemCapabilities.resolveDirectory(capability)
    },
  }
}

/** How each open project was last read or written: two tabs of one project know nothing of each other's. */
export class OpenProjects {
  private readonly states = new WeakMap<CapabilityOwner, Map<string, KnownState>>()

  knownStateOf(owner: CapabilityOwner, capabilityId: string): KnownState {
    const ofOwner = this.states.get(owner) ?? new Map<string, KnownState>()
    this.states.set(owner, ofOwner)
    const known = ofOwner.get(capabilityId) ?? new KnownState()
    ofOwner.set(capabilityId, known)
    return known
  }

  /** Once its tab is closed: the record of a large folder takes megabytes. */
  forget(owner: CapabilityOwner, capabilityId: string): void {
    this.states.get(owner)?.delete(capabilityId)
  }
}
