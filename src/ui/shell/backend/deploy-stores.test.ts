import { expect, test, vi } from 'vitest'

const stored = new Map<string, string>()
const localStorage = {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, text: string) => void stored.set(key, text),
}
vi.stubGlobal('localStorage', localStorage)
vi.stubGlobal('window', { localStorage })

/** Each window has its own memory. */
async function openWindow() {
  vi.resetModules()
  const { deployTargets } = await import('./deploy-stores.ts')
  return deployTargets
}

test('what one window deploys to is known to the others, and none forgets it', async () => {
  const [first, second] = [await openWindow(), await openWindow()]
  const staging = { projectName: 'staging', region: 'region-1' }
  const harbour = { projectName: 'harbour', region: 'region-1' }
  first().rememberTarget('/duel', staging)
  second().rememberTarget('/duel', harbour)
  first().rememberTarget('/quest', staging)
  expect(second().targets).toEqual({ '/duel': harbour, '/quest': staging })
})
