import { expect, test } from 'vitest'
import { buildPackages } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import type { ShortBindings } from '#fixtures/short-form/resources.ts'
import { staticallyHiddenModelFields } from './hidden-fields.ts'

const period = 'entryPeriodEventId'
const mounted = { zuqMounts: [{ parameterName: period, mountedResourceId: 'md_Events', keyMappings: [] }] }

test.each([
  ['has no period', {}, {}, ['rankingRewards']],
  ['has none by choice', { [period]: 'static null' }, {}, ['rankingRewards']],
  ['has a period', { [period]: 'static zuq:a' }, {}, []],
  ['reads its period from rows', { [period]: 'Item.event' }, {}, []],
  ['takes its period from another resource', {}, mounted, []],
])('a ranking that %s', (_, bindings: ShortBindings, resourceLinks, expected) => {
  const resource = { model: 'ranking2/GlobalRankingModel', bindings, resourceLinks }
  const [pkg] = buildPackages({ game: { masterData: { Ranking: resource } } })
  const hidden = (pkg?.masterDataResources.toArray() ?? []).map(
    ({ location, declaredBindings, resourceLinks: links }) => [
      ...staticallyHiddenModelFields({ catalog: realCatalog, location, declaredBindings, zuqMounts: links.zuqMounts }),
    ],
  )
  expect(hidden).toEqual([expected])
})
