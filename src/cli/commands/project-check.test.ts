import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { executeGeneration, prepareGeneration } from '#codegen/emit/run/generation-run.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { forecastOf } from '#core/project-report/forecast.ts'
import { projectReport } from '#core/project-report/project-report.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { runCommand } from '#fixtures/cli-host.ts'
import { syntax } from '#fixtures/csharp-syntax.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { filesIn, savedProjectFolder } from '#fixtures/project-folders.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { copySampleProject } from '#fixtures/sample-project.ts'
import { FIRST_ROWS, gameWithFeatures } from '#fixtures/shipped-features.ts'
import { marketResources } from '#fixtures/shop-resources.ts'
import { spoiltCopiesOf } from '#fixtures/spoilt-copies.ts'
import { createProjectFolderRepository } from '#host/project-store/load/project-folder-repository.ts'
import { readOnlyRemedy } from './read-only-remedy.ts'

const check = (projectDir: string, ...more: readonly string[]) =>
  runCommand(['project', 'check', '--dir', projectDir, ...more])

function forThisTest(dir: string): string {
  onTestFinished(() => rmSync(dir, { recursive: true }))
  return dir
}

const folderOf = async (project: ShortProject, lockEntries: readonly ProjectLockEntry[] = []): Promise<string> =>
  forThisTest(await savedProjectFolder(buildProject(project), lockEntries))

test('a new project is in order, and stays as it is', async () => {
  const work = forThisTest(mkdtempSync(join(tmpdir(), 'varn-check-')))
  await runCommand(['project', 'create', work, '--name', 'demo', '--package-id', 'demo'])
  const projectDir = join(work, 'demo')
  const files = filesIn(projectDir)
  expect(await check(projectDir)).toEqual({ status: 0, out: `project: ${projectDir}\npackages: demo`, err: '' })
  const { out } = await check(projectDir, '--json')
  const data = { projectDir, packages: [{ id: 'demo', name: 'demo' }] }
  expect(JSON.parse(out)).toEqual({ ok: true, data, diagnostics: [] })
  expect(filesIn(projectDir)).toEqual(files)
})

test('a missing package is told once, by the one that needs it, and so by what it stops', async () => {
  const projectDir = forThisTest(copySampleProject())
  rmSync(join(projectDir, 'packages/roles'), { recursive: true })
  const line = expect.stringMatching(
    /^ *\[error\] guilds: The package "roles", on which .* Add the package "roles", or /,
  )
  expect((await check(projectDir)).err.split('\n')).toEqual([line, 'The project has 1 error'])
  const generated = await runCommand(['deploy', 'generate', '--dir', projectDir, '--out', join(projectDir, 'out')])
  expect(generated.err.split('\n').slice(1)).toEqual([line])
})

const CLAN = 'packages/guilds/instances/authored/p-guilds/dt_GuildKind/row_clan.json'
const FRIENDS = 'packages/guilds/instances/authored/p-guilds/dt_GuildKind/row_friends.json'
const OFFER = 'packages/goods/instances/authored/p-goods/dt_Offer/row_buy_horn.json'

function withoutValue(projectDir: string, file: string, propertyId: string): void {
  const path = join(projectDir, file)
  const row = JSON.parse(readFileSync(path, 'utf8'))
  writeFileSync(path, JSON.stringify({ ...row, values: { ...row.values, [propertyId]: null } }))
}

test('what is wrong is told package by package, in the lines of a deployment, and counted row by row', async () => {
  const projectDir = forThisTest(copySampleProject())
  for (const file of [CLAN, FRIENDS]) withoutValue(projectDir, file, 'prop_masterRole')
  withoutValue(projectDir, OFFER, 'prop_price')
  const { status, out, err } = await check(projectDir)
  expect({ status, out }).toEqual({ status: 1, out: '' })
  expect(err.split('\n')).toEqual([
    '[error] goods: Offer › price: The value is missing. Enter a value. Rows: buy_horn',
    '[error] guilds: GuildKind › masterRole: The value is missing. Enter a value. Rows: clan, friends',
    'The project has 3 errors',
  ])
  const { ok, error, diagnostics } = JSON.parse((await check(projectDir, '--json')).out)
  expect({ ok, code: error.code, count: diagnostics.length }).toEqual({
    ok: false,
    code: 'CLI_PROJECT_HAS_PROBLEMS',
    count: 2,
  })
  expect(error.detail).toMatchObject({
    errors: 3,
    warnings: 0,
    countsByPackage: { guilds: { masterDataRowErrorCount: 2 } },
  })
})

