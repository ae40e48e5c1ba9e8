/*
 * Runs package search through the command runner against a catalog written to a temporary
 * application folder, and compares the printed text. The fixtures cover a bundled, an npm and a
 * GitHub feature, so each form of install line appears. The tests share one folder, and each
 * search overwrites the catalog file before the command runs.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { cliHost, runCommand } from '#fixtures/cli-host.ts'

const texts = (en: string, ja: string) => ({ label: { en, ja }, description: { en: `${en} for players.`, ja } })
const location = { owner: 'acme', repo: 'features', ref: 'main', commitSha: 'a'.repeat(40) }

/**
 * The shop sits between two core features on purpose of the order check: the output must still
 * list items and quests together before it. Its required version is far above the running one,
 * which brings out the "needs" line.
 */
const FEATURES = [
  { id: 'items', role: 'core', ...texts('Items', 'アイテム'), install: { kind: 'bundled' } },
  {
    id: 'shop',
    role: 'economy',
    ...texts('Shop', 'ショップ'),
    dependsOn: ['items'],
    requiredVarn: '2999.1.0',
    install: { kind: 'npm', packageName: '@acme/shop', versionRange: '>=1 <3' },
  },
  {
    id: 'quests',
    role: 'core',
    ...texts('Quests', 'クエスト'),
    install: { kind: 'github', owner: 'acme', repo: 'features', ref: 'main', subdirectory: 'quests' },
    location,
  },
]

let applicationRoot = ''

beforeAll(() => {
  applicationRoot = mkdtempSync(join(tmpdir(), 'varn-features-'))
  mkdirSync(join(applicationRoot, 'features'))
})
afterAll(() => rmSync(applicationRoot, { recursive: true }))

/**
 * The catalog must be written before the command starts, because the command reads it from this
 * path. Running two searches at once would let one overwrite the other's file.
 */
const search = (catalog: object, ...words: readonly string[]) => {
  writeFileSync(join(applicationRoot, 'features/catalog.json'), JSON.stringify(catalog))
  return runCommand(['package', 'search', ...words], cliHost({ applicationRoot }))
}

const ITEMS = ['items (core) Items: Items for players.', "  install it in KVX Varn's Simple mode"]
const QUESTS = [
  'quests (core) Quests: Quests for players.',
  `  package add --github acme/features/quests --commit ${location.commitSha}`,
]
/**
 * The range holds spaces and comparison signs, so it must come out quoted to reach package add as
 * one argument.
 */
const SHOP = [
  'shop (economy) Shop: Shop for players.',
  '  also installs: items',
  '  needs KVX Varn 2999.1.0 or later',
  "  package add --npm @acme/shop --version-range '>=1 <3'",
]

// "CORE" shows that case does not matter. The last case needs both words to match the same
// feature, one through its id and the other through its Japanese label.
test.each([
  ['without words', [], [...ITEMS, ...QUESTS, ...SHOP]],
  ['by a category', ['CORE'], [...ITEMS, ...QUESTS]],
  ['by words in any language', ['shop', 'ショップ'], SHOP],
])('features are listed by category: %s', async (_, words, lines) => {
  expect(await search({ features: FEATURES }, ...words)).toEqual({ status: 0, out: lines.join('\n'), err: '' })
})

test('a search without a match says how to see all', async () => {
  // Both words match something alone, core two features and shop one, but no feature matches both.
  const { out, err } = await search({ features: FEATURES }, 'core', 'shop')
  expect({ out, err }).toEqual({
    out: '',
    err: '[info] No package matches core shop; run package search without words to list every package',
  })
})

test('a catalog that cannot be used is told with its fault', async () => {
  // Repeating the first feature gives the id "items" twice. One duplicate refuses the whole
  // catalog, so none of the valid features are listed.
  const { status, err } = await search({ features: [...FEATURES, FEATURES[0]] })
  expect({ status, err }).toEqual({
    status: 1,
    err:
      'The list of features could not be loaded. The feature "items" is listed twice. Run package search again; ' +
      'package add --github <owner>/<repo>/<subdirectory> installs a package whose location you know.',
  })
})
