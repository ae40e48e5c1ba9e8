/*
 * Runs the package folder channels against a scripted desktop shell, with real files in a
 * temporary folder. Each test queues the answers that the dialogs will give, sends requests
 * through a window and checks the replies. The shell, window and grants are rebuilt before every
 * test, and the folder is removed afterwards, so nothing carries over from one test to the next.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { SelectedPackageDirectory } from '#core/contract/package-channels.ts'
import { createTranslator } from '#core/messages/translator.ts'
import { createScriptedShell, type ScriptedShell, type ScriptedWindow } from '#fixtures/scripted-shell.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { createChannelRegistry } from '#host/channels/channel-registry.ts'
import { LocalDependencyGrants } from '#host/packages/local-dependency-grants.ts'
import { createPackageDirectoryImporter } from '#host/packages/package-directory-import.ts'
import { registerPackageFolderChannels } from './package-folder-channels.ts'

let folder = ''
let shell: ScriptedShell
let window: ScriptedWindow
let grants: LocalDependencyGrants

/**
 * The manifest has the same id wherever it is written, so tests tell packages apart by their
 * folder alone.
 */
const writePackage = (packageDir: string) => {
  mkdirSync(packageDir, { recursive: true })
  writeFileSync(join(packageDir, 'package.json'), JSON.stringify({ id: 'items', name: 'Items', version: '1.0.0' }))
}

beforeEach(async () => {
  // The temporary folder can lie behind a symbolic link on some systems. Resolving it first lets
  // the paths in replies be compared with the ones built here.
  folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-window-')))
  grants = new LocalDependencyGrants({ getFilePath: () => join(folder, 'grants.json') })
  shell = createScriptedShell()
  const channels = createChannelRegistry(() => {})
  registerPackageFolderChannels(channels, {
    dialogs: shell.dialogs,
    localDependencies: grants,
    importer: createPackageDirectoryImporter({ catalog: async () => smallCatalog }),
    featuresDir: join(folder, 'features'),
    // Real English texts are used, so no test needs to stub message keys.
    textFor: () => createTranslator('en'),
  })
  await shell.start({
    origin: { kind: 'appProtocol', base: 'https://app.varn.invalid' },
    // The tests only send channel requests, so no page content has to be served.
    serve: () => ({ status: 404, headers: {}, body: new Uint8Array() }),
    onRequest: channels.onRequest,
    onWindowClosed() {},
    onLastWindowClosed() {},
  })
  window = await shell.openWindow()
})
afterEach(() => rmSync(folder, { recursive: true }))

/**
 * Queues the folder before the request, because the picker takes its answer while the request
 * runs. Callers that get past the picker must also have queued a button for the permission dialog.
 */
async function selectPackage(packageDir: string): Promise<SelectedPackageDirectory> {
  shell.folderAnswers.push(packageDir)
  const outcome = await window.request('selectPackageDirectory')
  // The trip through JSON leaves a plain copy of the reply; an outcome without a reply becomes
  // null.
  return JSON.parse(JSON.stringify('reply' in outcome ? outcome.reply : null))
}

test('a package that the user chose and allowed is loaded once, and may be read by the project that gets it', async () => {
  const packageDir = join(folder, 'other/packages/items')
  const projectRoot = join(folder, 'mine')
  writePackage(packageDir)
  mkdirSync(projectRoot)
  // Button 0 is the one that allows reading.
  shell.buttonAnswers.push(0)
  const { capabilityId, selectedPackageDirectoryName } = await selectPackage(packageDir)
  const request = { packageCapabilityId: capabilityId, selectedPackageDirectoryName }
  expect(await window.request('loadPackageFromDirectory', request)).toMatchObject({
    reply: { kind: 'loaded', importedPackageId: 'items', sourcePaths: { items: packageDir } },
  })
  const locators = [{ packageId: 'items', path: packageDir }]
  // The import left its source paths pending for this window. With bindPending the project root
  // can take them over, which is why nothing is missing although no dialog asked about this
  // project.
  const authorization = { owner: window, projectRoot, locators, bindPending: true, assertCurrent() {} }
  expect(await grants.authorize(authorization)).toMatchObject({ missing: [] })
  // The first load committed the capability, so the same request is now rejected.
  expect(await window.request('loadPackageFromDirectory', request)).toHaveProperty('rejection')
})

test('the dialog for a package closes when the window wants none any more', async () => {
  const shown = Promise.withResolvers<void>()
  // The scripted picker stays open until its signal aborts and then answers null, as if the user
  // had closed it. Without an abort this promise would never settle.
  shell.folderAnswers.push(({ signal }) => {
    shown.resolve()
    return new Promise((resolve) => signal?.addEventListener('abort', () => resolve(null)))
  })
  const selecting = window.request('selectPackageDirectory')
  // Waits until the picker is really open, so the cancellation meets a running selection.
  await shown.promise
  expect(await window.request('cancelPackageSelection')).toEqual({ reply: true })
  expect(await selecting).toEqual({ reply: null })
  // The finished selection has been forgotten, so there is nothing left to cancel.
  expect(await window.request('cancelPackageSelection')).toEqual({ reply: false })
})

test('a package whose reading the user does not allow stays unread', async () => {
  // Button 1 is cancel. The folder is never created, which shows that declining needs nothing from
  // the disk.
  shell.buttonAnswers.push(1)
  expect(await selectPackage(join(folder, 'other/packages/items'))).toBeNull()
})

test('features come from the folder of the application, and no id leads out of it', async () => {
  writePackage(join(folder, 'features/packages/items'))
  // A real package sits just outside the packages folder, so the id '../secret' is refused
  // although it would lead to something loadable.
  writePackage(join(folder, 'features/secret'))
  const load = (featureId: string) => window.request('loadBundledFeaturePackage', { featureId })
  expect(await load('items')).toMatchObject({ reply: { kind: 'loaded', importedPackageId: 'items' } })
  const refused = { errors: [{ kind: 'validation', message: 'Invalid bundled feature id' }] }
  // Covers an unknown name, a path to a sibling, the parent itself and an empty id. All give the
  // same error, so the reply does not reveal which case it was.
  for (const featureId of ['missing', '../secret', '..', '']) {
    expect(await load(featureId)).toMatchObject({ reply: refused })
  }
})

test('the feature catalog is given as it stands, with a revision of its content', async () => {
  // The features folder does not exist yet; that gives a failure reply, not a rejected request.
  expect(await window.request('fetchFeatureCatalog')).toMatchObject({ reply: { kind: 'failure' } })
  mkdirSync(join(folder, 'features'))
  writeFileSync(join(folder, 'features/catalog.json'), '{}')
  // The revision belongs to the exact text written above, so changing that text means changing
  // this value too.
  expect(await window.request('fetchFeatureCatalog')).toEqual({
    reply: {
      kind: 'success',
      document: '{}',
      revision: '44136fa355b3678a1146ad16f7e8649e94fb4fc21fe77e8310c060f61caaff8a',
    },
  })
})
