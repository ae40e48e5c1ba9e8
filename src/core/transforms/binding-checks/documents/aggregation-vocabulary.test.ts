/*
 * Builds small in-memory projects and checks which names `buildAggregationReferenceVocabulary`
 * gives for a selector. Both tests use the same two packages. They differ only in whether `event`
 * is built on `base`, which decides between a usable vocabulary and a failure.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { AggregationSelector } from '#core/values/expressions/aggregation.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { buildAggregationReferenceVocabulary } from './aggregation-vocabulary.ts'

const rewards = { elements: { count: 'int32' } }
const base: ShortPackage = { types: { Item: { properties: { price: 'int32', rewards } } } }
/**
 * `Offer` lays `bonus` over the properties of `base.Item`, so `price` and `rewards` are expected
 * on it as well.
 */
const event: ShortPackage = { overlays: { Offer: { of: 'base.Item', properties: { bonus: 'int32' } } } }
const vocabularyOf = (project: Record<string, ShortPackage>) =>
  buildAggregationReferenceVocabulary(requirePackage(buildProject(project), PackageId.trusted('event')))

// `#0` picks the first mount of the list passed to the selector. `dt_Item` belongs to `base`, not
// to `event`, so neither a type name nor a property name is expected for it.
test.each([
  ['dt_Offer', 'Offer', 'prop_bonus', 'bonus'],
  ['dt_Offer', 'Offer', 'prop_price', 'price'],
  ['#0', 'Offer.rewards', 'prop_count', 'count'],
  ['dt_Item', undefined, 'prop_price', undefined],
])('an expression that calculates with %s reads %s', (typeArgument, name, propertyArgument, propertyName) => {
  const vocabulary = vocabularyOf({ base, event: { ...event, on: ['base'] } })
  const list = MountPath.inlineElement(MountPath.local(DomainTypeId.trusted('dt_Offer')), [
    PropertyId.trusted('prop_rewards'),
  ])
  const selector = AggregationSelector.ofTypeArgument(typeArgument, [list])
  const entry = selector && vocabulary.kind === 'success' ? vocabulary.value.entryOf(selector) : undefined
  expect([entry?.name, entry?.propertyNames.get(propertyArgument)]).toEqual([name, propertyName])
})

test('no name counts as wrong while the source of a type is missing', () => {
  // Without `on: ['base']` the overlay has no source to resolve, and the failure names the
  // overlay's own type.
  expect(vocabularyOf({ base, event })).toMatchObject({ kind: 'failure', error: { typeId: 'dt_Offer' } })
})
