/*
 * Tests adding and removing packages through the command runner, against local servers that take
 * the place of the npm registry and GitHub. Each test gets a temporary folder, a package cache
 * inside it and servers of its own, held in module variables that the hooks set and clean up. A
 * test usually publishes manifests, runs commands, and then looks at the exit status, the printed
 * text, the lock file or the project opened anew. Some tests call the loading and saving code
 * directly, to reach states that a single command does not produce.
 */
import { execFile } from 'node:child_process'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { CliHost } from '#cli/frame/cli-command.ts'
import { loadProjectForCommand } from '#cli/frame/project/load-project.ts'
import { saveProjectForCommand } from '#cli/frame/project/save-project.ts'
import { EMPTY_PROJECT_EDIT_JOURNAL, ProjectEditJournal } from '#core/editing/journal/project-edit-journal.ts'
import { EditablePackage } from '#core/model/packages/editable-package.ts'
import { editProjectPackage } from '#core/model/project/edits/project-package-edits.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { cliHost, runCommand } from '#fixtures/cli-host.ts'
import { type PackageServers, startPackageServers } from '#fixtures/package-servers.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { filesIn, savedProjectFolder } from '#fixtures/project-folders.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { replayed } from '#fixtures/replayed-journal.ts'
import { copySampleProject } from '#fixtures/sample-project.ts'
import { createProjectFolderRepository } from '#host/project-store/load/project-folder-repository.ts'

/**
 * Assigned anew before each test. The helpers below read these variables when they are called, so
 * they must not be called while the module loads.
 */
let folder = ''
let cacheRoot = ''
let servers: PackageServers
let host: CliHost

/**
 * The spread comes last, so a manifest can replace the version 1.0.0 with its own, as `chests`
 * does with 2.0.0.
 */
const manifest = (content: object) => ({ 'package.json': JSON.stringify({ version: '1.0.0', ...content }) })

beforeEach(async () => {
  // Keeps the progress lines that commands write with `console.error` out of the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The temporary directory may be reached through a symbolic link, as on macOS. With the real
  // path, a printed project directory can be compared with one joined from `folder`.
  folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-packages-')))
  cacheRoot = join(folder, 'cache')
  servers = await startPackageServers()
  // Sends package requests to the local servers and keeps the cache inside the folder of the test,
  // so that no test finds packages that another one fetched.
  host = cliHost({ remotePackages: { ...servers, cacheRoot } })
})
afterEach(async () => {
  // Some tests have closed the servers themselves by now, so closing them a second time must do no
  // harm.
  await servers.close()
  rmSync(folder, { recursive: true })
})

const run = (...args: readonly string[]) => runCommand(args, host)

/**
 * Throws when the project cannot be opened at all. A package that cannot be loaded does not count
 * as that: it comes back as a diagnostic, which the test without a cache relies on.
 */
const open = async (projectDir: string) =>
  Result.unwrap(
    await loadProjectForCommand(
      { projectDir, catalogsDir: host.defaultCatalogsDir, allowedExternalRoots: [] },
      { host },
    ),
  )

const idsOf = ({ packages }: Project) => packages.toArray().map(({ id }) => id)

/**
 * Reads the lock file itself and not a loaded project, so it shows what was really saved, in the
 * order of the file.
 */
const pinsOf = (projectDir: string): readonly string[] =>
  JSON.parse(readFileSync(join(projectDir, 'project-lock.json'), 'utf8')).entries.map(
    (entry: { packageId: string }) => entry.packageId,
  )

test('C# that comes with a package is named once', async () => {
  servers.publish({ ...manifest({ id: 'hats', name: 'Hats' }), 'code-templates/Hats.cs.njk': 'class Hats { }' })
  const { out: projectDir } = await run('project', 'create', folder, '--name', 'duel')
  const add = () => run('package', 'add', '--dir', projectDir, '--npm', 'hats')
  expect(await add()).toMatchObject({
    status: 0,
    err: '[warning] Hats contains C# that runs in the game and in the Unity editor: Hats.cs',
  })
  // The second run starts from a project that has the C# already, so comparing before and after
  // finds nothing new to warn about.
  expect(await add()).toMatchObject({ status: 0, err: '' })
})

