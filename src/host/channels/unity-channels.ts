/*
 * Writes generated C# into an export folder or a Unity project at the request of a window,
 * remembers which Unity project belongs to which project, and reports on the linked one or gives
 * it its environment asset. A write starts with hashes alone; when the host lacks texts it answers
 * textsNeeded, the window sends them through offerGeneratedTexts and repeats the same request.
 * Between these requests, offered texts and picked folders are held for each window, the folders
 * under a key made from the purpose and the file list. Neither outlives its window, nor serves
 * another page.
 */
import { createHash } from 'node:crypto'
import { join } from 'node:path'
import type {
  GeneratedFileEntry,
  GeneratedFilesReply,
  LinkedUnityProject,
  UnityEnvironmentReply,
} from '#core/contract/unity-channels.ts'
import type { Translate } from '#core/messages/translator.ts'
import { DEFAULT_STACK_NAME } from '#core/model/package-sources/stack-name.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { createUnityProjectLinks, UNITY_PROJECT_LINKS_FILE } from '#host/app-data/unity-project-links.ts'
import { flattenBackendResult } from '#host/backend/backend-reply.ts'
import type { DeploySessions } from '#host/backend/sessions/deploy-sessions.ts'
import { checkCapabilityDirectory } from '#host/files/directory-capabilities.ts'
import { canonicalPathOf } from '#host/files/directory-identity.ts'
import { withExportCapability } from '#host/files/export/export-folder.ts'
import type { DocumentId, NativeDialogs, ShellWindow } from '#host/shell/desktop-shell.ts'
import { ENVIRONMENT_FILE, hasEnvironment, writeUnityEnvironmentAsset } from '#host/unity/environment-file.ts'
import { nativeTextHash } from '#host/unity/generated-folder.ts'
import type { PackageVersions } from '#host/unity/manifest-plan.ts'
import { describeFolder, inspectUnityProject, unityFolderInspectionFailure } from '#host/unity/unity-project.ts'
import { fetchUpmLatestVersion, readUnityRegistryAddress } from '#host/unity/unity-registry.ts'
import { updateGeneratedFolder } from '#host/unity/update-folder.ts'
import { updateUnityProjectInDirectory } from '#host/unity/update-project.ts'
import { confirmUnityUpdate } from '#host/unity/update-question.ts'
import { readUnityVerification } from '#host/unity/verification-record.ts'
import { SESSION_ENDED } from './backend-channels.ts'
import type { ChannelRegistry } from './channel-registry.ts'
import type { HandlerContext } from './handler-context.ts'
import { authorizedProject } from './projects/project-services.ts'

type UnityChannelServices = {
  readonly dialogs: NativeDialogs
  readonly appDataFolder: string
  readonly sessions: DeploySessions
  textFor(window: ShellWindow): Translate
  /** Takes what only the host's developers may read. */
  log(line: string): void
}

/**
 * Besides naming the texts of the folder dialog, the purpose is part of the key of a write, so
 * exporting the same files that an update sends is a separate write.
 */
type FolderPurpose = 'exportCode' | 'unityProject'

type WrittenFiles = {
  readonly purpose: FolderPurpose
  readonly files: readonly GeneratedFileEntry[]
  /** Absent where the user is asked for a folder. */
  readonly linked?: string | undefined
}

type Write = (folder: string, assertAuthorized: () => void) => Promise<GeneratedFilesReply>

