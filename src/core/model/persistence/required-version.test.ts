/*
 * Checks both halves of finding the release a package needs: collecting the features it uses, and
 * picking the strictest release among them. The first half runs on built packages, the second on
 * hand-written features and release tables.
 */
import { expect, test } from 'vitest'
import { buildPackages } from '#fixtures/project-builder.ts'
import { STORED_UI_CONDITIONS, storedUiItem } from '#fixtures/stored-ui-components.ts'
import { packageFeaturesOf, requiredVersionOfFeatures } from './required-version.ts'

const features = {
  propertyTypes: ['primitive', 'list'],
  primitiveTypes: ['string'],
  uiItems: ['gauge', 'label', 'gauge'],
  uiValueSources: ['property'],
  uiTemplates: [],
  uiConditions: ['truthy'],
  comparisonOperators: ['eq'],
} as const

test('a package needs the release that brought the newest of its features', () => {
  const none = { propertyTypes: {}, primitiveTypes: {}, uiValueSources: {}, uiTemplates: {}, uiConditions: {} }
  const firstReleases = {
    ...none,
    uiItems: { gauge: '2026.12.1', label: null, countdown: '2028.1.1' },
    comparisonOperators: { eq: '2026.9.1' },
  } as const
  // 2026.12.1 beats 2026.9.1 because parts compare as numbers; as text, "9" would win. The later
  // release of `countdown` has no effect, since that item is not used.
  expect(requiredVersionOfFeatures(features, firstReleases)).toEqual({ minimum: '2026.12.1' })
})

test('features of the first release state no requirement', () => {
  expect(requiredVersionOfFeatures(features)).toBeUndefined()
})

test('features are found inside lists, groups and reusable requests', () => {
  const [pkg] = buildPackages({
    game: {
      types: { Item: { properties: { drops: { elements: { chance: 'float32[]' } } } } },
      components: { Item: [storedUiItem('activeToggle', 'Toggle', { condition: STORED_UI_CONDITIONS.not })] },
      transforms: { pay: { parameters: { since: 'timestamp' } } },
    },
  })
  const found = packageFeaturesOf(pkg ?? expect.fail('no package'))
  // The list and inline element come from `drops`, and the primitives from `chance` inside it and
  // the transform parameter `since`.
  expect([...new Set(found.propertyTypes)]).toEqual(['list', 'inlineElement', 'primitive'])
  expect(found.primitiveTypes).toEqual(['float32', 'timestamp'])
  expect(found.uiConditions).toEqual(['not', 'comparison'])
})
