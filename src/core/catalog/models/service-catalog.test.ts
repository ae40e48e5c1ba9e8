/*
 * Tests which models a service offers for master data and which root can be selected, using the
 * real quest service and copies of it with one field changed.
 */
import { expect, test } from 'vitest'
import { KvxModelName } from '#core/values/names/catalog-names.ts'
import { catalogService } from '#fixtures/real-catalog.ts'
import { ServiceCatalog } from './service-catalog.ts'

const quest = catalogService('quest')

test.each([
  ['Namespace', true],
  ['QuestModel', true],
  ['Progress', false],
  ['Unknown', false],
])('%s of a service is offered as master data: %s', (model, offered) => {
  const name = KvxModelName.trusted(model)
  expect(quest.isAvailableAsMasterData(name)).toBe(offered)
  // Spreading copies the record's fields into a new service, so the shared quest stays unchanged
  // for other cases.
  const hidden = new ServiceCatalog({ ...quest, selectorVisibility: false })
  expect(hidden.isAvailableAsMasterData(name)).toBe(false)
  expect(hidden.getSelectableRootModel()).toBeUndefined()
})

test('a root that names no model selects none', () => {
  const rootless = new ServiceCatalog({ ...quest, rootModelName: KvxModelName.trusted('Space') })
  expect(quest.getSelectableRootModel()?.name).toBe('Namespace')
  expect(rootless.getSelectableRootModel()).toBeUndefined()
  // isRootModel compares names only, so it holds even though no model is called Space.
  expect(rootless.isRootModel(KvxModelName.trusted('Space'))).toBe(true)
})
