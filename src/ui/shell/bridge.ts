/**
 * How the window asks the host. The host's registry accepts a request only from a known route of our origin and from
 * the document that is still shown, restores its payload against a closed schema and runs the handler, which checks
 * the document again after every wait. The bridge checks each answer against `REPLY_SCHEMAS`, from which its types
 * follow too, so that what reads an answer only translates it. A rejection carries a code and a request number; the
 * error's own text stays in the host's log.
 *
 * Long texts leave the window in pieces, one a task, so that it draws on while a whole project crosses; those of the
 * host it fetches, packed. The channels of projects and packages, the larger part of the host, are loaded when the
 * first of them is asked: the start page needs none.
 */

import type { z } from 'zod'
import type { ChannelName, ChannelPayload, ChannelReply, HostBridge } from '#core/contract/channels.ts'
import type { HostEvents } from '#core/contract/host-events.ts'
import type { HostEventMessage, HostMessage, VarnHost, WindowMessage } from '#core/contract/window-messages.ts'
import { hostContractBroken } from './host-reply.ts'

declare global {
  var varnHost: VarnHost | undefined
}

/** The host may speak before the page that listens is drawn. */
type Subject<Payload> = { readonly handlers: Set<(payload: Payload) => void>; readonly early: Payload[] }
type Subjects = { readonly [Event in keyof HostEvents]: Subject<HostEvents[Event]> }
type PendingRequest = { resolve(reply: unknown): void; reject(rejection: unknown): void }

let bridge: HostBridge | undefined

/** The window's one bridge; the host gives a page one connection. */
export function requireHostBridge(): HostBridge {
  if (globalThis.varnHost === undefined) throw new Error('The bridge to the host is required to start Varn2')
  bridge ??= createHostBridge(globalThis.varnHost)
  return bridge
}

