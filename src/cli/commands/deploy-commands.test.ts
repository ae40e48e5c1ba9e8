import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setDefaultCACertificates } from 'node:tls'
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { runCommand } from '#fixtures/cli-host.ts'
import { forThisTest } from '#fixtures/for-this-test.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import { filesIn, savedProjectFolder } from '#fixtures/project-folders.ts'
import { copySampleProject, SAMPLE_TEMPLATES_DIR } from '#fixtures/sample-project.ts'
import { FIRST_ROWS, gameWithFeatures } from '#fixtures/shipped-features.ts'
import { bagResources } from '#fixtures/shop-resources.ts'
import { errorAnswer } from '#test-backend/answers.ts'
import { type Backend, startBackend } from '#test-backend/backend-server.ts'

let backend: Backend
let folder = ''
let outDir = ''
let projectDir = ''

beforeAll(async () => {
  backend = await startBackend({ settleAfterReads: 0 })
  setDefaultCACertificates([backend.certificate])
})
afterAll(() => backend.close())

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  folder = mkdtempSync(join(tmpdir(), 'varn-deploy-'))
  outDir = join(folder, 'templates')
  projectDir = copySampleProject()
  const variables = { ...backend.environment, KVX_OTP: undefined, VARN_DATA_HOME: folder }
  for (const [name, value] of Object.entries(variables)) vi.stubEnv(name, value)
})
afterEach(() => {
  vi.unstubAllEnvs()
  for (const path of [folder, projectDir]) rmSync(path, { recursive: true, force: true })
})

const generate = (dir = projectDir, ...more: readonly string[]) =>
  runCommand(['deploy', 'generate', '--dir', dir, '--out', outDir, ...more])
const sendPackage = (packageId: string, dir = projectDir, ...more: readonly string[]) =>
  runCommand(['deploy', 'send', '--dir', dir, '--package', packageId, ...more])

test('the sample project gives the same templates every time, for their owner only', async () => {
  for (const dir of [projectDir, projectDir, forThisTest(copySampleProject())]) {
    const { status, out, err } = await generate(dir)
    expect({ status, err }).toEqual({
      status: 0,
      err:
        '[info] No template for roles, season, without resources. A stack that was made for such a package stays as ' +
        'it is; stack delete removes it',
    })
    expect(out).toBe(`${outDir}/goods.yaml: 4 resources\n${outDir}/guilds.yaml: 2 resources`)
    expect(filesIn(outDir)).toEqual(filesIn(SAMPLE_TEMPLATES_DIR))
  }
  expect(statSync(join(outDir, 'goods.yaml')).mode & 0o777).toBe(0o600)
  rmSync(join(projectDir, 'packages/season'), { recursive: true })
  const { out } = await generate(projectDir, '--json')
  expect(JSON.parse(out).data.files).toEqual([
    { fileName: 'goods.yaml', packageId: 'goods', resourceCount: 4 },
    { fileName: 'guilds.yaml', packageId: 'guilds', resourceCount: 2 },
  ])
  expect(readFileSync(join(outDir, 'guilds.yaml'), 'utf8')).not.toContain('festival')
})

type Stored = Record<string, unknown>

/** Changes a stored resource of the package `guilds`. */
function change(resourceId: string, edit: (stored: Stored) => Stored): void {
  const path = join(projectDir, 'packages/guilds/master-data', resourceId, 'resource.json')
  writeFileSync(path, JSON.stringify(edit(JSON.parse(readFileSync(path, 'utf8')))))
}

const PROGRAM = { kind: 'concrete', actionName: 'KvxGuild:VerifyCurrentMaximumMemberCountByGuildName' }

