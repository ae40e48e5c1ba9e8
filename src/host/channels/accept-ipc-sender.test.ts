import { expect, test } from 'vitest'
import type { WindowOrigin } from '#host/shell/desktop-shell.ts'
import { acceptIpcSender } from './accept-ipc-sender.ts'

const app: WindowOrigin = { kind: 'appProtocol', base: 'https://app.varn.invalid' }
const development = (url = 'http://localhost:54321'): WindowOrigin => ({ kind: 'developmentServer', url })

test.each<[string, WindowOrigin, boolean]>([
  ['https://app.varn.invalid/?window=1', app, true],
  ['https://app.varn.invalid/index.html', app, false],
  ['https://app.varn.invalid/assets/..', app, false],
  ['https://elsewhere.example/', app, false],
  ['http://localhost:54321/', app, false],
  [`https://app.varn.invalid/?${'a'.repeat(9000)}`, app, false],
  ['', app, false],
  ['http://localhost:54321/', development(), true],
  ['http://localhost:54321/src/ui/main.tsx', development(), false],
  ['http://127.0.0.1:54321/', development('http://127.0.0.1:54321'), false],
  ['http://localhost:5173/', development('http://localhost:5173'), false],
  ['https://localhost:54321/', development('https://localhost:54321'), false],
  ['http://localhost:54321/', development('http://localhost:5173'), false],
  ['http://ann:secret@localhost:54321/', development(), false],
  ['https://app.varn.invalid/', development(), false],
])('%.60s from %o: %s', (senderUrl, origin, accepted) => {
  expect(acceptIpcSender(senderUrl, origin)).toBe(accepted)
})