// `GAME` differs only in case from the package `game` that a new project has, and `-` holds
// nothing to make a name from. The message cuts the ID of 5000 letters to 80 and an ellipsis.
test.each([
  ['as another one in the project', 'GAME', 'GAME'],
  ['without a letter', '-', '-'],
  ['too long for a file', 'a'.repeat(5000), `${'a'.repeat(80)}…`],
])('a package whose ID is %s is not added, nor does it come along', async (_, id, shown) => {
  const { out: projectDir } = await run('project', 'create', folder, '--name', 'duel')
  // Taken before the first attempt, so that the comparison at the end also finds a stray file that
  // a refused installation left behind.
  const before = filesIn(projectDir)
  // The second argument is the name in the registry. It lets the package be fetched under a plain
  // name although the ID in its manifest is unfit.
  servers.publish(manifest({ id, name: 'Odd' }), 'odd')
  // The ID of `base` is fine. It has to be refused for the dependency that it would bring along.
  servers.publish(manifest({ id: 'base', name: 'Base', dependencies: { [id]: 'npm:odd@^1.0.0' } }))
  for (const name of ['odd', 'base']) {
    const { status, err } = await run('package', 'add', '--dir', projectDir, '--npm', name)
    expect([status, err]).toEqual([
      1,
      expect.stringContaining(`No unique file name can be made from the package ID "${shown}". `),
    ])
  }
  expect(filesIn(projectDir)).toEqual(before)
})

test('a package without a file name of its own is an error once it is there', async () => {
  servers.publish(manifest({ id: 'ITEMS', name: 'Odd' }), 'odd')
  const { out: projectDir } = await run('project', 'create', folder, '--name', 'duel')
  await run('package', 'add', '--dir', projectDir, '--npm', 'odd')
  // As Git brings it.
  const own = join(projectDir, 'packages/items')
  // Written straight to disk, because adding the package by command would be refused: `ITEMS` and
  // `items` differ only in case. Alone, `ITEMS` could be added.
  mkdirSync(own)
  writeFileSync(join(own, 'package.json'), manifest({ id: 'items', name: 'Items' })['package.json'])
  const sentence = 'ITEMS: No unique file name can be made from the package ID "ITEMS". '
  // Both commands have to stop at this fault, since either may be the first to run after the
  // folder has changed.
  for (const command of [
    ['project', 'check'],
    ['code', 'generate', '--out', folder],
  ]) {
    const { status, err } = await run(...command, '--dir', projectDir)
    expect([status, err]).toEqual([1, expect.stringContaining(sentence)])
  }
})

