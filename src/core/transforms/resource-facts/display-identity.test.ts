import { expect, test } from 'vitest'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { storedKey, storedModel, storedProperty } from '#fixtures/catalog-models.ts'
import { catalogOfFiles } from '#fixtures/catalog-of-files.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import type { ShortMasterData } from '#fixtures/short-form/resources.ts'
import { smallCatalogFiles } from '#fixtures/small-catalog.ts'
import { resolveResourceDisplayIdentity } from './display-identity.ts'

const choice = (...words: readonly string[]) =>
  storedProperty('string', { values: Object.fromEntries(words.map((word) => [word, { ja: '値', en: 'Value' }])) })
const files = smallCatalogFiles({
  'services.json': {
    quest: { name: 'KVX-Quest', root: 'quest:Namespace', selectorVisibility: true },
    transaction: { name: 'Transaction', root: null, selectorVisibility: false },
  },
  'quest/models.json': {
    Namespace: storedModel({ name: 'string' }),
    Step: storedModel(
      { questName: 'string', step: 'int32', kind: choice('', 'daily'), scope: choice('player', 'guild') },
      { parentKeys: [storedKey('namespaceName')], keys: [storedKey('questName'), storedKey('step', 'int32')] },
    ),
  },
  'transaction/models.json': { AcquireAction: storedModel({ action: 'string', request: 'string' }) },
  'transaction/actions.json': {},
})
const catalog = catalogOfFiles((path) => files[path])

const SHOWN = MasterDataResourceId.trusted('md_Shown')
const STEP = { model: 'quest/Step', mount: 'Quest' }
const GIFT = { model: 'transaction/AcquireAction' }
const code = { fieldName: 'questName', kind: 'property', source: { terminal: { propertyId: 'prop_code' } } }

test.each<[string, ShortMasterData, object]>([
  [
    'the keys, of which one comes from the row',
    { ...STEP, bindings: { questName: 'Quest.code', step: 'static 2' } },
    { labelSource: 'boundKeys', keys: [code, { fieldName: 'step', kind: 'static', value: 2 }] },
  ],
  [
    'fixed keys',
    { ...STEP, bindings: { step: 'static 0', questName: 'static "intro"' } },
    { labelSource: 'staticKeys', keys: [{ value: 'intro' }, { value: 0 }] },
  ],
  [
    'its model, while a key is empty',
    { ...STEP, bindings: { questName: 'static ""', step: 'Quest.code' } },
    { labelSource: 'modelName', modelName: 'Step' },
  ],
  [
    'its model, while a key has a value of another type',
    { ...STEP, bindings: { questName: 'Quest.code', step: 'static "two"' } },
    { labelSource: 'modelName' },
  ],
  [
    'a choice that is made, without all keys',
    { ...STEP, bindings: { kind: 'static "yearly"', scope: 'static "guild"' } },
    { labelSource: 'enumQualifier', modelName: 'Step', qualifier: { fieldName: 'scope', value: 'guild' } },
  ],
  [
    'its model, when the first choice is the empty one',
    { ...STEP, bindings: { kind: 'static ""', scope: 'static "guild"' } },
    { labelSource: 'modelName' },
  ],
  [
    'its action',
    { ...GIFT, program: { action: 'KvxQuest:Start' } },
    { labelSource: 'action', selection: { kind: 'concrete', value: 'KvxQuest:Start' } },
  ],
  ['its model, while no action is chosen', { ...GIFT, program: { action: '' } }, { labelSource: 'modelName' }],
  [
    'the transform that gives its action',
    { ...GIFT, program: { transform: 'give' } },
    { labelSource: 'action', selection: { kind: 'transform', transformPackageId: 'game', transformId: 'at_give' } },
  ],
  ['a model that the catalog lacks', { model: 'quest/Gone' }, { labelSource: 'modelName', modelName: 'Gone' }],
])('a resource is called by %s', (_, resource, expected) => {
  const types = { Quest: { properties: { code: 'string' } } }
  const project = buildProject({ game: { types, masterData: { Shown: resource } } })
  const shown = project.getPackage(PackageId.trusted('game'))?.masterDataResources.get(SHOWN)
  if (shown === undefined) throw new Error('the fixture has no resource')
  const { location, declaredBindings: bindings, actionProgram: program } = shown
  expect(resolveResourceDisplayIdentity({ catalog, location, bindings, program })).toMatchObject(expected)
})
