/*
 * Runs a small catalog of two services, quest and stamina, through the reader, from parsed JSON to
 * the assembled catalog or a failure. The helpers build the files, make a reader out of
 * services.json and look files up by path, so that a test states only what differs. The cases
 * separate three outcomes: warnings beside a usable catalog, errors that abort the assembly, and
 * files that are missing or malformed. The last two tests load everything at once, which has to
 * agree with reading in sequence.
 */
import { expect, test } from 'vitest'
import { BindSurfaceCatalog } from '#core/catalog/bind/bind-surface.ts'
import { KvxServiceName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import { storedModel } from '#fixtures/catalog-models.ts'
import { smallCatalogFiles, storedAction, storedLoader } from '#fixtures/small-catalog.ts'
import { CatalogSourceReader, createCatalogSourceReader } from './catalog-source-reader.ts'
import { servicePath } from './service-files.ts'

const quest = KvxServiceName.trusted('quest')
const stamina = KvxServiceName.trusted('stamina')

/**
 * Throws when services.json is refused, so that a broken fixture shows the failure itself and not
 * a confusing mismatch further on.
 */
function readerOf(files: Readonly<Record<string, unknown>>): CatalogSourceReader {
  const source = CatalogSourceReader.create(files['services.json'])
  if (source.kind === 'failed') throw new Error(JSON.stringify(source.failure))
  return source.reader
}

/**
 * The keys of changes are paths such as quest/bind.json. A path without content gives undefined,
 * which the reader takes for a file that does not exist.
 */
function read(changes: Record<string, unknown> = {}) {
  const files = smallCatalogFiles(changes)
  return readerOf(files).read((service, file) => files[servicePath(service, file)])
}

test('a service needs no transactions, master data or client loaders', () => {
  const { catalog, diagnostics } = Result.unwrap(read())
  expect(diagnostics).toEqual([])
  expect(Array.from(catalog, ({ serviceName }) => serviceName)).toEqual(['quest', 'stamina'])
  expect(catalog.getService(quest)).toMatchObject({
    displayName: 'KVX-Quest',
    transactions: [],
    masterData: undefined,
    operations: [{ action: 'KvxQuest:Start', model: 'QuestModel' }],
    bind: BindSurfaceCatalog.empty,
  })
})

// Only QuestModel is left in quest and no model in stamina, so roots, actions and loaders point at
// models that are gone.
test('what leaves a usable catalog is a warning, in the order of services and checks', () => {
  const { catalog, diagnostics } = Result.unwrap(
    read({
      'quest/models.json': { QuestModel: storedModel({}) },
      'quest/transactions.json': { 'KvxQuest:Check': storedAction('Gone', { category: 'verify' }) },
      'quest/actions.json': {
        'KvxQuest:End': storedAction('Lost'),
        'KvxQuest:Start': storedAction('QuestModel'),
        'KvxQuest:Skip': storedAction('Lost'),
      },
      'quest/bind.json': {
        service: 'quest',
        loaders: { QuestModel: storedLoader('QuestLoader'), Progress: storedLoader('ProgressLoader') },
        actions: {
          'KvxQuest:Start': { ezName: 'Start', stampSheet: false, loader: 'Progress' },
          'KvxQuest:Skip': { ezName: 'Skip', stampSheet: false, loader: 'QuestModel' },
        },
        unhostedActions: [],
      },
      'stamina/models.json': {},
    }),
  )
  // KvxQuest:Start is hosted by Progress, which models.json lacks, hence the report at bind.json.
  // KvxQuest:Skip stores the model Lost just as KvxQuest:End does, but its loader names
  // QuestModel, which exists, so only End is reported at actions.json.
  expect(diagnostics.map(({ code, metadata }) => [code, metadata.location])).toEqual([
    ['catalog.rootModelNotFound', 'services.json#quest.root'],
    ['catalog.actionModelNotFound', 'quest/transactions.json'],
    ['catalog.operationActionHostNotFound', 'quest/bind.json'],
    ['catalog.operationActionModelNotFound', 'quest/actions.json'],
    ['catalog.rootModelNotFound', 'services.json#stamina.root'],
  ])
  expect(diagnostics[1]?.message).toBe(
    'Action "KvxQuest:Check" references model "Gone" which does not exist in service "quest"',
  )
  expect(diagnostics[3]?.message).toBe(
    'Operation action "KvxQuest:End" references model "Lost" which does not exist in service "quest"',
  )
  // End has no loader and keeps Lost. Start keeps its stored QuestModel because its host is
  // missing. Skip takes QuestModel from its loader in place of the stored Lost.
  expect(catalog.getService(quest)?.operations.map(({ model }) => model)).toEqual(['Lost', 'QuestModel', 'QuestModel'])
})

test.each([
  [
    "another service's action",
    { 'stamina/transactions.json': { 'KvxInventory:Acquire': storedAction('Namespace', { category: 'acquire' }) } },
    {
      code: 'catalog.actionServiceMismatch',
      metadata: { location: 'stamina/transactions.json' },
      message:
        'Catalog transaction action "KvxInventory:Acquire" is listed by service "stamina", but its prefix "KvxInventory" ' +
        'names service "inventory". Move it to that service\'s transactions.json, or rename it with the "KvxStamina:" ' +
        'prefix. Catalog assembly aborted.',
    },
  ],
  [
    'loaders of one model with different defaults',
    {
      'quest/bind.json': {
        service: 'quest',
        loaders: {
          QuestModel: {
            ...storedLoader('One', { ctor: ['order'], defaults: { order: 'name' } }),
            arrays: [{ className: 'Many', ctor: ['order'], defaults: { order: 'age' }, ezType: 'Kvx.Unity.Many' }],
          },
        },
        actions: {},
        unhostedActions: [],
      },
    },
    {
      code: 'catalog.conflictingLoaderDefault',
      metadata: { location: 'quest/bind.json' },
      message: 'Bind loaders One and Many disagree on the default for QuestModel.order.',
    },
  ],
])('%s gives no catalog', (_, changes, diagnostic) => {
  // Compares the whole result, so the expected error has to be the only diagnostic.
  expect(read(changes)).toEqual({
    kind: 'failure',
    error: { kind: 'assembly', diagnostics: [{ severity: 'error', anchor: { kind: 'project' }, ...diagnostic }] },
  })
})

test('a service that is listed twice gives no catalog', () => {
  const files = smallCatalogFiles()
  const entry = { name: 'KVX-Quest', rootModelName: null, selectorVisibility: true }
  // The parsed services.json is a map and cannot hold a name twice, so the list is handed over
  // directly, without create.
  const reader = createCatalogSourceReader([
    [quest, entry],
    [quest, entry],
  ])
  expect(reader.read((service, file) => files[servicePath(service, file)])).toMatchObject({
    error: {
      diagnostics: [
        {
          code: 'catalog.duplicateService',
          message: 'Service "quest" is declared more than once. Catalog assembly aborted.',
        },
      ],
    },
  })
})

test.each([
  ['missing', { 'quest/actions.json': undefined }, { kind: 'missingFile', location: { file: { kind: 'actions' } } }],
  [
    'malformed',
    { 'quest/masterData.json': { hasMasterData: 1 } },
    {
      kind: 'invalidSchema',
      location: { serviceName: 'quest', file: { kind: 'masterData' } },
      issues: [{ path: ['hasMasterData'], message: 'hasMasterData must be a boolean' }],
    },
  ],
])('a %s file ends the reading before later services are read', (_, changes, error) => {
  const files = smallCatalogFiles(changes)
  const readServices = new Set<string>()
  const result = readerOf(files).read((service, file) => {
    readServices.add(service)
    return files[servicePath(service, file)]
  })
  expect(result).toMatchObject({ kind: 'failure', error })
  // The failing file belongs to quest, the first service, so stamina must never be asked for.
  expect([...readServices]).toEqual(['quest'])
})

test('all files load at once, and the first failure in the order of services and files is reported', async () => {
  const files = smallCatalogFiles({ 'quest/models.json': undefined })
  const arrivals: (() => void)[] = []
  const loading = readerOf(files).load(async (service, file) => {
    const path = servicePath(service, file)
    // The newest load goes to the front, so the loop below finishes the loads in reverse,
    // stamina/bind.json first. A reader that reported the earliest arrival would name that file.
    await new Promise<void>((arrive) => arrivals.unshift(arrive))
    // quest/models.json loads successfully with undefined as its content. Validation would call it
    // missing, but a service is validated only after all its files have loaded, so the failed
    // quest/transactions.json is reported instead.
    const fails = service === stamina || file.kind === 'transactions' || file.kind === 'bind'
    return fails ? Result.failure({ kind: 'offline', path }) : Result.success(files[path])
  })
  // Two services with five files each: all ten loads have begun before one of them finishes.
  expect(arrivals).toHaveLength(10)
  for (const arrive of arrivals) arrive()
  expect(await loading).toEqual({ kind: 'failure', error: { kind: 'offline', path: 'quest/transactions.json' } })
})

test('loading all files at once gives the same catalog as reading one after the other', async () => {
  const files = smallCatalogFiles()
  const loaded = await readerOf(files).load(async (service, file) => Result.success(files[servicePath(service, file)]))
  expect(loaded).toEqual(read())
})