test('a new game gets a package, opens without network, and loses the package again', async () => {
  servers.publish(manifest({ id: 'items', name: 'Items', dependencies: { base: 'github:acme/base@^1.0.0' } }))
  // The dependency asks for a range, which the tag v1.0.0 meets. The pin names the commit behind
  // the tag, so the expected output needs its hash.
  const commitSha = servers.tag('acme/base', 'v1.0.0', manifest({ id: 'base', name: 'Base' }))
  const { out: projectDir } = await run('project', 'create', folder, '--name', 'duel')
  expect(projectDir).toBe(join(folder, 'duel'))
  expect(await run('package', 'add', '--dir', projectDir, '--npm', 'items')).toEqual({
    status: 0,
    out: `items@1.0.0\n  pinned to items@1.0.0\n  also pinned base@1.0.0 to acme/base@${commitSha}`,
    err: '',
  })

  // From here on the servers are closed. Opening the project has to make do with the cache, and
  // the unchanged number of requests shows that it did not even try to ask.
  const asked = servers.requests.length
  await servers.close()
  const whole = await open(projectDir)
  expect(idsOf(whole.data.project)).toEqual(['game', 'items', 'base'])
  expect(whole.diagnostics).toEqual([])
  expect(servers.requests).toHaveLength(asked)

  // Without the cache `items` cannot be loaded, yet the project still opens. There is one error
  // and not two, because only `items` declares `base`, and what it declares is unknown while it is
  // missing.
  renameSync(cacheRoot, `${cacheRoot}-away`)
  const loaded = await open(projectDir)
  expect(loaded.diagnostics.map(({ severity, message }) => `${severity} ${message}`)).toEqual([
    expect.stringMatching(/^error .*"items" could not be loaded: .*\(depended on by "game"\)$/),
  ])
  // Saving in this state must keep the pins of packages that could not be loaded. Otherwise a save
  // during an outage would make the project forget which versions it had.
  const saved = await saveProjectForCommand({ loaded, edited: loaded.data.project, failureMessage: 'It was not saved' })
  expect(saved).toMatchObject({ value: { writtenPins: [] } })
  expect(pinsOf(projectDir)).toEqual(['base', 'items'])
  // What is missing may declare it.
  expect((await run('package', 'remove', '--dir', projectDir, '--package', 'base')).err).toMatch(
    /"items" could not be loaded: [\s\S]*game does not depend on base\./,
  )

  // Opening the project has made a new cache folder, which must go before the old one can take its
  // place. `rmSync` without `force` would throw if there were none.
  rmSync(cacheRoot, { recursive: true })
  renameSync(`${cacheRoot}-away`, cacheRoot)
  const { status, out } = await run('package', 'remove', '--dir', projectDir, '--package', 'items', '--json')
  // `leftWithIt` lists the removed package too. `base` goes as well, because nothing else in the
  // project depends on it.
  expect({ status, ...JSON.parse(out).data }).toEqual({ status: 0, removed: 'items', leftWithIt: ['base', 'items'] })
  expect(pinsOf(projectDir)).toEqual([])
  expect(idsOf((await open(projectDir)).data.project)).toEqual(['game'])
})

test('a package that a terminal adds while a window is open is neither lost nor in the way of the edits there', async () => {
  const projectDir = copySampleProject()
  onTestFinished(() => rmSync(projectDir, { recursive: true }))
  const repository = createProjectFolderRepository({ remoteCacheRoot: cacheRoot })
  // Each call reads the folder again, so the later results include what the other process wrote,
  // while `before` stays as the window first saw it.
  const read = async () => Result.unwrap(await repository.load(projectDir, realCatalog)).data
  // The edit is a function of a project and not a finished result, so it can be applied to the old
  // state and later again to a newer one.
  const renameGuilds = (project: Project) =>
    editProjectPackage(project, PackageId.trusted('guilds'), (pkg) =>
      EditablePackage.updateMetadata(pkg, { name: PackageName.trusted('Clans') }),
    )
  const before = (await read()).project
  const journal = ProjectEditJournal.append(EMPTY_PROJECT_EDIT_JOURNAL, {
    dirtyVersion: 1,
    replay: renameGuilds,
    before,
  })

  const terminal = join(import.meta.dirname, '../../../tests/fixtures/package-add-process.ts')
  // Runs in a process of its own, as a terminal would, so that this process can learn of the
  // change only from the disk.
  const { stdout } = await promisify(execFile)(process.execPath, [terminal, projectDir, cacheRoot])
  expect(stdout).toBe('items@1.0.0\n  pinned to items@1.0.0\n')

  // The edit rests on a state that is no longer on disk. Saving it would write the project without
  // `items`, so it has to be refused.
  const refused = await repository.save(projectDir, Result.unwrap(renameGuilds(before)), [])
  expect(refused).toMatchObject({
    kind: 'failure',
    error: { error: { message: expect.stringContaining('changed on') } },
  })
  const { project: disk, lockEntries } = await read()
  // Replays the rename on top of the project as it is on disk now. Empty `dropped` and `masked`
  // show that the edit came through whole, and the save that follows keeps both the new name and
  // the added package.
  const merged = replayed({ journal, disk, catalog: realCatalog, lockEntries })
  expect(merged).toMatchObject({ dropped: [], masked: [] })
  expect((await repository.save(projectDir, merged.project, merged.lockEntries)).kind).toBe('success')
  const { project } = await read()
  expect(project.getPackage(PackageId.trusted('guilds'))?.name).toBe('Clans')
  expect(idsOf(project)).toContain('items')
  expect(pinsOf(projectDir)).toEqual(['items'])
})

