/*
 * Drives a window host through a scripted shell and checks which rejection a request gets. Each
 * call of `openWindow` builds its own host, so a load that failed in one test leaves nothing
 * behind for the next. An `IPC_INVALID_PAYLOAD` rejection serves as proof that a channel has a
 * handler.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { PAYLOAD_FORMS } from '#core/contract/payload-schemas.ts'
import { createScriptedShell } from '#fixtures/scripted-shell.ts'
import { createWindowHost } from './window-host.ts'

async function openWindow() {
  const shell = createScriptedShell()
  const { onRequest, onWindowClosed } = createWindowHost(shell)
  const origin = { kind: 'appProtocol', base: 'https://app.varn.invalid' } as const
  const serve = () => ({ status: 404, headers: {}, body: new Uint8Array() })
  await shell.start({ origin, serve, onRequest, onWindowClosed, onLastWindowClosed() {} })
  return shell.openWindow()
}

test('a part of the program that cannot be loaded leaves no request without an answer, and is tried again', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => log.mockRestore())
  // The import succeeds here and the registration throws; the host catches both in the same place.
  vi.doMock('./project-host.ts', () => ({
    registerProjectHost() {
      throw new Error('The program was built anew')
    },
  }))
  const window = await openWindow()
  expect(await window.request('openProject')).toMatchObject({ rejection: { code: 'IPC_INTERNAL_ERROR' } })
  expect(log.mock.calls.join()).toContain('The program was built anew')
  // With the mock gone, the second request gets the real module, but only because the failed load
  // cleared the promise that the host had stored.
  vi.doUnmock('./project-host.ts')
  expect(await window.request('openProject', 'no payload')).toMatchObject({
    rejection: { code: 'IPC_INVALID_PAYLOAD' },
  })
})

test('every channel of the contract has a handler', async () => {
  const window = await openWindow()
  for (const channel of Object.keys(PAYLOAD_FORMS)) {
    const outcome = await window.request(channel, 'no payload of any channel')
    expect({ channel, outcome }).toMatchObject({ outcome: { rejection: { code: 'IPC_INVALID_PAYLOAD' } } })
  }
})