/** The channels that write generated files. Gives what ends with a window. */
export function registerUnityChannels(
  channels: ChannelRegistry,
  services: UnityChannelServices,
): { onWindowClosed(window: ShellWindow): void } {
  const { dialogs, appDataFolder, sessions, textFor } = services
  const links = createUnityProjectLinks({ getFilePath: () => join(appDataFolder, UNITY_PROJECT_LINKS_FILE) })
  const texts = new OfferedTextStore()
  const picks = new PickedFolders()

  async function pickFolder({ window, assertCurrent }: HandlerContext, purpose: FolderPurpose): Promise<string | null> {
    const t = textFor(window)
    const title = t(`dialogs:native.${purpose}.title`)
    const message = t(`dialogs:native.${purpose}.message`)
    const path = await dialogs.pickFolder({ window, title, message, canCreate: purpose === 'exportCode' })
    // The page may have been left while the dialog was open, so the check comes before the answer
    // is used.
    assertCurrent()
    // People pick links to folders, too.
    return path === null ? null : canonicalPathOf(path)
  }

  /** A window asks for the same once more when it has sent the texts that the host lacked. */
  async function writeInto(context: HandlerContext, written: WrittenFiles, write: Write): Promise<GeneratedFilesReply> {
    const { window } = context
    const { purpose, files } = written
    // The repeated request is recognised by this key alone. Any difference in the files, even in
    // their order, makes it a new write, for which the user is asked for a folder again unless one
    // is linked.
    const key = createHash('sha256')
      .update(JSON.stringify([purpose, files]))
      .digest('hex')
    // Registered before the first wait, so that another write that ends meanwhile leaves the texts
    // this one shares with it. The call also drops the texts of an earlier page, which the lookup
    // through texts.of does not check.
    texts.keepFor(window, key, files)
    let reply: GeneratedFilesReply | undefined
    try {
      reply = await writeOnce(context, { ...written, key }, write)
      return reply
    } finally {
      // Also runs when the write throws: reply is then undefined, which differs from textsNeeded,
      // and the texts go.
      if (reply?.kind !== 'textsNeeded') texts.forget(window, key)
    }
  }

  async function writeOnce(
    context: HandlerContext,
    { purpose, linked, key }: WrittenFiles & { readonly key: string },
    write: Write,
  ): Promise<GeneratedFilesReply> {
    const { window } = context
    // A linked folder comes first, then the one picked for this write a moment ago, and only then
    // the dialog. Taking a pick removes it, so it has to be kept again below if texts are still
    // lacking.
    const folder = linked ?? picks.take(window, key) ?? (await pickFolder(context, purpose))
    if (folder === null) return { kind: 'cancelled' }
    try {
      checkCapabilityDirectory(folder)
    } catch (error) {
      return { kind: 'refused', refusal: unityFolderInspectionFailure(error, folder) }
    }
    const reply = await withExportCapability(context, folder, ({ path }, assertAuthorized) =>
      write(path, assertAuthorized),
    )
    // A linked folder needs no pick, since the repeated request finds the link again.
    if (reply.kind === 'textsNeeded' && linked === undefined) picks.keep(window, key, folder)
    return reply
  }

  channels.register('offerGeneratedTexts', ({ texts: offered }, { window }) => {
    texts.add(window, offered)
    return null
  })

  channels.register('exportGeneratedFiles', ({ files }, context) =>
    writeInto(context, { files, purpose: 'exportCode' }, (folder, assertCurrent) =>
      updateGeneratedFolder({ folder, files, textOf: texts.of(context.window), assertCurrent }),
    ),
  )

  channels.register(
    'updateUnityProjectWithGeneratedFiles',
    async ({ projectCapabilityId, files, options }, context) => {
      const { window } = context
      const { projectDir, assertAuthorized: assertProject } = authorizedProject(projectCapabilityId, context)
      // chooseDestination passes over an existing link, so the user picks a folder even for a
      // linked project.
      const link = options?.chooseDestination ? null : await links.find(projectDir)
      context.assertCurrent()
      const linked = link?.unityProjectPath
      return writeInto(context, { files, purpose: 'unityProject', linked }, async (folder, assertAuthorized) => {
        const reply = await updateUnityProjectInDirectory({
          folder,
          files,
          textOf: texts.of(window),
          verificationRequest: options?.verificationRequest,
          versions: await packageVersions(services),
          confirm: (question) => confirmUnityUpdate({ dialogs, window, t: textFor(window) }, question),
          // Covers both the project that the code comes from and the folder it goes to, since
          // either permission may lapse while the question is open.
          assertCurrent() {
            assertProject()
            assertAuthorized()
          },
        })
        // The link is made only after something was written, so a cancelled or refused update
        // leaves an unlinked project unlinked. A partial success counts, and the next update then
        // goes to the same folder.
        const isWritten = reply.kind === 'success' || reply.kind === 'partialSuccess'
        if (isWritten && folder !== linked) {
          await links.remember({ varnProjectPath: projectDir, unityProjectPath: folder })
        }
        return reply
      })
    },
  )

  channels.register('getLinkedUnityProject', async ({ projectCapabilityId }, context): Promise<LinkedUnityProject> => {
    const { projectDir } = authorizedProject(projectCapabilityId, context)
    const link = await links.find(projectDir)
    if (link === null) return { kind: 'unlinked' }
    const inspected = await inspectUnityProject(link.unityProjectPath)
    return inspected.kind === 'success'
      ? {
          kind: 'linked',
          project: inspected.value.project,
          environmentFile: hasEnvironment(link.unityProjectPath) ? ENVIRONMENT_FILE : null,
        }
      : { kind: 'unusable', displayPath: describeFolder(link.unityProjectPath).displayPath, refusal: inspected.error }
  })

  channels.register('getUnityVerificationReceipt', async ({ projectCapabilityId }, context) => {
    const { projectDir } = authorizedProject(projectCapabilityId, context)
    const link = await links.find(projectDir)
    return link && readUnityVerification(link.unityProjectPath)
  })

  channels.register(
    'writeUnityEnvironment',
    async ({ projectCapabilityId, sessionId }, context): Promise<UnityEnvironmentReply> => {
      const { projectDir, assertAuthorized } = authorizedProject(projectCapabilityId, context)
      // The local lookups come first, so the backend is asked for credentials only when the
      // session exists and there is a project to write to.
      const session = sessions.find(context.window, sessionId)
      if (session === undefined) return backendFailed(SESSION_ENDED)
      const folder = (await links.find(projectDir))?.unityProjectPath
      if (folder === undefined) return { kind: 'unlinked' }
      const credentials = await session.readClientCredentials()
      if (!credentials.success) return backendFailed(credentials)
      if (credentials.data === undefined) {
        return { kind: 'refused', refusal: { kind: 'credentialsMissing', stackName: DEFAULT_STACK_NAME } }
      }
      const { projectName: name, region } = session.target
      const environment = { name, region, ...credentials.data }
      // The check is handed on because the permission may lapse while the credentials are read.
      // The reply carries the path of the asset and none of the credentials.
      const written = await writeUnityEnvironmentAsset(folder, environment, assertAuthorized)
      return written.kind === 'success'
        ? { kind: 'success', file: written.value }
        : { kind: 'refused', refusal: written.error }
    },
  )

  return {
    onWindowClosed(window) {
      texts.forgetWindow(window)
      picks.forgetWindow(window)
    },
  }
}