// No case passes a project directory, yet only one of them is told so. The others have to report
// their own fault first, which fixes the order of the checks. The commit of 40 letters is well
// formed, so that case fails for being combined with `--npm`.
test.each([
  ['no source', [], 'Pass exactly one of --github or --npm'],
  ['two sources', ['--npm', 'a', '--github', 'a/b'], 'Pass exactly one of --github or --npm'],
  ['an owner alone', ['--github', 'acme'], '"acme" is not a place on GitHub'],
  ['a way out of the repository', ['--github', 'acme/items/../x'], '"acme/items/../x" is not a place on GitHub'],
  ['a branch as commit', ['--github', 'acme/items', '--commit', 'main'], '"main" is not a commit'],
  ['a commit of the registry', ['--npm', 'a', '--commit', 'a'.repeat(40)], '--commit names a commit on GitHub'],
  ['a pin without commit', ['--npm', 'a', '--pin-only'], '--pin-only pins the commit --commit names'],
  [
    'a target that is no id',
    ['--npm', 'a', '--target-package', 'a b'],
    '"a b" is not a package id: pass --target-package',
  ],
  ['no project', ['--npm', 'a'], 'A project directory is required'],
  ['a package without option', ['items'], 'Unexpected argument: items. Pass a package of the registry with --npm'],
])('adding a package with %s is refused before anything is read', async (_, args, message) => {
  const { status, err } = await run('package', 'add', ...args)
  // Compares only the beginning of the text, as long as the expected one, so that advice after it
  // can change freely. Status 2 marks wrong usage, unlike the 1 of an operation that failed.
  expect({ status, err: err.slice(0, message.length) }).toEqual({ status: 2, err: message })
})

/**
 * Registers the removal of the folder with the running test, so it can be called only from inside
 * one.
 */
async function projectIn(project: ShortProject): Promise<string> {
  const projectDir = await savedProjectFolder(buildProject(project))
  onTestFinished(() => rmSync(projectDir, { recursive: true }))
  return projectDir
}

test('a refusal names the own packages, the option to change, or the command that frees the way', async () => {
  // There is no package `game` here on purpose: the default target is then missing, and the
  // refusal has to list the packages that could be meant.
  const projectDir = await projectIn({ core: {}, event: { on: ['core'] } })
  const add = async (...args: readonly string[]) => (await run('package', 'add', '--dir', projectDir, ...args)).err
  expect(await add('--npm', 'items')).toBe(
    'The project has no package "game" to add the dependency to (--target-package, default game). Pass ' +
      '--target-package with one of its own packages: core, event',
  )
  expect(await add('--npm', 'items', '--target-package', 'core')).toBe(
    'There is no public npm package items. Check --npm: it may be misspelled, or the package may be private.',
  )
  servers.publish(manifest({ id: 'items', name: 'Items' }))
  // The same ID now exists in both places. Once `core` has it from npm, `event` cannot have it
  // from GitHub, and the refusal has to give the command that drops the first dependency.
  servers.commit('acme/items', manifest({ id: 'items', name: 'Items' }))
  await add('--npm', 'items', '--target-package', 'core')
  expect(await add('--github', 'acme/items', '--target-package', 'event')).toMatch(
    / In the CLI, deleting that dependency is kvxvarn package remove --package items --target-package core --dir \/\S+$/,
  )
  // The project holds `items` at 1.0.0, which ^2 does not accept. The message leads to the page of
  // `core`, the package that declared it first.
  expect(await add('--npm', 'items', '--target-package', 'event', '--version-range', '^2')).toMatch(
    / "Update to the newest version" beside items, on the page of core in the window, does that$/,
  )
})

