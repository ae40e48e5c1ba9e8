import { join } from 'node:path'
import { expect, test } from 'vitest'
import { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { smallCatalogFiles, storedAction } from '#fixtures/small-catalog.ts'
import { createCatalogFolderReader, loadCatalogFromDirectory } from './load-catalog.ts'

const shippedFolder = join(import.meta.dirname, '../../../catalog')

test('the whole catalog loads clean', () => {
  const { catalog, diagnostics } = loadCatalogFromDirectory(shippedFolder)
  const services = [...catalog]
  const transactions = services.flatMap((service) => service.transactions)
  const withoutRoot = services.filter((service) => service.getSelectableRootModel() === undefined)

  expect(diagnostics).toEqual([])
  expect(services.map(({ serviceName }) => serviceName).join(' ')).toBe(
    'account adReward auth buff chat datastore deploy dictionary distributor enchant enhance exchange experience ' +
      'formation friend gateway grade guild idle inbox inventory limit log loginReward lottery matchmaking mission ' +
      'money2 news quest ranking2 realtime schedule script seasonRating serialKey showcase skillTree stamina ' +
      'stateMachine transaction version',
  )
  expect(withoutRoot.map(({ serviceName }) => serviceName)).toEqual(['auth', 'deploy', 'transaction'])
  for (const service of services) {
    const root = service.getSelectableRootModel()
    if (root === undefined) continue
    expect(root.name).toBe('Namespace')
    expect(root.keys).toMatchObject([{ externalName: 'namespaceName', fieldName: 'name' }])
  }
  expect({
    operations: services.flatMap((service) => service.operations).length,
    verify: transactions.filter(({ category }) => category === 'verify').length,
    consume: transactions.filter(({ category }) => category === 'consume').length,
    acquire: transactions.filter(({ category }) => category === 'acquire').length,
    bindActions: services.flatMap(({ bind }) => bind.getActions()).length,
    bindLoaders: services.flatMap(({ bind }) => bind.getLoaders()).length,
    masterData: services.filter(({ masterData }) => masterData !== undefined).length,
  }).toEqual({
    operations: 23,
    verify: 31,
    consume: 32,
    acquire: 70,
    bindActions: 137,
    bindLoaders: 203,
    masterData: 30,
  })
})

test('a missing root model is a warning', () => {
  const shipped = createCatalogFolderReader(shippedFolder)
  const { catalog, diagnostics } = loadCatalogFromDirectory(shippedFolder, {
    read(path) {
      const text = shipped.read(path)
      if (text === undefined || path !== 'limit/models.json') return text
      const { Namespace: _, ...models } = JSON.parse(text)
      return JSON.stringify(models)
    },
  })
  const limit = catalog.getService(KvxServiceName.trusted('limit'))

  expect(diagnostics).toEqual([
    {
      code: 'catalog.rootModelNotFound',
      severity: 'warning',
      message: 'Root model "Namespace" for service "limit" does not exist in models.json.',
      anchor: { kind: 'project' },
      metadata: { location: 'services.json#limit.root' },
    },
  ])
  expect(limit?.isRootModel(KvxModelName.trusted('Namespace'))).toBe(true)
  expect(limit?.getSelectableRootModel()).toBeUndefined()
})

const models = join('root', 'quest', 'models.json')

test.each([
  [
    'unreadable file',
    { 'quest/models.json': new Error('No permission') },
    {
      code: 'catalog.fileReadFailed',
      message: `Failed to read catalog file: ${models}`,
      serviceName: 'quest',
      kind: 'models',
      filePath: models,
      cause: new Error('No permission'),
    },
  ],
  [
    'file that is no JSON',
    { 'quest/models.json': '{' },
    { code: 'catalog.invalidJson', message: `Invalid JSON in catalog file: ${models}`, cause: expect.any(SyntaxError) },
  ],
  [
    'missing file',
    { 'quest/models.json': undefined },
    { code: 'catalog.missingFile', message: `Required catalog file is missing: ${models}`, filePath: models },
  ],
  [
    'missing service list',
    { 'services.json': undefined },
    { code: 'catalog.missingFile', serviceName: null, kind: 'services', filePath: join('root', 'services.json') },
  ],
  [
    'file with faults',
    { 'quest/models.json': '{"Namespace": 1, "a b": 1}' },
    {
      code: 'catalog.invalidSchema',
      message: expect.stringMatching(
        /quest.models\.json: Namespace: .+; a b: "a b" is not a valid KvxModelName; a b: /,
      ),
      issues: [{ path: ['Namespace'] }, { path: ['a b'] }, { path: ['a b'] }],
    },
  ],
  [
    'catalog whose services do not fit together',
    { 'stamina/actions.json': JSON.stringify({ 'KvxQuest:Start': storedAction('Namespace') }) },
    {
      code: 'catalog.assembleFailed',
      message: expect.stringMatching(/^Catalog assembly failed: Catalog operation action "KvxQuest:Start" is listed/),
      serviceName: null,
      kind: 'catalog',
      filePath: 'root',
      diagnostics: [{ code: 'catalog.actionServiceMismatch' }],
    },
  ],
])('a %s is named by the load error', (_, changes: Record<string, unknown>, error) => {
  const files = smallCatalogFiles()
  const read = (path: string): string | undefined => {
    const changed = changes[path]
    if (changed instanceof Error) throw changed
    if (path in changes) return typeof changed === 'string' ? changed : undefined
    return JSON.stringify(files[path])
  }
  let thrown: unknown
  try {
    loadCatalogFromDirectory('root', { read })
  } catch (caught) {
    thrown = caught
  }
  expect(thrown).toMatchObject(error)
})

test('a folder that does not exist lacks the service list', () => {
  const folder = join(shippedFolder, 'nowhere')
  expect(() => loadCatalogFromDirectory(folder)).toThrow(
    `Required catalog file is missing: ${join(folder, 'services.json')}`,
  )
})
