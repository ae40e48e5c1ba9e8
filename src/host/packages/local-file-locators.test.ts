import { expect, test } from 'vitest'
import { localFileLocatorsOf } from './local-file-locators.ts'

test('every folder that packages or their dependencies name is given once, in project order', () => {
  const at = (path: string) => ({ kind: 'localFile', path })
  const packages = [
    { id: 'game', source: { kind: 'project' }, dependencies: [{ packageId: 'items', source: at('/a/items') }] },
    { id: 'items', source: at('/a/items'), dependencies: [{ packageId: 'maps', source: at('/a/maps') }] },
    { id: 'shop', source: at('/a/shop'), dependencies: [{ packageId: 'items', source: at('/b/items') }] },
  ]
  expect(localFileLocatorsOf({ packages, namespacePrefix: '' })).toEqual([
    { packageId: 'items', path: '/a/items' },
    { packageId: 'maps', path: '/a/maps' },
    { packageId: 'shop', path: '/a/shop' },
    { packageId: 'items', path: '/b/items' },
  ])
})
