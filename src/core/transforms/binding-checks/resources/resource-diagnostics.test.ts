import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { bindingDocumentOf } from '#core/transforms/binding-checks/documents/document-validation.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { collectMasterDataChildDrops } from './array-elements.ts'
import { mountPathRequiredWarning, resourceProviderWarning } from './parent-providers.ts'
import { masterDataResourceDiagnostics } from './resource-diagnostics.ts'
import type { ResourceQuestion } from './resource-facts.ts'

function questionOf(checked: object, others: object = {}): ResourceQuestion {
  const project = buildProject({
    game: {
      types: {
        Item: { properties: { code: 'string', consumeActions: 'consumeAction[]', paid: 'consumeAction' } },
      },
      masterData: {
        Shop: { model: 'shop/Namespace' },
        Items: { model: 'shop/ItemModel', parent: 'Shop', mount: 'Item' },
        ...others,
        Checked: { model: 'shop/OfferModel', parent: 'Items', ...checked },
      },
    },
  })
  const { pkg } = requirePackage(project, PackageId.trusted('game'))
  const resource = pkg.masterDataResources.get(MasterDataResourceId.trusted('md_Checked'))
  if (resource === undefined) throw new Error('the fixture lacks the checked resource')
  return { catalog: smallCatalog, pkg, project, resource }
}

const boundOf = ({ project, pkg }: ResourceQuestion) => requirePackage(project, pkg.id)

const direct = (type: string, scopes: readonly object[] = []) => ({
  kind: 'domainProperty',
  source: {
    scopes,
    terminal: { kind: 'direct', mountPath: { kind: 'local', typeId: `dt_${type}` }, propertyId: 'prop_code' },
  },
})
const throughShop = direct('Item', [{ kind: 'parent', parentResourceId: 'md_Shop' }])

test.each<[string, object, readonly object[]]>([
  ['nothing', { bindings: { name: 'Item.code' } }, []],
  [
    'a model that the catalog lacks',
    { model: 'shop/Gone' },
    [
      {
        code: 'actionSchemaUnavailable',
        reason: 'modelSchemaUnresolved',
        model: { service: 'shop', modelName: 'Gone' },
      },
      { code: 'actionPropertyModelUnresolved', service: 'shop', modelName: 'Gone' },
    ],
  ],
  [
    'a place in an array of another model',
    { parent: 'Items.prices.0' },
    [
      {
        code: 'arrayElementLocationMismatch',
        actualModel: { service: 'shop', modelName: 'OfferModel' },
        parentProperty: 'prices',
        expectedModels: [{ service: 'shop', modelName: 'Price' }],
      },
    ],
  ],
  [
    'a place in an array that the format lacks',
    { parent: 'Items.gifts.0' },
    [
      {
        code: 'arrayElementParentPropertyUnresolved',
        parentModel: { service: 'shop', modelName: 'ItemModel' },
        parentProperty: 'gifts',
        reason: 'propertyMissing',
      },
    ],
  ],
  [
    'a selection by an ancestor that is none',
    {
      rowSelection: {
        kind: 'matched',
        ancestorResourceId: 'md_Gone',
        direction: 'childRefToAncestor',
        propertyId: 'prop_code',
      },
    },
    [{ code: 'rowScopeUnresolvable', issue: { kind: 'ancestorNotInChain' } }],
  ],
  [
    'a stored binding to rows that are gone',
    { bindings: { name: 'Gone.code' } },
    [
      {
        code: 'bindingSourceUnresolvable',
        parameterName: 'name',
        issue: { kind: 'mountPathUnresolvable' },
        authoredMount: { sourceKey: expect.stringMatching(/^direct:.*dt_Gone/) },
      },
    ],
  ],
  ['a parent without rows, which has a warning of its own', { bindings: { name: throughShop } }, []],
])('a resource is found to have %s', (_, checked, expected) => {
  expect(masterDataResourceDiagnostics(questionOf(checked))).toEqual(expected)
})

test('actions of the rows are offered for fields of the model that take them', () => {
  const { actionProperties } = bindingDocumentOf(questionOf({ model: 'shop/ItemModel' }))
  expect(Array.from(actionProperties.values()).map(({ propertyName }) => propertyName)).toEqual(['consumeActions'])
})

test('one warning tells of parents without rows, with those that would change too', () => {
  const question = questionOf(
    { mount: 'Item', bindings: { name: throughShop, discount: throughShop } },
    { Heir: { model: 'shop/ItemModel', parent: 'Shop' } },
  )
  expect(resourceProviderWarning(question.resource, boundOf(question))).toMatchObject({
    code: 'externalBindingContextUnavailable',
    reason: 'parentMissingMountPath',
    bindingName: 'name',
    parentResourceId: 'md_Shop',
    mountInheritors: ['md_Heir'],
    expectedType: { kind: 'ordinary', label: { name: 'Item' } },
    scope: { kind: 'modelBindings' },
  })
})

test('a resource without rows is told by the first binding that reads some', () => {
  const { resource } = questionOf({ bindings: { name: 'static first', discount: 'Item.code' } })
  expect(mountPathRequiredWarning(resource)).toMatchObject({ reason: 'mountPathRequired', bindingName: 'discount' })
})

test('resources are dropped for which the format has no place', () => {
  const { pkg } = questionOf(
    { model: 'shop/Price', parent: 'Shop' },
    { Offer: { model: 'shop/OfferModel', parent: 'Items' }, Gift: { model: 'shop/Price', parent: 'Items.offers.0' } },
  )
  const drops = collectMasterDataChildDrops(pkg.masterDataResources, pkg.structure, smallCatalog)
  expect(drops.map(({ kind, resourceId }) => [kind, resourceId])).toEqual([
    ['arrayElementResourceDropped', 'md_Gift'],
    ['directChildResourceDropped', 'md_Checked'],
  ])
})
