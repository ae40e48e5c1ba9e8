import { expect, test, vi } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'

const stored = new Map<string, string>()
const localStorage = {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => stored.set(key, value),
}
vi.stubGlobal('localStorage', localStorage)
vi.stubGlobal('window', { localStorage })

const openWindow = async () => {
  vi.resetModules()
  return await import('./publication-store.ts')
}

const harbour = { projectName: 'harbour', region: 'region-1' } as const
const lagoon = { projectName: 'lagoon', region: 'region-1' } as const
const packageId = PackageId.trusted('shop')
const AT = '2026-12-30T18:05:00.000Z'

test('windows know what the others have published, and each target has records of its own', async () => {
  const first = await openWindow()
  const second = await openWindow()
  first.recordDeployment('/game', { target: harbour, packageId, revision: 'a', at: AT })
  second.recordDeployment('/game', { target: lagoon, packageId, revision: 'b', at: AT })
  second.leaveEmpty('/game', 'items/dt_Bag')
  second.leaveEmpty('/game', 'items/dt_Hat')
  const third = await openWindow()
  const found = third.publicationOfProject(third.usePublicationStore.getState(), '/game')
  expect(third.recordsAt(found, harbour)).toEqual({ shop: { revision: 'a', at: AT } })
  expect(third.recordsAt(found, lagoon)).toEqual({ shop: { revision: 'b', at: AT } })
  expect(found.leftEmpty).toEqual(['items/dt_Bag', 'items/dt_Hat'])
  expect(third.recordsAt(found, undefined)).toEqual({})
})

test('a damaged record counts as never published', async () => {
  const damaged = { deployments: { 'region-1 harbour': { shop: { revision: 1 } } }, leftEmpty: [7], unityUpdate: 'x' }
  stored.set('varn-publications', JSON.stringify({ state: { projects: { '/game': damaged, '/other': null } } }))
  const { usePublicationStore } = await openWindow()
  expect(usePublicationStore.getState().projects).toEqual({
    '/game': { deployments: { 'region-1 harbour': {} }, leftEmpty: [] },
  })
})
