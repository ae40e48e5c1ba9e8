import { expect, test } from 'vitest'
import type { ChannelName } from '#core/contract/channels.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { createScriptedWindowHost } from '#fixtures/scripted-window-host.ts'
import { createHostBridge } from './bridge.ts'
import { hostFailure } from './host-reply.ts'

test('each request gets its own answer, in whatever order they come', async () => {
  const host = createScriptedWindowHost()
  const bridge = createHostBridge(host.varnHost)
  const heldRemoval = host.hold('removeRecentProject')
  const heldList = host.hold('listRecentProjects')
  const removal = bridge.removeRecentProject({ recentProjectId: 'p1' })
  const list = bridge.listRecentProjects()
  expect(host.requests).toEqual([
    { channel: 'removeRecentProject', payload: { recentProjectId: 'p1' } },
    { channel: 'listRecentProjects' },
  ])
  heldList.release([])
  expect(await list).toEqual([])
  heldRemoval.reject({ code: 'IPC_PERMISSION_DENIED', requestId: 'r' })
  await expect(removal).rejects.toMatchObject({ code: 'IPC_PERMISSION_DENIED', requestId: 'r' })
})

test('an event that comes before anybody listens is kept for the first listener', () => {
  const host = createScriptedWindowHost()
  const bridge = createHostBridge(host.varnHost)
  const heard: string[] = []
  host.raise('appCloseRequested', { requestId: 'early' })
  const end = bridge.onAppCloseRequested(({ requestId }) => heard.push(requestId))
  host.raise('appCloseRequested', { requestId: 'later' })
  end()
  host.raise('appCloseRequested', { requestId: 'after the end' })
  expect(heard).toEqual(['early', 'later'])
})

test.each<[ChannelName, string, string]>([
  ['saveProject', '"no"', 'saveProject'],
  ['saveProject', '{ "kind": "x", "diagnostics": [] }', 'saveProject.kind'],
  ['saveProject', '{ "kind": "success", "diagnostics": [{ "code": "x" }] }', 'saveProject.diagnostics.0.severity'],
  [
    'saveProject',
    '{ "kind": "failure", "error": { "kind": "reason", "message": "", "reason": { "code": "x" } }, "diagnostics": [] }',
    'saveProject.error.reason.code',
  ],
  ['loadProject', '{ "kind": "failed", "errors": [{ "kind": "x" }], "warnings": [] }', 'loadProject.errors.0.kind'],
  ['registryFetchPackage', '{ "kind": "refused", "refusal": { "kind": "x" } }', 'registryFetchPackage.refusal.kind'],
  ['selectDirectory', '{ "capabilityId": "c", "path": "/", "name": "a", "more": 1 }', 'selectDirectory'],
])('an answer of %s that is not as agreed is named by its place: %s', async (channel, reply, place) => {
  const host = createScriptedWindowHost({ [channel]: JSON.parse(reply) })
  const request: unknown = createHostBridge(host.varnHost)[channel]
  const thrown = typeof request === 'function' && (await request({}).catch((error: unknown) => error))
  expect(hostFailure(thrown)).toEqual(
    DisplayError.adapter('HOST_CONTRACT_BROKEN', `Unexpected answer of the host: ${place}`),
  )
})
