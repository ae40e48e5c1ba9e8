/*
 * Drives the registry through a scripted shell, so that requests pass the same onRequest as those
 * of a real window. The cases cover refusals before the handler, thrown errors that add details to
 * the rejection, a commit followed by a reload, and a second registration. Since openDownloadPage
 * takes a small payload, it serves as the sample channel throughout.
 */
import { expect, test } from 'vitest'
import { createScriptedShell } from '#fixtures/scripted-shell.ts'
import { DirectoryCapabilityError } from '#host/files/directory-capability-error.ts'
import { ObstacleError } from '#host/files/obstacle-error.ts'
import type { JsonValue } from '#host/shell/desktop-shell.ts'
import { type ChannelHandler, createChannelRegistry } from './channel-registry.ts'

/**
 * Opens a window whose shell answers through a registry with this one handler. The log is
 * silenced, because several cases fail on purpose. The served 404 does not matter, as the tests
 * look only at request outcomes.
 */
async function windowWith(handler: ChannelHandler<'openDownloadPage'>) {
  const shell = createScriptedShell()
  const { register, onRequest } = createChannelRegistry(() => {})
  register('openDownloadPage', handler)
  const origin = { kind: 'appProtocol', base: 'https://app.varn.invalid' } as const
  const serve = () => ({ status: 404, headers: {}, body: new Uint8Array() })
  await shell.start({ origin, serve, onRequest, onWindowClosed() {}, onLastWindowClosed() {} })
  return shell.openWindow()
}

// The columns are the case, the channel, the payload, the path of the sender and the expected
// code. Each row spoils one thing and keeps the rest valid, so the code shows which check refused
// it.
test.each<[string, string, JsonValue | undefined, string | undefined, string]>([
  ['an asset of the window', 'openDownloadPage', { language: 'ja' }, '/assets/a.js', 'IPC_PERMISSION_DENIED'],
  ['a payload over its limit', 'openDownloadPage', { language: 'a'.repeat(5000) }, '/', 'IPC_PAYLOAD_TOO_LARGE'],
  ['a missing payload', 'openDownloadPage', undefined, '/', 'IPC_INVALID_PAYLOAD'],
  ['an unknown field', 'openDownloadPage', { language: 'ja', url: 'x' }, '/', 'IPC_INVALID_PAYLOAD'],
  ['an unknown channel', 'openAnything', { language: 'ja' }, '/', 'IPC_INTERNAL_ERROR'],
])('%s is refused before any handler runs', async (_, channel, payload, path, code) => {
  let runs = 0
  const window = await windowWith(() => {
    runs += 1
    return true
  })
  const url = `https://app.varn.invalid${path}`
  // Asked twice, because each rejection must carry a request id of its own even when the cause is
  // the same.
  const outcomes = [await window.request(channel, payload, { url }), await window.request(channel, payload, { url })]
  const rejections = outcomes.map((outcome) => ('rejection' in outcome ? outcome.rejection : undefined))
  expect(rejections).toMatchObject([{ code }, { code }])
  expect(rejections[0]?.requestId).not.toBe(rejections[1]?.requestId)
  expect(runs).toBe(0)
})

// Both errors share the code IPC_INTERNAL_ERROR; the extra field is what lets the page tell them
// apart.
test.each([
  ['a picked directory that has changed', new DirectoryCapabilityError('moved'), { directoryRefusal: 'moved' }],
  [
    'a missing program for dialogs',
    new ObstacleError({ kind: 'noDialogProgram' }, 'none'),
    { obstacle: { kind: 'noDialogProgram' } },
  ],
])('the window is told of %s', async (_, thrown, told) => {
  const window = await windowWith(() => {
    throw thrown
  })
  const outcome = await window.request('openDownloadPage', { language: 'ja' })
  expect(outcome).toMatchObject({ rejection: { code: 'IPC_INTERNAL_ERROR', ...told } })
})

test('a page that leaves after the effect is in place interrupts nothing', async () => {
  const window = await windowWith((_, context) => {
    context.assertCurrent()
    context.commit()
    // After the commit the second assertCurrent stays silent although the document has changed.
    // isDocumentCurrent ignores the commit and still gives false, which is the expected reply.
    window.reload()
    context.assertCurrent()
    return context.isDocumentCurrent()
  })
  expect(await window.request('openDownloadPage', { language: 'ja' })).toEqual({ reply: false })
})

test('a channel takes one handler', () => {
  const { register } = createChannelRegistry()
  register('openDownloadPage', () => true)
  // The text is matched as a part of the message, so the prefix that the registry puts before it
  // does not matter.
  expect(() => register('openDownloadPage', () => false)).toThrow('the channel openDownloadPage has one handler')
})
