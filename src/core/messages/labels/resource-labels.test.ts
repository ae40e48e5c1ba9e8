import { expect, test } from 'vitest'
import { translateEnglish } from '#core/messages/english.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { CatalogResourceDisplayLabeler } from './resource-labels.ts'

const PAY = { model: 'transaction/ConsumeAction', program: { action: 'KvxInventory:ConsumeItemSetByUserId' } }
const chapter = (name: string) => ({
  model: 'quest/QuestGroupModel',
  parent: 'Quests',
  bindings: { name: `static "${name}"` },
})

test('resources that are called alike are told apart by their ancestors, then by their position', () => {
  const masterData = {
    Quests: { model: 'quest/Namespace', bindings: { name: 'static "quests"' } },
    Story: chapter('story'),
    Daily: chapter('daily'),
    Fee: { ...PAY, parent: 'Story.consumeActions.0' },
    Ticket: { ...PAY, parent: 'Daily.consumeActions.0' },
    Coin: { ...PAY, parent: 'Daily.consumeActions.1' },
  }
  const project = buildProject({ quests: { masterData } })
  const bound = requirePackage(project, PackageId.trusted('quests'))
  const labelOf = CatalogResourceDisplayLabeler.of(bound, realCatalog, translateEnglish)
  expect(Array.from(bound.pkg.masterDataResources, (resource) => Object.values(labelOf(resource)))).toEqual([
    ['quests', 'quests'],
    ['story', 'story'],
    ['daily', 'daily'],
    ['quests › story › ConsumeItemSetByUserId', 'ConsumeItemSetByUserId'],
    ['(1/2) quests › daily › ConsumeItemSetByUserId', '(1/2) ConsumeItemSetByUserId'],
    ['(2/2) quests › daily › ConsumeItemSetByUserId', '(2/2) ConsumeItemSetByUserId'],
  ])
})