test.each<[string, () => void, RegExp]>([
  [
    'a namespace without its name',
    () => change('md_guilds', (stored) => ({ ...stored, declaredBindings: [] })),
    /guilds: Namespace \(md_guilds\) › name: The key has no value\. Fill it in\.$/,
  ],
  [
    'an action where none can be',
    () => change('md_guildModel', (stored) => ({ ...stored, actionProgram: { ...PROGRAM, requestBindings: [] } })),
    /guilds: GuildKind\.id \(md_guildModel\): The resource has an action, but .* Remove the action\.$/,
  ],
  [
    'a key that reads a property which is gone',
    () =>
      change('md_guildModel', (stored) =>
        JSON.parse(JSON.stringify(stored).replace('"propertyId":"id"', '"propertyId":"prop_gone"')),
      ),
    /guilds: GuildModel \(md_guildModel\) › name: The chosen property does not exist\. Choose another property\.$/,
  ],
  [
    'another package that lost its dependency on it',
    () => edit('season/package.json', (text) => text.replace('"guilds": "*"', '')),
    /season: This package uses things of "Guilds", but does not depend on it.*keeps back: .*guilds\)$/,
  ],
  [
    'a damaged file',
    () => writeFileSync(join(projectDir, 'packages/guilds/master-data/md_guildRole/resource.json'), '{'),
    /packages\/guilds\/master-data\/md_guildRole\/resource\.json/,
  ],
])('%s deletes nothing', async (_, damage, told) => {
  expect(await sendPackage('guilds')).toMatchObject({ status: 0, out: expect.stringMatching(/^Guilds: .*_COMPLETE$/) })
  await generate()
  const held = backend.resourcesOf('Guilds')
  expect([...held.keys()]).toEqual(['Guild__CurrentGuildMaster__guilds', 'Guild__Namespace__guilds'])
  const files = filesIn(outDir)
  const requestCount = backend.requests.length

  damage()
  for (const run of [sendPackage('guilds'), generate()]) {
    expect(await run).toEqual({ status: 1, out: '', err: expect.stringMatching(told) })
  }
  expect(backend.requests).toHaveLength(requestCount)
  expect(backend.resourcesOf('Guilds')).toBe(held)
  expect(filesIn(outDir)).toEqual(files)
})

test('people read the notes on a package before it is sent, and documents have them beside a failure', async () => {
  const link = join(folder, 'link')
  symlinkSync(projectDir, link)
  const sendTo = (stack: string, ...more: readonly string[]) =>
    sendPackage('guilds', projectDir, '--allow-external', link, '--stack', stack, ...more)
  const message = `--allow-external ${link}: allowing ${projectDir}`
  vi.mocked(console.error).mockClear()
  const { out } = await sendTo('rolls-back', '--json')
  expect(JSON.parse(out)).toMatchObject({ ok: false, diagnostics: [{ severity: 'info', message }] })
  expect(vi.mocked(console.error).mock.calls.slice(0, 2)).toEqual([
    [`[info] ${message}`],
    ['Sending package guilds to stack rolls-back'],
  ])
  expect(await sendTo('Guilds')).toMatchObject({ status: 0, err: '' })
})

test.each([
  ['project directory', ['duel', '--out', 'a'], '--dir duel'],
  ['output directory', ['a b', '--dir', 'duel'], "--out 'a b'"],
])('an argument alone is taken for the %s that is missing', async (noun, args, option) => {
  const { status, err } = await runCommand(['deploy', 'generate', ...args])
  expect({ status, err }).toEqual({
    status: 2,
    err: `Unexpected argument: ${args[0]}. Pass the ${noun} as ${option}`,
  })
})

test('a project that lost its packages is told so', async () => {
  rmSync(join(projectDir, 'packages'), { recursive: true })
  expect(await generate()).toEqual({
    status: 0,
    out: '',
    err: '[info] No template was written: the project has no packages',
  })
})

test('all templates are written or none', async () => {
  const occupied = join(outDir, 'guilds.yaml')
  mkdirSync(occupied, { recursive: true })
  const { out } = await generate(projectDir, '--json')
  expect(JSON.parse(out).error).toMatchObject({
    code: 'CLI_TEMPLATE_PATH_OCCUPIED',
    message:
      `${occupied} is a directory, so the template of guilds cannot be written there; no template was written. Move ` +
      `or rename ${occupied}, or pass another --out`,
  })
  expect(readdirSync(outDir)).toEqual(['guilds.yaml'])
})

