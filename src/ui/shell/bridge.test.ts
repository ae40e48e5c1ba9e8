import { expect, test } from 'vitest'
import { createScriptedWindowHost } from '#fixtures/scripted-window-host.ts'
import { createHostBridge } from './bridge.ts'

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