function backendFailed(reply: Parameters<typeof flattenBackendResult>[0]): UnityEnvironmentReply {
  const flat = flattenBackendResult(reply)
  if (flat.success) throw new Error('Only a failure of the backend is told')
  return { kind: 'backendFailed', error: flat.error }
}

/**
 * Gives undefined when no registry address is found. A failed lookup of one package is logged and
 * gives undefined for that package, in place of an error that would end the update.
 */
async function packageVersions({ appDataFolder, log }: UnityChannelServices): Promise<PackageVersions | undefined> {
  const registry = await readUnityRegistryAddress({ appDataFolder, variables: process.env })
  if (registry === undefined) return undefined
  return {
    registry,
    async latestVersion(packageName) {
      const latest = await fetchUpmLatestVersion(registry, packageName)
      if (latest.kind === 'success') return latest.value
      log(`[Unity] ${latest.error.message}`)
      return undefined
    },
  }
}

type TextsOfWindow = {
  readonly document: DocumentId | null
  /** By hash. */
  readonly texts: Map<string, string>
  /** Files that are not written yet, by write. */
  readonly unwritten: Map<string, readonly GeneratedFileEntry[]>
}

/** Texts that windows have sent ahead of the files that need them. A page that is gone needs none. */
class OfferedTextStore {
  readonly #windows = new Map<ShellWindow, TextsOfWindow>()