test.each(['', 'templates', 'guilds/new'])(
  'templates do not go among the packages of their project: %j',
  async (inner) => {
    const link = join(folder, 'link')
    symlinkSync(join(projectDir, 'packages'), link)
    const before = filesIn(projectDir)
    outDir = join(link, inner)
    expect(await generate()).toMatchObject({ status: 2, err: expect.stringContaining('Pass an --out outside it') })
    expect(filesIn(projectDir)).toEqual(before)
  },
)

test('an old template of a package without resources goes, and nothing else', async () => {
  mkdirSync(outDir)
  const template = 'KVXTemplateFormatVersion: "2019-05-01"\nResources: {}\n'
  const kept = { 'other-game.yaml': template, 'season.yaml': 'notes' }
  for (const [name, text] of Object.entries({ ...kept, 'roles.yaml': template })) {
    writeFileSync(join(outDir, name), text)
  }
  const { err } = await generate()
  expect(err).toContain(`[info] ${outDir}/roles.yaml was removed: roles has no resources any more`)
  expect(err).toContain(`[warning] ${outDir}/season.yaml is named as the template of season`)
  expect(filesIn(outDir)).toEqual({ ...filesIn(SAMPLE_TEMPLATES_DIR), ...kept })
})

const NAMESPACE = { masterData: { Guilds: { model: 'guild/Namespace', bindings: { name: 'static guilds' } } } }

test.each<[string, ShortProject, readonly string[], string]>([
  ['the default stack', { core: NAMESPACE }, ['core', '--stack', 'default'], 'CLI_DEPLOY_DEFAULT_STACK'],
  ['the default stack by its own name', { default: NAMESPACE }, ['default'], 'CLI_DEPLOY_DEFAULT_STACK'],
  ['a name that no stack can have', { 'my.game': NAMESPACE }, ['my.game'], 'CLI_STACK_NAME_INVALID'],
  ['a stack when it is not there', { core: NAMESPACE }, ['game'], 'CLI_PACKAGE_NOT_FOUND'],
  ['a stack beside a file', { core: NAMESPACE }, ['core', '--template', 'a.yaml'], 'CLI_OPTION_CONFLICT'],
])('no package is sent to %s', async (_, project, [packageId = '', ...more], code) => {
  const requestCount = backend.requests.length
  const dir = forThisTest(await savedProjectFolder(buildProject(project)))
  const { status, out } = await sendPackage(packageId, dir, ...more, '--json')
  expect({ status, code: JSON.parse(out).error.code }).toEqual({ status: 2, code })
  expect(backend.requests).toHaveLength(requestCount)
})

/** Changes a stored file of the project. */
function edit(file: string, change: (text: string) => string): void {
  const path = join(projectDir, 'packages', file)
  writeFileSync(path, change(readFileSync(path, 'utf8')))
}

test('packages of one name need a stack that only one of them is sent to', async () => {
  edit('goods/package.json', (text) => text.replace('"Goods"', '"Guilds "'))
  expect(await sendPackage('guilds')).toMatchObject({
    status: 2,
    err: expect.stringMatching(/^The packages goods, guilds share the stack name Guilds, .* Pass --stack/),
  })
  expect(await generate()).toMatchObject({
    status: 0,
    err: expect.stringContaining('is sent to the stack "Guilds" too'),
  })
  const elsewhere = ['--stack', 'clubs', '--project', 'lagoon']
  expect(await sendPackage('guilds', projectDir, ...elsewhere)).toMatchObject({ status: 0 })
})

test('a package with a new name goes on in its stack, but only when it is told to', async () => {
  expect(await sendPackage('guilds')).toMatchObject({ status: 0 })
  const held = backend.resourcesOf('Guilds')
  edit('guilds/package.json', (text) => text.replace('"Guilds"', '"Clans"'))
  expect(await sendPackage('guilds')).toMatchObject({
    status: 2,
    err: expect.stringMatching(/^The stack Guilds has .* in Clans, so that nothing was sent\. Pass --stack Guilds /),
  })
  edit('season/package.json', (text) => text.replace('"Season"', '"Guilds"'))
  expect((await sendPackage('guilds')).err).toMatch(/The package season is sent to Guilds by its name\./)
  expect([backend.resourcesOf('Guilds'), backend.resourcesOf('Clans').size]).toEqual([held, 0])

  expect(await sendPackage('guilds', projectDir, '--stack', 'Guilds')).toMatchObject({ status: 0 })
  expect(backend.resourcesOf('Guilds')).toEqual(held)
})

