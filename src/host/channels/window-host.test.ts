import { expect, test } from 'vitest'
import { PAYLOAD_FORMS } from '#core/contract/payload-schemas.ts'
import { createScriptedShell } from '#fixtures/scripted-shell.ts'
import { createWindowHost } from './window-host.ts'

test('every channel of the contract has a handler', async () => {
  const shell = createScriptedShell()
  const { onRequest, onWindowClosed } = createWindowHost(shell)
  const origin = { kind: 'appProtocol', base: 'https://app.varn.invalid' } as const
  const serve = () => ({ status: 404, headers: {}, body: new Uint8Array() })
  await shell.start({ origin, serve, onRequest, onWindowClosed, onLastWindowClosed() {} })
  const window = await shell.openWindow()
  for (const channel of Object.keys(PAYLOAD_FORMS)) {
    const outcome = await window.request(channel, 'no payload of any channel')
    expect({ channel, outcome }).toMatchObject({ outcome: { rejection: { code: 'IPC_INVALID_PAYLOAD' } } })
  }
})
