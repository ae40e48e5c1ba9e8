/*
 * Checks which lists of files a manifest may hold: a sorted list comes back unchanged, and the
 * refused ones name the bad index or the broken order.
 */
import { expect, test } from 'vitest'
import { validateManifestFiles } from './catalog-manifest.ts'

/**
 * Validation looks at a digest's form, 64 lower-case hex digits, and not at any file's bytes.
 */
const sha256 = 'a'.repeat(64)
const models = { path: 'guild/models.json', sha256 }
const actions = { path: 'guild/actions.json', sha256 }

/**
 * Shared by two cases, because a repeated path and a reversed pair fail the same comparison.
 */
const outOfOrder = 'Catalog manifest file paths must be unique and ordinal-sorted'

test('the files of a manifest are taken in their order', () => {
  expect(validateManifestFiles([actions, models])).toEqual({ kind: 'success', value: [actions, models] })
})

test.each([
  ['no record', [null], 'Catalog manifest files[0] is invalid'],
  ['a third field', [actions, { ...models, size: 1 }], 'Catalog manifest files[1] is invalid'],
  ['a digest in capitals', [{ ...models, sha256: 'A'.repeat(64) }], 'Catalog manifest files[0] is invalid'],
  ['a path out of the catalog', [{ path: '../models.json', sha256 }], 'Catalog manifest files[0] is invalid'],
  ['the manifest itself', [{ path: 'catalog-manifest.json', sha256 }], 'Catalog manifest files[0] is invalid'],
  ['a path twice', [models, models], outOfOrder],
  ['paths out of order', [models, actions], outOfOrder],
])('a manifest with %s is refused', (_, files, error) => {
  expect(validateManifestFiles(files)).toEqual({ kind: 'failure', error })
})