export function createHostBridge(host: VarnHost): HostBridge {
  const pending = new Map<number, PendingRequest>()
  let lastRequest = 0

  async function request<Channel extends ChannelName>(
    channel: Channel,
    payload?: ChannelPayload<Channel>,
  ): Promise<ChannelReply<Channel>> {
    const reply = await new Promise((resolve, reject) => {
      lastRequest += 1
      pending.set(lastRequest, { resolve, reject })
      const message: WindowMessage = { request: lastRequest, channel, payload }
      host.post(JSON.stringify(message))
    })
    return checkedReply(channel, reply)
  }

  const subjects: Subjects = {
    projectChanged: newSubject(),
    appCloseRequested: newSubject(),
    appUpdateAvailable: newSubject(),
    pathCommandOffer: newSubject(),
    applicationMenu: newSubject(),
  }

  const subscriptionTo =
    <Event extends keyof HostEvents>(event: Event) =>
    (handler: (payload: HostEvents[Event]) => void) => {
      const { handlers, early } = subjects[event]
      handlers.add(handler)
      for (const payload of early.splice(0)) handler(payload)
      return () => void handlers.delete(handler)
    }

  function announce<Event extends keyof HostEvents>({ event, payload }: HostEventMessage<Event>): void {
    const { handlers, early } = subjects[event]
    if (handlers.size === 0) early.push(payload)
    for (const handler of handlers) handler(payload)
  }

  host.listen((text) => {
    const message: HostMessage = JSON.parse(text)
    if (message.kind === 'event') return announce(message)
    const asked = pending.get(message.request)
    pending.delete(message.request)
    if (message.kind === 'reply') asked?.resolve(message.reply)
    else asked?.reject(message.rejection)
  })

  return {
    listRecentProjects: () => request('listRecentProjects'),
    removeRecentProject: (payload) => request('removeRecentProject', payload),
    respondToAppClose: (payload) => request('respondToAppClose', payload),
    setAppLanguage: (payload) => request('setAppLanguage', payload),
    installPathCommand: () => request('installPathCommand'),
    openDownloadPage: (payload) => request('openDownloadPage', payload),
    selectDirectory: () => request('selectDirectory'),
    createProjectDirectory: (payload) => request('createProjectDirectory', payload),
    openProject: () => request('openProject'),
    openRecentProject: (payload) => request('openRecentProject', payload),
    loadProject: (payload) => request('loadProject', payload),
    fetchMissingPackages: (payload) => request('fetchMissingPackages', payload),
    saveProject: (payload) => request('saveProject', payload),
    watchProjectChanges: (payload) => request('watchProjectChanges', payload),
    unwatchProjectChanges: (payload) => request('unwatchProjectChanges', payload),
    selectPackageDirectory: () => request('selectPackageDirectory'),
    cancelPackageSelection: () => request('cancelPackageSelection'),
    loadPackageFromDirectory: (payload) => request('loadPackageFromDirectory', payload),
    loadBundledFeaturePackage: (payload) => request('loadBundledFeaturePackage', payload),
    selectLocalDependencyProject: () => request('selectLocalDependencyProject'),
    fetchFeatureCatalog: () => request('fetchFeatureCatalog'),
    registryResolveVersion: (payload) => request('registryResolveVersion', payload),
    registryResolveDeclared: (payload) => request('registryResolveDeclared', payload),
    registryResolveLocked: (payload) => request('registryResolveLocked', payload),
    registryFetchPackage: (payload) => request('registryFetchPackage', payload),
    registryCancelOperation: (payload) => request('registryCancelOperation', payload),
    accountSignIn: (payload) => request('accountSignIn', payload),
    accountSignOut: () => request('accountSignOut'),
    backendSetAddress: (payload) => request('backendSetAddress', payload),
    accountListProjects: () => request('accountListProjects'),
    deployAcquireSession: (payload) => request('deployAcquireSession', payload),
    deployReleaseSession: (payload) => request('deployReleaseSession', payload),
    deployPreviewChangeSet: (payload) => request('deployPreviewChangeSet', payload),
    deploySendTemplate: (payload) => request('deploySendTemplate', payload),
    deployGetStackStatus: (payload) => request('deployGetStackStatus', payload),
    deployListStackEvents: (payload) => request('deployListStackEvents', payload),
    exportDeployTemplates: (payload) => request('exportDeployTemplates', payload),
    offerGeneratedTexts: (payload) => request('offerGeneratedTexts', payload),
    exportGeneratedFiles: (payload) => request('exportGeneratedFiles', payload),
    updateUnityProjectWithGeneratedFiles: (payload) => request('updateUnityProjectWithGeneratedFiles', payload),
    getLinkedUnityProject: (payload) => request('getLinkedUnityProject', payload),
    getUnityVerificationReceipt: (payload) => request('getUnityVerificationReceipt', payload),
    writeUnityEnvironment: (payload) => request('writeUnityEnvironment', payload),
    onProjectChanged: subscriptionTo('projectChanged'),
    onAppCloseRequested: subscriptionTo('appCloseRequested'),
    onAppUpdateAvailable: subscriptionTo('appUpdateAvailable'),
    onPathCommandOffer: subscriptionTo('pathCommandOffer'),
    onApplicationMenu: subscriptionTo('applicationMenu'),
  }
}

type ReplySchemas = { readonly [Channel in ChannelName]: z.ZodType<ChannelReply<Channel>> }

async function checkedReply<Channel extends ChannelName>(
  channel: Channel,
  reply: unknown,
): Promise<ChannelReply<Channel>> {
  // The script of the page stays small.
  const { REPLY_SCHEMAS } = await import('#core/contract/reply-schemas.ts')
  const schemas: ReplySchemas = REPLY_SCHEMAS
  const checked = schemas[channel].safeParse(reply)
  if (checked.success) return checked.data
  throw hostContractBroken(channel, checked.error.issues[0]?.path)
}

const newSubject = <Payload>(): Subject<Payload> => ({ handlers: new Set(), early: [] })