async function warningsOf(packageId: string, dir = projectDir) {
  const { status, out } = await sendPackage(packageId, dir, '--json')
  const { diagnostics } = JSON.parse(out)
  return { status, warnings: diagnostics.map(({ message }: { readonly message: string }) => message) }
}

test('what a new name costs the players is said', async () => {
  expect(await warningsOf('guilds')).toEqual({ status: 0, warnings: [] })
  expect(await warningsOf('guilds')).toEqual({ status: 0, warnings: [] })
  edit('guilds/master-data/md_guilds/resource.json', (text) => text.replace('"guilds"', '"clans"'))
  expect(await warningsOf('guilds')).toEqual({
    status: 0,
    warnings: [expect.stringMatching(/^KVX deletes from the stack Guilds .* players lose .*: .*Namespace__guilds/)],
  })
  edit('guilds/instances/authored/p-guilds/dt_GuildKind/row_friends.json', (text) =>
    text.replace('"friends"', '"pals"'),
  )
  expect(await warningsOf('guilds')).toEqual({
    status: 0,
    warnings: [expect.stringMatching(/: Guild__CurrentGuildMaster__clans › friends$/)],
  })
})

test('whoever empties a table hears which rows go', async () => {
  const { 'shop.Offer': _, ...others } = FIRST_ROWS
  const gameOf = async (rows: ShortPackage['rows']) =>
    forThisTest(await savedProjectFolder(await gameWithFeatures({ rows })))
  expect(await warningsOf('shop', await gameOf(FIRST_ROWS))).toEqual({ status: 0, warnings: [] })
  expect(await warningsOf('shop', await gameOf(others))).toEqual({
    status: 0,
    warnings: [
      expect.stringMatching(/^shop: .* its master data is deleted from the backend\. Add rows\.$/),
      expect.stringMatching(/^KVX deletes from the stack Shop .*: Exchange__CurrentRateMaster__shop › buy$/),
    ],
  })
})

test('a package is sent, also where nothing can be compared', async () => {
  const silent = await startBackend({
    settleAfterReads: 0,
    answer: ({ line }) => (/^POST \S+ \/stack\/|^GET \S+ \/stack$/.test(line) ? errorAnswer(500, []) : undefined),
  })
  onTestFinished(() => silent.close())
  for (const [name, value] of Object.entries(silent.environment)) vi.stubEnv(name, value)
  expect(await sendPackage('guilds')).toMatchObject({ status: 0 })
  expect(silent.resourcesOf('Guilds').size).toBe(2)
})

test('a package without resources is not sent, and that is no failure', async () => {
  const { status, out } = await sendPackage('season', projectDir, '--json')
  expect({ status, ...JSON.parse(out) }).toMatchObject({
    status: 0,
    data: { stackName: 'Season', action: 'notSent' },
    diagnostics: [{ severity: 'info', message: expect.stringContaining('stack delete --stack Season removes it') }],
  })
  edit('season/package.json', (text) => text.replace('"Season"', '"default"'))
  const withoutStack = await sendPackage('season', projectDir)
  expect(withoutStack).toMatchObject({ status: 0, err: expect.stringContaining('nothing was sent') })
  expect(withoutStack.err).not.toContain('stack delete')
})

test.each<[string, string | RegExp, string, string]>([
  [
    'CLI_ACTION_TRANSFORM_INCOMPLETE',
    /,\s*"sourceParameter": "item"/,
    '',
    'itemName: The field has no value. Choose a parameter',
  ],
  [
    'CLI_ACTION_TRANSFORM_INVALID',
    '"parameterName": "itemName"',
    '"parameterName": "itemname"',
    'The action has no such field. Change it to "itemName".',
  ],
])('%s: nothing is given away for a transform that gives no action', async (code, before, after, told) => {
  edit('goods/action-transforms/at_giveItem.json', (text) => text.replace(before, after))
  const { status, out } = await generate(projectDir, '--json')
  const { error } = JSON.parse(out)
  expect({ status, code: error.code, detail: error.detail }).toEqual({ status: 1, code, detail: ['goods'] })
  expect(error.message).toMatch(new RegExp(`goods: giveItem › Output 1 › .*${told}`))
})

