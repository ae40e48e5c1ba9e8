import { expect, test } from 'vitest'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { localFileLocatorsOf } from './local-file-locators.ts'

const foldersOf = (project: ShortProject) =>
  localFileLocatorsOf(buildProject(project)).map(({ packageId, path }) => `${packageId}: ${path}`)

const needs = (packageId: string, path: string) => ({
  dependencies: [{ packageId, source: { kind: 'localFile', path } }],
})

test('every folder that is named for a package of the project is given once, in project order', () => {
  const folders = foldersOf({
    game: { on: ['items'] },
    items: { from: 'localFile', ...needs('maps', '/a/maps') },
    shop: { from: 'localFile', ...needs('items', '/b/items') },
  })
  expect(folders).toEqual(['items: /packages/items', 'shop: /packages/shop', 'items: /b/items'])
})

test('folders that no opening of the project reads are left out', () => {
  const folders = foldersOf({
    game: needs('items', '/a/items'),
    items: {},
    shop: { from: 'npm', ...needs('maps', '/home/publisher/maps') },
  })
  expect(folders).toEqual([])
})
