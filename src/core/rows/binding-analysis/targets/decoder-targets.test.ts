/*
 * Runs the checks on decoder targets against a project of two packages, and the lookup of list
 * elements against the small catalog. `base` declares `Perk`, while `game` depends on it and
 * declares a `Player` whose properties each reach a different outcome. Successes are compared by
 * name and failures by code, so each table holds both.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { KvxModelName, KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { mountPathOf, propertyIdOf } from '#fixtures/short-form/references.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { resolveNonActionModelArrayElementIssue, resolveProjectionTargetElementProperties } from './decoder-targets.ts'

/**
 * Decoded elements are accepted only by properties with this hint; `hidden` below leaves it out to
 * reach that refusal.
 */
const userData = (type: string) => ({ type, bindingHint: 'userData' })
const project = buildProject({
  base: { types: { Perk: { properties: { level: 'int32' } } } },
  game: {
    on: ['base'],
    types: {
      Player: {
        properties: {
          perks: userData('inline Perk[]'),
          names: userData('string[]'),
          open: userData('inline[]'),
          hidden: 'inline Perk[]',
          lost: userData('inline Gone[]'),
        },
      },
    },
  },
})
const game = requirePackage(project, PackageId.trusted('game'))

// `Perk` declares only `level`, so the `id` in the first row comes in without being declared. In
// the last row `level` does exist on `Perk`, but a mount in another package is refused before the
// property is looked up.
test.each([
  ['Player', 'perks', ['id', 'level']],
  ['Player', 'names', 'userDataBinding.targetNotInlineList'],
  ['Player', 'open', 'userDataBinding.targetInlineTypeUnselected'],
  ['Player', 'hidden', 'userDataBinding.targetBindingHintNotUserData'],
  ['Player', 'lost', 'userDataBinding.targetInlineTypeUnresolved'],
  ['Player', 'gone', 'userDataBinding.targetPropertyNotFound'],
  ['base.Perk', 'level', 'userDataBinding.targetMountUnresolved'],
])('elements decoded into %s.%s', (mount, name, expected) => {
  // Only the mount and the property vary between rows. The kind and the parameter name are copied
  // into the reported facts and do not affect the outcome.
  const elements = resolveProjectionTargetElementProperties(
    {
      kind: 'modelArrayDecode',
      parameterName: KvxPropertyName.trusted('perks'),
      targetMountPath: Result.unwrap(MountPath.restoreDomainType(mountPathOf(mount))),
      targetPropertyId: PropertyId.trusted(propertyIdOf(name)),
    },
    game,
  )
  if (elements.kind === 'success') {
    expect(elements.value.properties.ordered.map((property) => property.name)).toEqual(expected)
  } else {
    const { error } = elements
    // The two sorts of failure keep their code in different members: `issue` where the target was
    // not found, `refusal` where it was found but does not fit.
    expect(error.kind === 'mount' ? error.issue.code : error.refusal.code).toBe(expected)
  }
})

// The first row gives the name of the entry model, and the others each stop at a different
// failure.
test.each([
  ['offers', 'OfferModel'],
  ['gone', 'userDataBinding.parameterNotInSchema'],
  ['name', 'userDataBinding.parameterNotModelArray'],
  ['acquireActions', 'userDataBinding.parameterIsTransactionActionArray'],
])('the field %s lists models', (parameterName, expected) => {
  const model = smallCatalog.getModelFor({
    service: KvxServiceName.trusted('shop'),
    modelName: KvxModelName.trusted('ItemModel'),
  })
  // Narrows the type and stops the row with a plain message if the fixture loses `ItemModel`.
  if (model === undefined) throw new Error('no model')
  const element = resolveNonActionModelArrayElementIssue(parameterName, model, smallCatalog)
  expect(element.kind === 'success' ? element.value.name : element.error.code).toBe(expected)
})