test('rows that belong to no parent row are left out with a word', async () => {
  const project: ShortProject = {
    core: {
      types: { Clan: {}, Rank: { properties: { clan: 'ref Clan' } } },
      rows: { Clan: { red: {} }, Rank: { first: { clan: 'red' }, spare: {} } },
      masterData: {
        ...NAMESPACE.masterData,
        Clans: {
          model: 'guild/GuildModel',
          parent: 'Guilds',
          mount: 'Clan',
          bindings: {
            name: 'Clan.id',
            defaultMaximumMemberCount: 'static 10',
            maximumMemberCount: 'static 50',
            guildMasterRole: 'static first',
            guildMemberDefaultRole: 'static first',
          },
        },
        Ranks: {
          model: 'guild/RoleModel',
          parent: 'Clans',
          mount: 'Rank',
          bindings: { name: 'Rank.id', policyDocument: 'static "{}"' },
        },
      },
    },
  }
  expect(await generate(forThisTest(await savedProjectFolder(buildProject(project))))).toEqual({
    status: 0,
    out: `${outDir}/core.yaml: 2 resources`,
    err: '[info] core: RoleModel (md_Ranks): The row is not sent, because it belongs to no row of the parent. Choose which rows belong together. Rows: spare',
  })
})

test.each([
  ['people', []],
  ['documents', ['--json']],
])('%s are told what is wrong with a secret without it', async (_, options) => {
  const always = { requirement: { kind: 'always' } }
  const project: ShortProject = {
    core: {
      types: { Login: { properties: { apiKey: { type: 'string', ...always }, gift: 'acquireAction' } } },
      rows: { Login: { main: { apiKey: ['hunter2'], gift: { request: '{"password":"hunter2"}' } } } },
      masterData: {
        Accounts: { model: 'account/Namespace', bindings: { name: 'static accounts' } },
        Logins: {
          model: 'account/TakeOverTypeModel',
          parent: 'Accounts',
          mount: 'Login',
          bindings: {
            type: 'static 1',
            'openIdConnectSetting.configurationPath': 'static login',
            'openIdConnectSetting.clientId': 'static game',
            'openIdConnectSetting.clientSecret': 'Login.apiKey',
          },
        },
      },
    },
  }
  const { status, out, err } = await generate(forThisTest(await savedProjectFolder(buildProject(project))), ...options)
  expect({ status, told: out + err }).toEqual({ status: 1, told: expect.stringMatching(/apiKey: The value is not/) })
  expect(out + err + JSON.stringify(vi.mocked(console.error).mock.calls)).not.toContain('hunter2')
})

test('a fault is told with the new name of its type', async () => {
  edit('guilds/instances/authored/p-guilds/dt_GuildKind/row_friends.json', (row) => row.replace(/ *"prop_max.*\n/, ''))
  edit('guilds/domain-types/dt_GuildKind.json', (type) => type.replace('"GuildKind"', '"ClanKind"'))
  const { err } = await generate()
  expect(err).toMatch(/guilds: ClanKind › maxMembers: The value is missing\. Enter a value\. Rows: friends$/)
})

test('a misspelt action is sent, with a word on what was probably meant', async () => {
  edit('goods/master-data/md_offer/resource.json', (text) => text.replace('ConsumeItemSet', 'ConsumItemSet'))
  const { status, err } = await generate()
  expect({ status, err }).toEqual({
    status: 0,
    err: expect.stringMatching(
      /no action "KvxInventory:ConsumItem.*Change it to "KvxInventory:ConsumeItemSetByUserId"/,
    ),
  })
})

test('a note on a row stands there once, though two packages have it', async () => {
  const a = { types: { Item: {} }, rows: { Item: { sword: {} } }, masterData: bagResources() }
  const project = buildProject({ a, b: { on: ['a'], rows: { 'a.Item': { sword: {} } } } })
  const { err } = await generate(forThisTest(await savedProjectFolder(project)))
  expect(err.match(/is sent in place of the one in a/g)).toHaveLength(1)
})
