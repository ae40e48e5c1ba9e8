/*
 * Checks that a wrapped child resolution gives one shared failure object for a catalog error and
 * leaves successes as they are. Each test resolves QuestModel with CatalogChildResolution, wraps
 * the result and compares mostly with toBe, because equal content would not show that anything is
 * remembered.
 */
import { expect, test } from 'vitest'
import { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { storedModel } from '#fixtures/catalog-models.ts'
import { catalogOfFiles } from '#fixtures/catalog-of-files.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { smallCatalogFiles } from '#fixtures/small-catalog.ts'
import { CatalogChildResolution } from './child-resolution.ts'
import { memoizeChildResolution } from './memoized-child-resolution.ts'

const modelName = KvxModelName.trusted('QuestModel')
const service = KvxServiceName.trusted('quest')

test('a model that the catalog lacks gives one failure wherever it is met', () => {
  // This models.json holds QuestModel alone, so the quest::Lost that steps lists cannot be found.
  const files = smallCatalogFiles({
    'quest/models.json': { QuestModel: storedModel({ steps: '[]quest::Lost' }, { isMasterData: true }) },
  })
  const catalog = catalogOfFiles((path) => files[path])
  const resolution = memoizeChildResolution(CatalogChildResolution.resolveForModel({ catalog, service, modelName }))

  expect(resolution.arrayEntries).toMatchObject({ kind: 'failure', error: { kind: 'notFound' } })
  // Holds only if both results carry the same error object, as failures are remembered by the
  // identity of the error.
  expect(resolution.strict()).toBe(resolution.arrayEntries)
})

test('what succeeds stays the same', () => {
  const underlying = CatalogChildResolution.resolveForModel({ catalog: realCatalog, service, modelName })
  const resolution = memoizeChildResolution(underlying)

  expect(resolution.arrayEntries).toBe(underlying.arrayEntries)
  expect(resolution.entries).toBe(underlying.entries)
  // Equal content is enough here, since the underlying strict() is called once by each side; the
  // next line checks that the wrapper itself keeps its first result.
  expect(resolution.strict()).toEqual(underlying.strict())
  expect(resolution.strict()).toBe(resolution.strict())
})