test('for a fault of an added package a check leads to its update in the window, and to a removal that runs as it stands', async () => {
  // This project is built only for its type file. Taking the file from a saved project gives the
  // published package the format that the store itself writes.
  const files = filesIn(await projectIn({ clans: { types: { Clan: { properties: { size: 'enum' } } } } }))
  const type = files['packages/clans/domain-types/dt_Clan.json'] ?? expect.unreachable()
  servers.publish({ ...manifest({ id: 'clans', name: 'Clans' }), 'domain-types/dt_Clan.json': type })
  const { out: projectDir } = await run('project', 'create', folder, '--name', 'duel')
  await run('package', 'add', '--dir', projectDir, '--npm', 'clans')
  const check = () => run('project', 'check', '--dir', projectDir)
  const { status, err } = await check()
  expect([status, err]).toEqual([
    1,
    expect.stringContaining('"Update to the newest version" beside clans, on the page'),
  ])
  // The command is cut out of the message and run word for word, which proves that the advice
  // works as printed. Splitting at spaces requires a project path without any.
  const [, command = ''] = /kvxvarn (package remove .*?) takes it out of the project/.exec(err) ?? []
  expect(await run(...command.split(' '))).toMatchObject({ status: 0 })
  expect(await check()).toMatchObject({ status: 0, err: '' })
})

test('a registry that does not answer is told with the cause, and a wrong setting by its name', async () => {
  const projectDir = await projectIn({ game: {} })
  const add = ['package', 'add', '--dir', projectDir, '--npm', 'items']
  // After this nothing listens at the address of the registry, so the connection is refused, and
  // the message has to pass that cause on.
  await servers.close()
  expect((await run(...add)).err).toMatch(/could not be reached\. .* Details: .*ECONNREFUSED/)
  vi.stubEnv('VARN_DATA_HOME', folder)
  vi.stubEnv('KVX_PACKAGE_REGISTRY', 'registry.test')
  onTestFinished(() => void vi.unstubAllEnvs())
  // Runs without the prepared host, so that the registry setting is taken from the environment
  // that was changed above.
  expect((await runCommand(add)).err).toContain('KVX_PACKAGE_REGISTRY is no address of a package registry. Set ')
})

test('a package that needs one that only its author has is installed with a warning', async () => {
  // The range `*` names neither npm nor GitHub, so there is no place to fetch `roles` from. That
  // must not keep `items` from being installed.
  servers.publish(manifest({ id: 'items', name: 'Items', dependencies: { roles: '*' } }))
  const projectDir = await projectIn({ game: {} })
  expect(await run('package', 'add', '--dir', projectDir, '--npm', 'items')).toMatchObject({
    status: 0,
    err: expect.stringMatching(/^\[warning\] "Items" needs roles, which the project lacks, and does not say where/),
  })
})

test('a package that asks for another version than the project has is installed with a warning', async () => {
  servers.publish(manifest({ id: 'chests', name: 'Chests', version: '2.0.0' }))
  servers.publish(manifest({ id: 'market', name: 'Market', dependencies: { chests: 'npm:chests@^1.0.0' } }))
  const projectDir = await projectIn({ game: {} })
  // `chests` has to be there first, at 2.0.0. `market` then asks for ^1.0.0, which that version
  // does not meet, and is installed beside it all the same.
  await run('package', 'add', '--dir', projectDir, '--npm', 'chests')
  expect(await run('package', 'add', '--dir', projectDir, '--npm', 'market')).toMatchObject({
    status: 0,
    err: expect.stringContaining(
      '[warning] Market: This package needs "Chests" ^1.0.0, but the project has version 2.0.0.',
    ),
  })
})

test('a pinned commit is installed alone', async () => {
  // The manifest names a dependency that these servers do not have, so only an installation that
  // leaves dependencies alone gives the expected output.
  const commitSha = servers.commit(
    'acme/items',
    manifest({ id: 'items', name: 'Items', dependencies: { base: 'github:acme/base' } }),
  )
  const projectDir = await projectIn({ game: {} })
  const source = ['--github', 'acme/items', '--commit', commitSha, '--pin-only']
  expect((await run('package', 'add', '--dir', projectDir, ...source)).out).toBe(
    `items@1.0.0\n  pinned to acme/items@${commitSha}`,
  )
  expect(pinsOf(projectDir)).toEqual(['items'])
})

