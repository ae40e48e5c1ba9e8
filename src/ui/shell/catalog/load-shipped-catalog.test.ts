import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { catalogDigestText } from '#core/catalog/files/catalog-manifest.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { storedModel } from '#fixtures/catalog-models.ts'
import { smallCatalogFiles, storedAction } from '#fixtures/small-catalog.ts'
import { loadCatalogEntity, loadCatalogEntityInternal } from './load-shipped-catalog.ts'
import { catalogModulePath } from './renderer-catalog-manifest.ts'
import { shippedCatalog } from './shipped-sources.ts'

beforeEach(() => {
  vi.stubGlobal('fetch', async (address: string) => {
    const { pathname } = new URL(address, 'https://window.invalid')
    return new Response(readFileSync(join(import.meta.dirname, '../../../..', pathname)))
  })
})

afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex')

const guildModels = catalogModulePath('guild/models.json')
const withGuildModels = (loadSource: (shipped: string) => string) => ({
  ...shippedCatalog,
  catalogSources: {
    ...shippedCatalog.catalogSources,
    [guildModels]: async () => loadSource((await shippedCatalog.catalogSources[guildModels]?.()) ?? ''),
  },
})

/** A small catalog as it would ship, with the manifest that pins it. */
function shipped(changes: Record<string, unknown> = {}) {
  const texts = Object.entries(smallCatalogFiles(changes))
    .filter(([, json]) => json !== undefined)
    .map(([path, json]) => ({ path, text: typeof json === 'string' ? json : JSON.stringify(json) }))
    .sort((a, b) => compareIdentifierOrdinal(a.path, b.path))
  const files = texts.map(({ path, text }) => ({ path, sha256: sha256(text) }))
  return {
    catalogManifestJson: { schemaVersion: 1, catalogSha256: sha256(catalogDigestText(files)), files },
    catalogSources: Object.fromEntries(texts.map(({ path, text }) => [catalogModulePath(path), async () => text])),
  }
}

test('the catalog that ships loads without a warning', async () => {
  const warn = vi.spyOn(console, 'warn')
  const loaded = await loadCatalogEntity()
  // A manifest older than the files fails here: "npm run catalog" writes a new one.
  expect(loaded).toMatchObject({ kind: 'success' })
  expect(warn).not.toHaveBeenCalled()
})

test.each([
  ['one changed character', (text: string) => text.replace('"en": "', '"en": "!')],
  ['a text that is no JSON any more', (text: string) => text.slice(1)],
])('%s of a file fails on its digest, before the text is parsed', async (_, change) => {
  expect(await loadCatalogEntityInternal(withGuildModels(change))).toMatchObject({
    kind: 'failure',
    error: { name: 'CatalogLoadError', stage: 'manifest-identity', context: { path: 'guild/models.json' } },
  })
})

test.each([
  ['a missing file', { 'stamina/models.json': undefined }, 'source-load', 'stamina/models.json', 'is missing'],
  ['a file that is no JSON', { 'quest/actions.json': '{' }, 'json-parse', 'quest/actions.json', 'JSON'],
  ['a file with faults', { 'services.json': { quest: {} } }, 'schema-validation', 'services.json', 'quest.name: '],
  [
    'a misplaced action',
    { 'quest/actions.json': { 'KvxIdle:Get': storedAction('Namespace') } },
    'assemble',
    '',
    'The catalog failed to load at stage "assemble": Catalog operation action "KvxIdle:Get"',
  ],
])('%s is named with its stage and reason', async (_, changes, stage, path, reason) => {
  const loaded = await loadCatalogEntityInternal(shipped(changes))
  expect(loaded).toMatchObject({
    kind: 'failure',
    error: { stage, context: { path }, message: expect.stringContaining(reason) },
  })
})

test('a file that cannot be fetched is named', async () => {
  const cause = new TypeError('Failed to fetch')
  const loaded = await loadCatalogEntityInternal(
    withGuildModels(() => {
      throw cause
    }),
  )
  expect(loaded).toMatchObject({
    kind: 'failure',
    error: { stage: 'source-load', context: { path: 'guild/models.json' }, cause },
  })
})

test.each([
  ['another version', { schemaVersion: 2 }, 'unknown schema version 2'],
  ['a changed digest of the whole', { catalogSha256: sha256('') }, 'do not match catalogSha256'],
  ['no files', { files: undefined }, 'no list of files'],
  ['a file less than ships', shipped({ 'quest/models.json': undefined }).catalogManifestJson, 'lacks files that ship'],
  ['a file that does not ship', shipped({ 'quest/bind.json': {} }).catalogManifestJson, 'lists quest/bind.json'],
])('a manifest with %s is refused', async (_, changes, reason) => {
  const { catalogManifestJson, catalogSources } = shipped()
  const loaded = await loadCatalogEntityInternal({
    catalogManifestJson: { ...catalogManifestJson, ...changes },
    catalogSources,
  })
  expect(loaded).toMatchObject({
    kind: 'failure',
    error: {
      stage: 'manifest-identity',
      context: { path: 'catalog-manifest.json' },
      message: expect.stringContaining(reason),
    },
  })
})

test('warnings of the assembly go to the console', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const loaded = await loadCatalogEntityInternal(shipped({ 'stamina/models.json': { Other: storedModel({}) } }))
  expect(loaded.kind).toBe('success')
  expect(warn.mock.calls).toEqual([
    [
      '[Catalog] catalog.rootModelNotFound: Root model "Namespace" for service "stamina" does not exist in models.json.',
    ],
  ])
})
