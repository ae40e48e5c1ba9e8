/*
 * Checks how the findings and the resolved view of one type are gathered for its editor page. The
 * helper evaluate first validates the package and picks the findings about the type, then hands
 * them to evaluateDomainTypeEdit, whose result holds them by part and by property next to what
 * concerns extensions. The projects cover a plain type, extensions with one, several or no
 * sources, and a type that is missing.
 */
import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { collectPackageValidationDetails } from '#core/validation/packages/package-details.ts'
import { findingsInElements, type TypeEditorPart } from '#core/validation/types/type-editor-issues.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { evaluateDomainTypeEdit } from './edit-evaluation.ts'

const typeId = DomainTypeId.trusted('dt_Item')

/**
 * Looks at dt_Item in the given package. It unwraps the result, so the case that expects a failure
 * calls evaluateDomainTypeEdit itself.
 */
const evaluate = (project: Project, packageId: string) => {
  const { pkg } = requirePackage(project, PackageId.trusted(packageId))
  const subject = { kind: 'domainType', packageId: pkg.id, domainTypeId: typeId } as const
  const findings = collectPackageValidationDetails({ pkg, project, catalog }).findingsOf(subject)
  return Result.unwrap(evaluateDomainTypeEdit({ project, packageId: pkg.id, typeId, catalog, findings }))
}

test('each finding stands in the part of the page where it is mended', () => {
  const project = buildProject({
    game: {
      types: {
        Item: {
          key: ['pay'],
          properties: {
            pay: 'consumeAction',
            kind: 'enum',
            next: 'ref',
            steps: { elements: { a: 'string', b: { type: 'string', name: 'a' } }, key: ['a'] },
          },
        },
      },
    },
  })
  const { byPart, byProperty } = evaluate(project, 'game').issues
  const counts: Partial<Record<TypeEditorPart, number>> = Object.fromEntries(
    Object.entries(byPart).map(([part, findings]) => [part, findings.length]),
  )
  expect(counts).toMatchObject({ source: 0, identity: 1, delegatedActions: 0 })
  // The key property pay is not among them, while the identity part counts one finding.
  expect([...byProperty.keys()].toSorted()).toEqual(['prop_kind', 'prop_next', 'prop_steps'])
  // In steps, b takes the name that a already has, and the finding stands at b, not at a.
  const inSteps = findingsInElements(byPart.properties, [PropertyId.trusted('prop_steps')])
  expect([...inSteps.keys()]).toEqual(['prop_b'])
})

test('an extension tells on what it builds, and what it declares in vain', () => {
  const project = buildProject({
    base: {
      types: { Item: { properties: { price: 'int32', note: 'string' }, localizedDisplay: { en: { label: 'Thing' } } } },
    },
    event: { on: ['base'], overlays: { Item: { of: 'base.Item', renames: { gone: 'lost' } } } },
    fair: { on: ['base'], overlays: { Goods: { of: 'base.Item' } } },
    season: {
      on: ['event'],
      overlays: {
        Item: {
          of: 'base.Item',
          properties: { price: { type: 'int32', name: 'cost' }, a: 'string', b: { type: 'string', name: 'a' } },
          actionPropertyTransforms: [
            {
              targetPropertyId: 'prop_note',
              mode: 'replace',
              invocation: { target: { kind: 'unselected' }, arguments: [] },
            },
          ],
        },
      },
    },
    both: { on: ['event', 'fair'], overlays: { Item: { of: 'base.Item' } } },
    lost: { overlays: { Item: { of: 'base.Item' } } },
  })
  // The chain is base, event, season: season depends on event, so its source is event's Item, not
  // the one in base.
  const season = evaluate(project, 'season')
  // The names price and cost conflict because season declares prop_price again under another name.
  // The property prop_note holds a text, so a transform aimed at it gives targetNotActionType.
  expect(season).toMatchObject({
    editedLocalizedDisplay: {},
    view: { localizedDisplay: { en: { label: 'Thing' } } },
    conflictingPropertyNames: ['a', 'price', 'cost'],
    // Of the two called "a" none is in vain: each has values.
    rejectedDeclarations: [{ propertyId: 'prop_price', propertyName: 'cost' }],
    extension: {
      source: { packageId: 'event', typeName: 'Item' },
      actionTransformWarnings: [{ kind: 'targetNotActionType' }],
    },
  })
  // No property is called gone, so the rename to lost has nothing to act on.
  expect(evaluate(project, 'event').extension?.inactiveAliases).toMatchObject([{ reason: 'sourcePropertyMissing' }])
  // Neither event nor fair depends on the other, so their extensions of base.Item compete. The one
  // in fair is named Goods: the extended type decides, not the name.
  expect(evaluate(project, 'both').extension?.competingPackages.map(({ packageId }) => packageId)).toEqual([
    'event',
    'fair',
  ])
  // The package lost does not depend on base, so its extension finds no source; the evaluation
  // still succeeds and puts one finding in the source part.
  expect(evaluate(project, 'lost').extension?.source).toBeUndefined()
  expect(evaluate(project, 'lost').issues.byPart.source).toHaveLength(1)
  expect(evaluate(project, 'base').extension).toBeUndefined()
})

test('a type that is gone is refused', () => {
  const project = buildProject({ game: {} })
  const packageId = PackageId.trusted('game')
  expect(evaluateDomainTypeEdit({ project, packageId, typeId, catalog, findings: [] })).toMatchObject({
    error: { kind: 'notFound', entity: 'DomainType' },
  })
})

test('an extension that calls a transform without its argument tells so above its parts', () => {
  const action = 'KvxInventory:AcquireSimpleItemsByUserId'
  // Values that begin with static are fixed texts; the bare count refers to the transform's
  // parameter of that name.
  const request = {
    namespaceName: 'static bag',
    inventoryName: 'static things',
    userId: 'static someone',
    'acquireCounts[0].itemName': 'static gold',
    'acquireCounts[0].count': 'count',
  }
  // The id at_give belongs to the transform written as give in base. With the empty arguments
  // below, its parameter count gets no value.
  const target = { kind: 'selected', transformPackageId: 'base', transformId: 'at_give' }
  const project = buildProject({
    base: {
      types: { Item: { properties: { reward: 'acquireAction' } } },
      rows: { Item: { first: {} } },
      transforms: { give: { parameters: { count: 'int32' }, outputs: [{ action, request }] } },
    },
    game: {
      on: ['base'],
      masterData: { Bag: { model: 'inventory/Namespace', bindings: { name: 'static bag' } } },
      overlays: {
        Item: {
          of: 'base.Item',
          actionPropertyTransforms: [
            { targetPropertyId: 'prop_reward', mode: 'replace', invocation: { target, arguments: [] } },
          ],
        },
      },
    },
  })
  expect(evaluate(project, 'game').issues.byPart.source).toMatchObject([{ family: 'deployment' }])
})
