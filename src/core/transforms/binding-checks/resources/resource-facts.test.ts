/*
 * Puts one resource, `Checked`, into a small project of three packages and compares what the fact
 * functions say of it with fixed answers. The tables vary the fields laid over `Checked` and, for
 * the build analysis, the catalog. References are tested twice from one question: for the cause
 * that stops the keys, and for the warnings that the judgement rules give.
 */
import { expect, test } from 'vitest'
import type { Catalog } from '#core/catalog/catalog.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { catalogOfFiles } from '#fixtures/catalog-of-files.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog, smallCatalogFiles } from '#fixtures/small-catalog.ts'
import { ResourceRefJudgementRules } from './reference-judgement.ts'
import {
  type ResourceQuestion,
  resourceBuildAnalysis,
  resourceMountOccurrence,
  resourceReferenceFact,
  resourceZuqTargetFacts,
} from './resource-facts.ts'

/**
 * Its mount needs the type `Item`, which only `game` declares; `Twin` in `left` and `right`
 * therefore takes the rest over with the mount taken away.
 */
const item = { model: 'shop/ItemModel', mount: 'Item', bindings: { name: 'Item.code' } }

/** The resource `Checked` beside others that it may name. */
function questionOf(checked: object, catalog: Catalog = smallCatalog): ResourceQuestion {
  // `game` stands on both `left` and `right`, and neither `Twin` goes before the other, which is
  // what makes `md_Twin` ambiguous when asked from `game`. `checked` is spread last, so a case may
  // also replace the model.
  const project = buildProject({
    left: { masterData: { Twin: { ...item, mount: undefined } } },
    right: { masterData: { Twin: { ...item, mount: undefined } } },
    game: {
      on: ['left', 'right'],
      types: { Item: { properties: { code: 'string' } } },
      masterData: {
        Items: item,
        Offers: { model: 'shop/OfferModel', parent: 'Items' },
        Quests: { model: 'quest/QuestModel' },
        Checked: { model: 'transaction/ConsumeAction', ...checked },
      },
    },
  })
  const { pkg } = requirePackage(project, PackageId.trusted('game'))
  const resource = pkg.masterDataResources.get(MasterDataResourceId.trusted('md_Checked'))
  if (resource === undefined) throw new Error('the fixture lacks the checked resource')
  return { catalog, pkg, project, resource }
}

const questFiles = smallCatalogFiles()
const questCatalog = catalogOfFiles((path) => questFiles[path])

const consume = (request: object) => ({ program: { action: 'KvxShop:ConsumePurchaseByUserId', request } })
/**
 * `static bundle` makes `bundleSize` apply, so its unfinished program is a cause; `static single`
 * puts the field among the hidden ones, and `blocksBuild` drops the same problem.
 */
const itemOfKind = (kind: string) => ({
  model: 'shop/ItemModel',
  bindings: { kind: `static ${kind}` },
  groups: { bundleSize: { action: '' } },
})

test.each<[string, object, Catalog, readonly string[]]>([
  ['an action on a model that is none', { ...item, ...consume({}) }, smallCatalog, ['actionProgramTargetNotAction']],
  ['an action model without an action', {}, smallCatalog, ['actionProgramMissing']],
  ['the same where the catalog lacks the model', {}, questCatalog, []],
  ['an unfinished action of a field that applies', itemOfKind('bundle'), smallCatalog, ['actionNameMissing']],
  ['the same of a field that does not apply', itemOfKind('single'), smallCatalog, []],
])('what keeps rows from being built: %s', (_, checked, catalog, expected) => {
  // `structural` would not tell the two cases with `{}` apart: it follows from the resource alone,
  // while the catalog decides about `causes`.
  const { causes } = resourceBuildAnalysis(questionOf(checked, catalog))
  const codes = causes.map((cause) => {
    if (cause.kind === 'programPlacement') return cause.issue.reason
    // `actionProgramIssue` only wraps the problem of a program, so the inner code is compared.
    return cause.error.code === 'actionProgramIssue' ? cause.error.cause.code : cause.error.code
  })
  expect(codes).toEqual(expected)
})

