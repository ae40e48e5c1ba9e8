import { expect, test } from 'vitest'
import type { HostMessage, WindowMessage } from '#core/contract/window-messages.ts'
import { createHostBridge } from './bridge.ts'

function createScriptedHost() {
  const posted: WindowMessage[] = []
  let listener = (_: string) => {}
  const bridge = createHostBridge({
    post: (text) => posted.push(JSON.parse(text)),
    listen: (handler) => {
      listener = handler
    },
  })
  return { bridge, posted, say: (message: HostMessage) => listener(JSON.stringify(message)) }
}

test('each request gets its own answer, in whatever order they come', async () => {
  const { bridge, posted, say } = createScriptedHost()
  const removal = bridge.removeRecentProject({ recentProjectId: 'p1' })
  const list = bridge.listRecentProjects()
  expect(posted).toEqual([
    { request: 1, channel: 'removeRecentProject', payload: { recentProjectId: 'p1' } },
    { request: 2, channel: 'listRecentProjects' },
  ])
  const rejection = { code: 'IPC_INTERNAL_ERROR', message: 'failed', requestId: 'r' } as const
  say({ kind: 'reply', request: 2, reply: [] })
  say({ kind: 'rejection', request: 1, rejection })
  expect(await list).toEqual([])
  await expect(removal).rejects.toEqual(rejection)
})

test('an event that comes before anybody listens is kept for the first listener', () => {
  const { bridge, say } = createScriptedHost()
  const announce = (requestId: string) => say({ kind: 'event', event: 'appCloseRequested', payload: { requestId } })
  const heard: string[] = []
  announce('early')
  const end = bridge.onAppCloseRequested(({ requestId }) => heard.push(requestId))
  announce('later')
  end()
  announce('after the end')
  expect(heard).toEqual(['early', 'later'])
})
