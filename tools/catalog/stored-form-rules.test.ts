/*
 * Checks the files that lie in catalog/ rather than what the compiler returns, so edits by hand
 * are caught too. The files are read once, without the manifest, and the tests then look at their
 * names, their formatting and the order of their keys.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { CATALOG_MANIFEST_FILE_NAME } from '#core/catalog/files/catalog-manifest.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { readFolder } from './catalog-folders.ts'

const files = [...readFolder(join(import.meta.dirname, '../../catalog'))].filter(
  ([path]) => path !== CATALOG_MANIFEST_FILE_NAME,
)

test('every service has all files, but for three without loaders in the client SDK', () => {
  const expected = [...realCatalog].flatMap(({ serviceName }) => {
    const hasLoaders = !['deploy', 'script', 'transaction'].includes(serviceName)
    const names = ['actions', ...(hasLoaders ? ['bind'] : []), 'masterData', 'models', 'transactions']
    return names.map((name) => `${serviceName}/${name}.json`)
  })
  // Both sides are sorted, so that a missing or surplus file fails and a different reading order
  // does not.
  expect(files.map(([path]) => path).toSorted()).toEqual([...expected, 'services.json'].toSorted())
})

test('a file is JSON with two blanks of indentation and a final line feed', () => {
  for (const [path, text] of files) {
    // Comparing to true with the path as message names the file instead of printing its whole
    // text.
    expect(text === `${JSON.stringify(JSON.parse(text), null, 2)}\n`, path).toBe(true)
  }
})

test('the keys of the service list and of the bind files stand in ascending order', () => {
  const sorted = files.filter(([path]) => path === 'services.json' || path.endsWith('/bind.json'))
  for (const [path, text] of sorted) expect(hasSortedKeys(JSON.parse(text)), path).toBe(true)
})

function hasSortedKeys(value: unknown): boolean {
  // Arrays keep their own order; just the objects inside them are checked.
  if (Array.isArray(value)) return value.every(hasSortedKeys)
  if (!isPlainObject(value)) return true
  const keys = Object.keys(value)
  return keys.join() === keys.toSorted().join() && Object.values(value).every(hasSortedKeys)
}