test('a mount that is gone is told with the resource that brings it', () => {
  // `Checked` has this mount itself, so the diagnostic names no `mountOwner`; that is added only
  // when another resource brings the mount.
  const lost = { model: 'shop/ItemModel', mount: 'Gone' }
  expect(resourceMountOccurrence(questionOf(lost))?.diagnostic).toEqual({ code: 'mountPathUnresolved' })
  expect(resourceMountOccurrence(questionOf({ parent: 'Items' }))).toBeUndefined()
})

const refTo = (resourceId: string) => ({
  resourceLinks: { resourceRef: { kind: 'local', resourceKind: 'masterData', resourceId: `md_${resourceId}` } },
})
const byKey = consume({ itemName: { kind: 'resourceKey' } })
const byOtherKey = consume({ offerName: { kind: 'resourceKey' } })
const warning = (code: string, more: object = {}) => ({ kind: 'resourceWarning', code, ...more })

// A target that exists but does not fit yields warnings without a cause; a missing reference or a
// lost target gives both.
test.each<[string, object, string | undefined, readonly object[]]>([
  ['a resource that backs the action', { ...byKey, ...refTo('Items') }, undefined, []],
  ['none, though a key is taken from it', byKey, 'resourceRefRequiredForResourceKey', [warning('resourceRefRequired')]],
  [
    'one that is gone',
    { ...byKey, ...refTo('Gone') },
    'resourceRefUnresolved',
    [warning('resourceRefUnresolved', { resourceRefKey: 'local:masterData:md_Gone' })],
  ],
  [
    'one without the key',
    { ...byOtherKey, ...refTo('Items') },
    undefined,
    [warning('resourceRefInvalidKeyBinding', { keyName: 'offerName' })],
  ],
  [
    'one of another service',
    { ...byKey, ...refTo('Quests') },
    undefined,
    [warning('resourceRefTargetServiceMismatch', { targetService: 'quest', actionService: 'shop' })],
  ],
  [
    'one below the action',
    { ...byKey, ...refTo('Offers') },
    undefined,
    [
      warning('resourceRefTargetLineageMismatch', {
        targetService: 'shop',
        targetModel: 'OfferModel',
        actionService: 'shop',
        actionModel: 'Purchase',
      }),
    ],
  ],
])('an action takes keys from %s', (_, checked, cause, warnings) => {
  const question = questionOf(checked)
  const fact = resourceReferenceFact(question)
  expect(fact.cause?.kind).toBe(cause)
  // Without a lookup the rules still tell a missing reference from a lost target, since they read
  // the link from the resource itself.
  expect(ResourceRefJudgementRules.judge(question.resource, fact.lookup?.resource, smallCatalog)).toEqual(warnings)
})

test('fields that are mounted on resources are told with their place', () => {
  const mountOn = (mountedResourceId?: string) => ({
    parameterName: 'replacedItemId',
    mountedResourceId,
    keyMappings: [],
  })
  // The first mount has no target yet and yields no fact, but it still counts for the position:
  // `md_Twin` is told with index 2 and `md_Gone` with 3.
  const zuqMounts = [mountOn(), mountOn('md_Items'), mountOn('md_Twin'), mountOn('md_Gone')]
  const facts = resourceZuqTargetFacts(questionOf({ ...item, resourceLinks: { zuqMounts } }))
  expect(facts.map((fact) => (fact.kind === 'found' ? fact.target.resource.id : fact))).toEqual([
    'md_Items',
    {
      kind: 'zuqMountTargetAmbiguous',
      mountedResourceId: 'md_Twin',
      mountIndex: 2,
      parameterName: 'replacedItemId',
      ownerPackageIds: expect.arrayContaining(['left', 'right']),
    },
    {
      kind: 'zuqMountTargetUnresolved',
      mountedResourceId: 'md_Gone',
      mountIndex: 3,
      parameterName: 'replacedItemId',
    },
  ])
})