test('a removal says what leaves, what stays, and how to go on', async () => {
  // `game` and `event` both depend on `shop`, which is read-only and is the only one to declare
  // `base`. So `base` can leave only after both have let go of `shop`. The removals below build on
  // each other, and their order matters.
  const projectDir = await projectIn({
    game: { on: ['shop', 'core'] },
    event: { on: ['shop'] },
    shop: { from: 'bundled', on: ['base'] },
    base: { from: 'bundled' },
    core: {},
  })
  const remove = async (...args: readonly string[]) => {
    // Joins both streams, as a sentence may come on either, and puts `duel` for the temporary
    // path, which differs in each run.
    const { out, err } = await run('package', 'remove', '--dir', projectDir, ...args)
    return (out + err).replace(/\S*varn-project-\w+/g, 'duel')
  }
  expect(await remove('--package', 'base', '--target-package', 'gmae')).toMatch(
    /^The project has no package "gmae" \(--target-package, default game\)\. shop declares it/,
  )
  expect(await remove('--package', 'base')).toBe(
    'game does not depend on base. shop declares it but is read-only, so the declaration leaves only with the ' +
      'dependency that brings shop in: kvxvarn package remove --package shop --target-package event --dir duel and ' +
      'kvxvarn package remove --package shop --target-package game --dir duel. Running them deletes duel/packages/base, and deletes ' +
      'duel/packages/shop.',
  )
  // `core` is a package of the project itself and was not brought in by anyone, so losing its last
  // dependent does not delete it.
  expect(await remove('--package', 'core')).toBe(
    'game in duel no longer depends on core, which stays in the project as a package of its own.',
  )
  expect(await remove('--package', 'shop')).toBe(
    'game in duel no longer depends on shop, which stays in the project for event. To take it out of the project as ' +
      'well, run kvxvarn package remove --package shop --target-package event --dir duel. Running it deletes ' +
      'duel/packages/base, and deletes duel/packages/shop.',
  )
  // The same command again: `game` has let go of `shop` in the step before, so the answer now has
  // to name `event` as the one that still declares it.
  expect(await remove('--package', 'shop')).toContain('Pass --target-package with the package that declares it: event.')
  // With the last dependent gone, `shop` leaves the project and takes `base` with it.
  expect(await remove('--package', 'shop', '--target-package', 'event')).toBe(
    'event in duel no longer depends on shop. That deletes duel/packages/base, and deletes duel/packages/shop.',
  )
})

test('a removal counts what it leaves without what it refers to', async () => {
  const projectDir = copySampleProject()
  onTestFinished(() => rmSync(projectDir, { recursive: true }))
  const { err } = await run(
    'package',
    'remove',
    '--package',
    'roles',
    '--target-package',
    'guilds',
    '--dir',
    projectDir,
  )
  // The removal is carried out although references break. The message counts by kind what has to
  // be mended in `guilds`.
  expect(err).toContain(
    'Removing roles from guilds leaves references that no longer resolve in guilds: 2 types, 1 resource',
  )
  // Only the declaration in `guilds` is gone; the folder of `roles` itself stays.
  expect(readFileSync(join(projectDir, 'packages/guilds/package.json'), 'utf8')).not.toContain('roles')
  expect(existsSync(join(projectDir, 'packages/roles'))).toBe(true)
})

test('a save tells in whole sentences which row ids have to be mended', async () => {
  // The key of `Quest` is its property `code`. The row is stored under the ID `a`, but its code
  // gives `b`, and this mismatch is what the save has to report.
  const project = buildProject({
    game: {
      types: { Quest: { key: ['code'], properties: { code: 'string' } } },
      rows: { Quest: { a: { code: 'b' } } },
    },
  })
  const projectDir = await savedProjectFolder(project)
  onTestFinished(() => rmSync(projectDir, { recursive: true }))
  const loaded = await open(projectDir)
  // Nothing was edited. Saving the project just as it was loaded is enough to bring the warning.
  const saved = await saveProjectForCommand({ loaded, edited: loaded.data.project, failureMessage: 'It was not saved' })
  expect(Result.unwrap(saved).diagnostics).toEqual([
    {
      severity: 'warning',
      message:
        'game › Quest › a: The key of the type gives the ID "b", but the row has another. In the files of the rows, change each ID to the one that its key gives, also where other rows refer to it, or remove the key from the file of the type.',
    },
  ])
})