const GUILD_MODEL = 'packages/guilds/master-data/md_guildModel/resource.json'

test('a row that is not sent stands in no line of errors, which the total counts', async () => {
  const projectDir = forThisTest(copySampleProject())
  const path = join(projectDir, GUILD_MODEL)
  writeFileSync(path, readFileSync(path, 'utf8').replace('"prop_maxMembers"', '"id"'))
  const lines = (await check(projectDir)).err.split('\n')
  expect(lines.map((line) => line.match(/^\[\w+\] \w+|Rows: .*|The project.*/g)?.join(' '))).toEqual([
    '[error] guilds Rows: clan, friends',
    '[warning] guilds Rows: testing',
    '[error] season Rows: festival',
    'The project has 3 errors',
  ])
})

test('an action that only the catalog lacks is a warning, as for a deployment', async () => {
  const projectDir = forThisTest(copySampleProject())
  const path = join(projectDir, 'packages/goods/master-data/md_offer/resource.json')
  writeFileSync(path, readFileSync(path, 'utf8').replace('ConsumeItemSet', 'ConsumItemSet'))
  const { status, err } = await check(projectDir)
  expect({ status, err }).toEqual({ status: 0, err: expect.stringMatching(/^\[warning\] .* has no action "KvxInv/) })
})

test('a dependency that is not declared is one error, whatever is read through it', async () => {
  const projectDir = forThisTest(copySampleProject())
  const manifest = join(projectDir, 'packages/guilds/package.json')
  writeFileSync(manifest, JSON.stringify({ ...JSON.parse(readFileSync(manifest, 'utf8')), dependencies: {} }))
  expect((await check(projectDir)).err.split('\n')).toEqual([
    '[error] guilds: This package uses things of "Roles", but does not depend on it. Let this package depend on "Roles".',
    'The project has 1 error',
  ])
})

test('changes of rows that are gone, or are written by the package itself, are one warning each', async () => {
  const projectDir = await folderOf({
    core: { types: { Clan: { properties: { size: 'int32' } } }, rows: { Clan: { red: { size: 1 } } } },
    event: {
      on: ['core'],
      overlays: { Clan: { of: 'core.Clan' } },
      rows: { Clan: { own: { size: 3 } } },
      changes: { 'core.Clan': { own: { size: 4 }, gone: { size: 2 } } },
    },
  })
  const { err } = await check(projectDir)
  expect(err.split('\n').map((line) => /own: own|here: gone/.exec(line)?.[0])).toEqual(['here: gone', 'own: own'])
})

test.each([
  ['a fixed value that is gone', 'goods/master-data/md_bag/resource.json', /"value": 50/, '"value": null'],
  [
    'a resource whose keys an action takes',
    'goods/action-transforms/at_giveItem.json',
    /"resourceRef": \{[^}]*\},/,
    '',
  ],
  ['a key under a misspelt name', 'goods/master-data/md_market/resource.json', /"name"/, '"naem"'],
  ['a misspelt field of a transform', 'goods/action-transforms/at_giveItem.json', /"userId"/, '"userdI"'],
  ['a misspelt namespace', 'goods/master-data/md_inventory/resource.json', /"Namespace"/, '"Namespaec"'],
  [
    'a type that one field of a request reads',
    'goods/master-data/md_offer/resource.json',
    /"dt_Offer"(?=[^"]*"propertyId": "prop_priceCount")/,
    '"dt_Offre"',
  ],
])('%s is one error, whatever lacks it', async (_, file, written, instead) => {
  const projectDir = forThisTest(copySampleProject())
  const path = join(projectDir, 'packages', file)
  const text = readFileSync(path, 'utf8')
  expect(text).toMatch(written)
  writeFileSync(path, text.replace(written, instead))
  expect((await check(projectDir)).err).toMatch(/\nThe project has 1 error$/)
})

const NAME = { type: 'string', bindingHint: 'masterData' }

test.each<[string, ShortProject, string]>([
  [
    'the elements of a list are called as another type',
    {
      game: {
        types: {
          Hero: { properties: { parts: { elements: { name: NAME }, key: ['name'] } } },
          HeroParts: {},
        },
      },
    },
    'HeroParts',
  ],
  [
    'types of two packages have one name',
    {
      armies: { types: { Hero: { properties: { level: 'int32' } } } },
      guilds: { types: { Hero: { properties: { rank: 'string' } } } },
    },
    'Hero',
  ],
])('what only the generator refuses is an error too: %s', async (_, project, typeName) => {
  const { status, err } = await check(await folderOf(project))
  expect({ status, err }).toEqual({
    status: 1,
    err: expect.stringMatching(`^\\[error\\] .*the same file.*, ${typeName}\\.cs\\..*\nThe project has 1 error$`),
  })
})

test('what a button lacks is told once, though the generator leaves the button out', async () => {
  const rates = { sourcePackageId: 'game', resourceKind: 'masterData', resourceId: 'md_Rates' }
  const exchange = { targetActionKey: 'KvxExchange:RateModel:Exchange', targetResource: rates }
  const projectDir = await folderOf({
    game: {
      types: {
        Offer: {
          properties: { price: 'int32' },
          delegatedActions: [{ ...exchange, methodName: 'Buy', parameterOverrides: [] }],
        },
      },
      rows: { Offer: { horn: { price: 5 } } },
      masterData: {
        Shop: { model: 'exchange/Namespace', bindings: { name: 'static shop' } },
        Rates: { model: 'exchange/RateModel', parent: 'Shop', mount: 'Offer', bindings: { name: 'Offer.id' } },
      },
      components: {
        Offer: [
          {
            ...exchange,
            kind: 'buttonAction',
            id: 'ui_1',
            name: 'buy',
            componentClassName: 'BuyButton',
            arguments: [],
          },
        ],
      },
    },
  })
  const { err } = await check(projectDir)
  expect(err.split('\n')).toEqual(['[warning] game: Offer › buy: "count" has no value. Fill it in.'])
})

test('warnings fail the check on request alone', async () => {
  const changes = { 'core.Clan': { gone: { size: 2 } } }
  const projectDir = await folderOf({
    core: { types: { Clan: { properties: { size: 'int32' } } } },
    event: { on: ['core'], changes },
  })
  const { status, err } = await check(projectDir)
  expect({ status, err }).toEqual({
    status: 0,
    err: expect.stringMatching(/^\[warning\] event: Clan: Rows that were deleted/),
  })
  const strict = await check(projectDir, '--strict')
  expect({ status: strict.status, last: strict.err.split('\n').at(-1) }).toEqual({
    status: 1,
    last: 'The project has 1 warning',
  })
})

test('a package with hundreds of faults has so many lines as text, and all in a document', async () => {
  const properties = Object.fromEntries(Array.from({ length: 1500 }, (_, index) => [`p${index}`, 'enum']))
  const projectDir = await folderOf({ core: { types: { Clan: { properties } } } })
  const lines = (await check(projectDir)).err.split('\n')
  expect([lines.length, ...lines.slice(-2)]).toEqual([
    202,
    '[info] core: and 1,300 more',
    'The project has 1,500 errors',
  ])
  expect(JSON.parse((await check(projectDir, '--json')).out).diagnostics).toHaveLength(1500)
})

test('a wrong choice in a hundred rows is one line, and documents of checks and refusals name them all', async () => {
  const rows = Array.from({ length: 100 }, (_, index) => [`offer${index}`, { how: 'gone' }])
  const projectDir = await folderOf({
    core: {
      types: { Offer: { properties: { how: 'string' } } },
      rows: { Offer: Object.fromEntries(rows) },
      masterData: marketResources({}, { timingType: 'Offer.how', lockTime: 'static 60' }),
    },
  })
  const { err } = await check(projectDir)
  expect(err.split('\n')).toEqual([
    expect.stringMatching(/Offer › how: .*, and 95 more$/),
    'The project has 100 errors',
  ])
  const [line, ...others] = JSON.parse((await check(projectDir, '--json')).out).diagnostics
  expect([line.rows.length, others]).toEqual([100, []])
  const generate = ['deploy', 'generate', '--dir', projectDir, '--out', join(projectDir, 'out')]
  expect(JSON.parse((await runCommand([...generate, '--json'])).out).diagnostics).toEqual([line])
})

test('of a package that nobody can edit here the first line says how it is replaced', async () => {
  const properties = { size: 'enum', rank: 'enum' }
  const pin: ProjectLockEntry = {
    sourceKind: 'npm',
    packageId: PackageId.trusted('core'),
    packageName: '@guilds/core',
    version: '1.0.0',
    integrity: 'sha512-none',
    tarballUrl: 'https://packages.example/core.tgz',
  }
  const project = buildProject({ core: { from: 'npm', types: { Clan: { properties } } }, game: { on: ['core'] } })
  expect(readOnlyRemedy(project, pin.packageId, { projectDir: 'guilds', lockEntries: [pin] })).toBe(
    'core cannot be edited here: "Update to the newest version" beside core, on the page of game in the window, brings in ' +
      'the newest version, and kvxvarn package remove --package core --target-package game --dir guilds takes it out of the project',
  )
})

test('nobody is told to remove a package that only waits for rows', async () => {
  const projectDir = forThisTest(await savedProjectFolder(await gameWithFeatures()))
  const { status, err } = await check(projectDir)
  expect({ status, lines: err.split('\n') }).toEqual({
    status: 0,
    lines: ['items', 'shop'].map((id) => expect.stringMatching(`^\\[warning\\] ${id}: .* Add rows\\.$`)),
  })
})

/** Of some 1,700 spoilt copies. With 1, all are tried, which takes minutes. */
const EVERY = 60

/** What the marks of the window say before somebody presses a button; nothing for a folder that cannot be opened. */
async function foretold(projectDir: string) {
  const loaded = await createProjectFolderRepository().load(projectDir, catalog)
  if (loaded.kind === 'failure') return undefined
  const { data, diagnostics: load } = loaded.value
  const readOnTrial = async () => new Set<string>()
  const run = executeGeneration(await prepareGeneration({ project: data.project, catalog, syntax, readOnTrial }))
  const reported = { project: data.project, catalog, load, run }
  return {
    errors: projectReport(reported).total,
    deploy: forecastOf({ ...reported, operation: 'deploy' }).outcome === 'refused' ? 1 : 0,
    code: forecastOf({ ...reported, operation: 'generation' }).outcome === 'refused' ? 1 : 0,
  }
}

test('the check refuses exactly where templates or code are refused, and the window foretells all of it', async () => {
  const projectDir = forThisTest(copySampleProject())
  const outDir = forThisTest(mkdtempSync(join(tmpdir(), 'varn-written-')))
  const copies = Object.entries(filesIn(projectDir)).flatMap(([file, text]) =>
    spoiltCopiesOf(JSON.parse(text)).map(([place, spoilt]) => ({ file, text, place, spoilt })),
  )
  const ended = new Set<number>()
  for (const { file, text, place, spoilt } of copies.filter((_, index) => index % EVERY === 0)) {
    writeFileSync(join(projectDir, file), JSON.stringify(spoilt))
    const checked = await check(projectDir)
    const { status: deploy } = await runCommand(['deploy', 'generate', '--dir', projectDir, '--out', outDir])
    const { status: code } = await runCommand(['code', 'generate', '--dir', projectDir, '--out', outDir])
    expect.soft(checked.status, `${file} ${place}`).toBe(Math.max(deploy, code))
    expect.soft(checked.status === 0 || checked.err.split('\n').length > 1, `${file} ${place}`).toBe(true)
    const [, count = '0'] = /The project has (\d+) error/.exec(checked.err) ?? []
    const before = await foretold(projectDir)
    if (before !== undefined) expect.soft(before, `${file} ${place}`).toEqual({ errors: Number(count), deploy, code })
    ended.add(checked.status)
    writeFileSync(join(projectDir, file), text)
  }
  expect(Array.from(ended).toSorted()).toEqual([0, 1])
})

test('whoever lacks rows of a feature adds them, and need not do without the feature', async () => {
  const { gold, sword } = FIRST_ROWS['items.Item']
  const project = await gameWithFeatures({ rows: { 'items.Item': { gold, sword } } }, { features: ['items'] })
  const { err } = await check(forThisTest(await savedProjectFolder(project)))
  expect(err).toMatch(/items: .* are not sent.* Add rows\.$/m)
  expect(err).not.toContain('package remove')
})
