/*
 * Exercises how transforms of overlays are chosen, run, reported as conflicts and turned into the
 * filled and replaced sets of a type. The first table hands bare candidates to the selection. The
 * other tests build a project in which base owns Quest and its resources, while further packages
 * lay overlays on that type.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeId, MasterDataResourceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { selectOverlayActionTransformCandidates } from './overlay-transform-selection.ts'
import {
  collectActionPropertyTransformInvocations,
  collectOverlayTransformConflicts,
  materializeContextsOf,
  materializeResolutions,
} from './resource-transforms.ts'
import { projectTargets } from './transform-row-targets.ts'

/**
 * One id serves as the host package and as the package of the declaration, so expected results can
 * name either.
 */
const candidate = (packageId: string, mode: 'replace' | 'append' = 'replace') => ({
  mode,
  hostPackageId: PackageId.trusted(packageId),
  hostDeclaration: { packageId: PackageId.trusted(packageId), domainTypeId: DomainTypeId.trusted('dt_Quest') },
})

// Candidates come in as summer, event and as summer, bonus, yet the expected lists put event and
// bonus first: the order of the input must not show in the result.
test.each([
  ['no transform', [], { kind: 'none' }],
  [
    'two that replace',
    [candidate('summer'), candidate('event')],
    { kind: 'conflicted', declarations: [{ packageId: 'event' }, { packageId: 'summer' }] },
  ],
  [
    "the resource's own replacement wins",
    [candidate('event'), candidate('game'), candidate('summer', 'append'), candidate('bonus', 'append')],
    {
      kind: 'selected',
      replace: { hostPackageId: 'game' },
      appends: [{ hostPackageId: 'bonus' }, { hostPackageId: 'summer' }],
    },
  ],
])('%s', (_, candidates, expected) => {
  // The resource's package is game in each row. In the last row event and game both replace, but
  // game wins without a conflict; in the second row game is not a candidate, so summer and event
  // block each other.
  expect(selectOverlayActionTransformCandidates(candidates, PackageId.trusted('game'))).toMatchObject(expected)
})

/**
 * The package declares a gift of its own too, so at_gift alone does not say which transform is
 * called; the package id in the target does.
 */
const overlay = (property: string, mode: string): ShortPackage => ({
  on: ['base'],
  transforms: { gift: {} },
  overlays: {
    Quest: {
      of: 'base.Quest',
      actionPropertyTransforms: [
        {
          targetPropertyId: `prop_${property}`,
          mode,
          invocation: {
            target: { kind: 'selected', transformPackageId: 'base', transformId: 'at_gift' },
            arguments: [],
          },
        },
      ],
    },
  },
})

/**
 * No scopes, a direct terminal and a local mount path: this is the form that
 * resourceTransformTargets accepts. A path of another kind would give no target, and so no
 * transform would run.
 */
const sends = (property: string) => ({
  kind: 'domainProperty',
  source: {
    scopes: [],
    terminal: {
      kind: 'direct',
      mountPath: { kind: 'local', typeId: 'dt_Quest' },
      propertyId: `prop_${property}`,
    },
  },
})

/**
 * Quests sends reward and bonus as action groups, Plain reads bonus once more through a binding,
 * and nothing reads spare. The last table depends on these three situations. A package called base
 * among the others would take the place of this one, as they are spread last.
 */
const game = (others: Readonly<Record<string, ShortPackage>>) =>
  buildProject({
    base: {
      types: { Quest: { properties: { reward: 'acquireAction', bonus: 'acquireAction', spare: 'acquireAction' } } },
      transforms: { gift: {} },
      masterData: {
        Quests: {
          model: 'shop/ItemModel',
          mount: 'Quest',
          groups: { acquireActions: sends('reward'), consumeActions: sends('bonus') },
        },
        Plain: { model: 'shop/ItemModel', mount: 'Quest', bindings: { metadata: 'Quest.bonus' } },
      },
    },
    ...others,
  })

const resourceOf = (project: ReturnType<typeof game>) => {
  const bound = requirePackage(project, PackageId.trusted('base'))
  const resource = bound.pkg.masterDataResources.get(MasterDataResourceId.trusted('md_Quests'))
  if (resource === undefined) throw new Error('The package has the resource')
  return [resource, bound] as const
}

test('transforms of other packages run for what a resource sends', () => {
  const project = game({ event: overlay('reward', 'replace'), bonus: overlay('bonus', 'append') })
  const [resource, bound] = resourceOf(project)
  const resolutions = materializeResolutions(resource, bound)
  expect(
    resolutions.map((resolution) => [
      resolution.target.propertyId,
      materializeContextsOf(resolution).map(({ hostPackageId }) => hostPackageId),
    ]),
  ).toEqual([
    ['prop_reward', ['event']],
    ['prop_bonus', ['bonus']],
  ])
  // The row type is the canonical one in base, although the overlays sit in event and bonus.
  expect(collectActionPropertyTransformInvocations(resource, bound)).toMatchObject([
    { rowType: { packageId: 'base', domainTypeId: 'dt_Quest' }, transformPackageId: 'base', transformId: 'at_gift' },
    { transformId: 'at_gift' },
  ])
})

test('a conflict names the packages once, to each that takes part', () => {
  const project = game({ summer: overlay('reward', 'replace'), event: overlay('reward', 'replace') })
  const propertyIds = [PropertyId.trusted('prop_bonus'), PropertyId.trusted('prop_reward')]
  const conflictsOf = (packageId: string) =>
    collectOverlayTransformConflicts({ declaration: candidate(packageId).hostDeclaration, propertyIds, project })
  // Both properties are asked for, but bonus gives no entry at all, not one with an empty list of
  // packages.
  expect(conflictsOf('event')).toEqual([{ propertyId: 'prop_reward', hostPackageIds: ['event', 'summer'] }])
  expect(conflictsOf('base')).toEqual([])
  // A conflict counts as no transform, so the read by Quests keeps reward out of both sets. The
  // type still has an entry, because overlays declare transforms for it.
  expect(projectTargets(project).get('base/dt_Quest')).toEqual({ filled: new Set(), replaced: new Set() })
})

// An append fills reward, but the stored action is sent as well, so it is not replaced. For bonus,
// the read by Plain passes no transform and spoils both sets. With spare there is no read that
// could spoil either.
test.each([
  ['sent through the transform alone', 'reward', 'replace', true, true],
  ['followed by the transform', 'reward', 'append', true, false],
  ['also read by itself', 'bonus', 'replace', false, false],
  ['read by nobody', 'spare', 'replace', true, true],
])('%s: filled %3$s, replaced %4$s', (_, property, mode, filled, replaced) => {
  const targets = projectTargets(game({ event: overlay(property, mode) })).get('base/dt_Quest')
  const propertyId = PropertyId.trusted(`prop_${property}`)
  expect([targets?.filled.has(propertyId), targets?.replaced.has(propertyId)]).toEqual([filled, replaced])
})