  /**
   * Gives the entry for the page now shown and replaces that of an earlier one, along with its
   * texts and writes. A new window gets an entry even when its document is null, because undefined
   * and null differ in the comparison.
   */
  #ofWindow(window: ShellWindow): TextsOfWindow {
    const document = window.currentDocument()
    const known = this.#windows.get(window)
    if (known?.document === document) return known
    const empty = { document, texts: new Map(), unwritten: new Map() }
    this.#windows.set(window, empty)
    return empty
  }

  add(window: ShellWindow, offered: readonly string[]): void {
    const { texts } = this.#ofWindow(window)
    // The hash is computed here and not taken from the window, so a text can only be found under
    // the hash of its own content.
    for (const text of offered) texts.set(nativeTextHash(text), text)
  }

  of =
    (window: ShellWindow) =>
    (hash: string): string | undefined =>
      this.#windows.get(window)?.texts.get(hash)

  keepFor(window: ShellWindow, key: string, files: readonly GeneratedFileEntry[]): void {
    this.#ofWindow(window).unwritten.set(key, files)
  }

  /** Other writes may need the same texts: a window can have several projects, and all share some files. */
  forget(window: ShellWindow, key: string): void {
    // Read directly, since #ofWindow would create an entry again for a window that closed during
    // the write.
    const known = this.#windows.get(window)
    if (known === undefined) return
    const { texts, unwritten } = known
    const written = unwritten.get(key) ?? []
    unwritten.delete(key)
    // This write's own key is gone by now, so only other writes count. If two exports share
    // Shared.cs and the first is done, that hash is still needed, and only the text of the first
    // one's other file is deleted.
    const needed = new Set(Array.from(unwritten.values()).flatMap((files) => files.map(({ hash }) => hash)))
    for (const { hash } of written) if (!needed.has(hash)) texts.delete(hash)
  }

  forgetWindow(window: ShellWindow): void {
    this.#windows.delete(window)
  }
}

/** So long a window may take to bring the texts that the host lacks. */
const PICK_LASTS_MS = 60_000

type Pick = { readonly folder: string; readonly document: DocumentId | null; readonly madeAt: number }

/** Folders that were picked for files whose texts are still on their way, by write: nobody is asked twice. */
class PickedFolders {
  readonly #picks = new Map<ShellWindow, Map<string, Pick>>()

  keep(window: ShellWindow, key: string, folder: string): void {
    // performance.now is monotonic, so a change of the system clock neither shortens nor lengthens
    // the life of a pick.
    const pick = { folder, document: window.currentDocument(), madeAt: performance.now() }
    entryOf(this.#picks, window, () => new Map<string, Pick>()).set(key, pick)
  }

  /**
   * Removes the pick even when it no longer counts. It counts for the same document and for less
   * than 60,000 ms: at 59,999 the folder is reused, at 60,000 the user is asked again.
   */
  take(window: ShellWindow, key: string): string | undefined {
    const ofWindow = this.#picks.get(window)
    const pick = ofWindow?.get(key)
    ofWindow?.delete(key)
    const isMeant =
      pick !== undefined &&
      pick.document === window.currentDocument() &&
      performance.now() - pick.madeAt < PICK_LASTS_MS
    return isMeant ? pick.folder : undefined
  }

  forgetWindow(window: ShellWindow): void {
    this.#picks.delete(window)
  }
}
