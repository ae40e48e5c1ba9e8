/*
 * Builds a package with a schedule namespace, an event below it and a ranking, and asks
 * nameableResources what the ranking's entryPeriodEventId can name. The field's type is read from
 * the real catalog, so the keys and their order come from there.
 */
import { expect, test } from 'vitest'
import { getModelFormSchema } from '#core/catalog/schema/form-schema.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { nameableResources } from './resource-names.ts'

test('a ranking is offered the events first, and their namespace after them', () => {
  const bound = requirePackage(
    buildProject({
      game: {
        masterData: {
          Plan: { model: 'schedule/Namespace', bindings: { name: 'static plan' } },
          Festival: { model: 'schedule/Event', parent: 'Plan', bindings: { name: 'static festival' } },
          Scores: { model: 'ranking2/Namespace', bindings: { name: 'static scores' } },
          Best: { model: 'ranking2/GlobalRankingModel', parent: 'Scores', bindings: { name: 'static best' } },
        },
      },
    }),
    PackageId.trusted('game'),
  )
  const ranking = bound.pkg.masterDataResources.toArray().find(({ id }) => id === 'md_Best')
  if (ranking === undefined) throw new Error('The ranking is there')
  const schema = getModelFormSchema({ catalog, ...ranking.location })
  const type = Result.unwrap(schema).find(({ name }) => name === 'entryPeriodEventId')?.type
  // Narrows the type to the one that nameableResources takes, and stops here if the catalog
  // describes the field in another way.
  if (type?.kind !== 'zuqRef') throw new Error('The field names a resource')
  const offered = nameableResources({ type, resourceId: ranking.id, bound, catalog })
  // Festival gives both keys and Plan only the first. Plan is declared earlier, so the order shows
  // that the model the field is about was moved to the front. The ranking and its own namespace
  // are not offered.
  expect(offered.map(({ keys }) => [...keys.values()])).toEqual([['plan', 'festival'], ['plan']])
})
