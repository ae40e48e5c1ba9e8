import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { generatedTextHash } from '#codegen/emit/layout/file-layout.ts'
import type {
  GeneratedFileEntry,
  GeneratedFilesReply,
  LinkedUnityProject,
  UnityEnvironmentReply,
} from '#core/contract/unity-channels.ts'
import type { Translate } from '#core/messages/translator.ts'
import { DEFAULT_STACK_NAME } from '#core/model/package-sources/stack-name.ts'
import { createUnityProjectLinks, UNITY_PROJECT_LINKS_FILE } from '#host/app-data/unity-project-links.ts'
import { flattenBackendResult } from '#host/backend/backend-reply.ts'
import type { DeploySessions } from '#host/backend/sessions/deploy-sessions.ts'
import { checkCapabilityDirectory } from '#host/files/directory-capabilities.ts'
import { canonicalPathOf } from '#host/files/directory-identity.ts'
import { withExportCapability } from '#host/files/export/export-folder.ts'
import type { DocumentId, NativeDialogs, ShellWindow } from '#host/shell/desktop-shell.ts'
import { ENVIRONMENT_FILE, hasEnvironment, writeUnityEnvironmentAsset } from '#host/unity/environment-file.ts'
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

export type UnityChannelServices = {
  readonly dialogs: NativeDialogs
  readonly appDataFolder: string
  readonly sessions: DeploySessions
  textFor(window: ShellWindow): Translate
  /** Takes what only the host's developers may read. */
  log(line: string): void
}

type FolderPurpose = 'exportCode' | 'unityProject'

type PickedFor = { readonly purpose: FolderPurpose; readonly files: readonly GeneratedFileEntry[] }

type WrittenFiles = PickedFor & {
  /** Absent where the user is asked for a folder. */
  readonly linked?: string | undefined
}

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
    assertCurrent()
    // People pick links to folders, too.
    return path === null ? null : canonicalPathOf(path)
  }

  /** Goes on in the folder that was picked for the same files, when the host has asked for texts in between. */
  async function writeInto(
    context: HandlerContext,
    { files, purpose, linked }: WrittenFiles,
    write: (folder: string, assertAuthorized: () => void) => Promise<GeneratedFilesReply>,
  ): Promise<GeneratedFilesReply> {
    const { window } = context
    const picked = { purpose, files }
    const folder = linked ?? picks.take(window, picked) ?? (await pickFolder(context, purpose))
    if (folder === null) return { kind: 'cancelled' }
    try {
      checkCapabilityDirectory(folder)
    } catch (error) {
      return { kind: 'refused', refusal: unityFolderInspectionFailure(error, folder) }
    }
    const reply = await withExportCapability(context, folder, ({ path }, assertAuthorized) =>
      write(path, assertAuthorized),
    )
    if (reply.kind !== 'textsNeeded') texts.forget(window, files)
    else if (linked === undefined) picks.keep(window, picked, folder)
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
          assertCurrent() {
            assertProject()
            assertAuthorized()
          },
        })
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

/** Texts that windows have sent ahead of the files that need them. */
class OfferedTextStore {
  readonly #texts = new Map<ShellWindow, Map<string, string>>()

  add(window: ShellWindow, offered: readonly string[]): void {
    const ofWindow = this.#texts.get(window) ?? new Map<string, string>()
    this.#texts.set(window, ofWindow)
    for (const text of offered) ofWindow.set(generatedTextHash(text), text)
  }

  of =
    (window: ShellWindow) =>
    (hash: string): string | undefined =>
      this.#texts.get(window)?.get(hash)

  /** Those of other files may still be needed: a window can have several projects. */
  forget(window: ShellWindow, files: readonly GeneratedFileEntry[]): void {
    for (const { hash } of files) this.#texts.get(window)?.delete(hash)
  }

  forgetWindow(window: ShellWindow): void {
    this.#texts.delete(window)
  }
}

/** So long a window may take to bring the texts that the host lacks. */
const PICK_LASTS_MS = 60_000

type Pick = {
  readonly folder: string
  readonly document: DocumentId | null
  readonly pickedFor: string
  readonly madeAt: number
}

/** Folders that were picked for files whose texts are still on their way: nobody is asked twice. */
class PickedFolders {
  readonly #picks = new Map<ShellWindow, Pick>()

  keep(window: ShellWindow, picked: PickedFor, folder: string): void {
    const document = window.currentDocument()
    this.#picks.set(window, { folder, document, pickedFor: digestOf(picked), madeAt: performance.now() })
  }

  take(window: ShellWindow, picked: PickedFor): string | undefined {
    const pick = this.#picks.get(window)
    this.#picks.delete(window)
    const isMeant =
      pick !== undefined &&
      pick.document === window.currentDocument() &&
      performance.now() - pick.madeAt < PICK_LASTS_MS &&
      pick.pickedFor === digestOf(picked)
    return isMeant ? pick.folder : undefined
  }

  forgetWindow(window: ShellWindow): void {
    this.#picks.delete(window)
  }
}

const digestOf = (picked: PickedFor): string => createHash('sha256').update(JSON.stringify(picked)).digest('hex')
