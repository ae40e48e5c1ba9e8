/*
 * Checks what resources are called when the names come from the real catalog. Most tests build a
 * small project, make a labeler for one package and compare the labels in the order in which the
 * package holds its resources. The others check that labelers survive an edit of a row without
 * holding the old project, and that action models are named as in the common texts.
 */
import { expect, test } from 'vitest'
import { translateEnglish } from '#core/messages/english.ts'
import { findingNamesOf } from '#core/messages/findings/project-names.ts'
import { LANGUAGES } from '#core/messages/language.ts'
import { createTranslator } from '#core/messages/translator.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { areHeld } from '#fixtures/collect-garbage.ts'
import { largeProject, largeProjectType, withPriceInFirstRow } from '#fixtures/large-project.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { CatalogResourceDisplayLabeler, modelNameIn } from './resource-labels.ts'

/**
 * No name is bound here, so the label comes from the action, and the resources that share this are
 * all called "Consume items".
 */
const PAY = { model: 'transaction/ConsumeAction', program: { action: 'KvxInventory:ConsumeItemSetByUserId' } }
const chapter = (name: string) => ({
  model: 'quest/QuestGroupModel',
  parent: 'Quests',
  bindings: { name: `static "${name}"` },
})

test('resources that are called alike are told apart by their ancestors, then by their position', () => {
  // The number at the end of a parent is the index in its list: Ticket at 0 becomes "(1/2)" and
  // Coin at 1 becomes "(2/2)", whatever their order here. Fee is alone below "story" and gets no
  // position.
  const masterData = {
    Quests: { model: 'quest/Namespace', bindings: { name: 'static "quests"' } },
    Story: chapter('story'),
    Daily: chapter('daily'),
    Fee: { ...PAY, parent: 'Story.consumeActions.0' },
    // Stored in another order than the backend gets them.
    Coin: { ...PAY, parent: 'Daily.consumeActions.1' },
    Ticket: { ...PAY, parent: 'Daily.consumeActions.0' },
  }
  const project = buildProject({ quests: { masterData } })
  const bound = requirePackage(project, PackageId.trusted('quests'))
  const labelOf = CatalogResourceDisplayLabeler.of(bound, realCatalog, translateEnglish)
  // Object.values gives the label, then the label without ancestors; an icon would add a third
  // entry, but static keys and actions have none.
  expect(Array.from(bound.pkg.masterDataResources, (resource) => Object.values(labelOf(resource)))).toEqual([
    ['quests', 'quests'],
    ['story', 'story'],
    ['daily', 'daily'],
    ['quests › story › Consume items', 'Consume items'],
    ['(2/2) quests › daily › Consume items', '(2/2) Consume items'],
    ['(1/2) quests › daily › Consume items', '(1/2) Consume items'],
  ])
})

test('roles of a guild are called by their names, though no key holds them', () => {
  const role = (name: string) => ({ model: 'guild/RoleModel', bindings: { name: `static "${name}"` } })
  // The roles are elements of a list, which is the condition for reading their name binding as a
  // label. Unnamed has no such binding and falls back to the name of its model.
  const masterData = {
    Guilds: { model: 'guild/Namespace', bindings: { name: 'static "guilds"' } },
    Clan: { model: 'guild/GuildModel', parent: 'Guilds', bindings: { name: 'static "clan"' } },
    Master: { ...role('master'), parent: 'Clan.roles.0' },
    Member: { ...role('member'), parent: 'Clan.roles.1' },
    Unnamed: { model: 'guild/RoleModel', parent: 'Clan.roles.2' },
  }
  const bound = requirePackage(buildProject({ game: { masterData } }), PackageId.trusted('game'))
  const labelOf = CatalogResourceDisplayLabeler.of(bound, realCatalog, translateEnglish)
  // The first two resources, Guilds and Clan, are there to hold the roles and are skipped.
  expect(Array.from(bound.pkg.masterDataResources, (resource) => labelOf(resource).label).slice(2)).toEqual([
    'master',
    'member',
    'Role',
  ])
})

test('player data without keys of its own is called after its master data, and commands call it as the files do', () => {
  const project = buildProject({
    game: {
      types: { Item: {}, Currency: {} },
      masterData: {
        Items: { model: 'inventory/SimpleItemModel', mount: 'Item', bindings: { name: 'Item.id' } },
        Currencies: { model: 'inventory/SimpleItemModel', mount: 'Currency', bindings: { name: 'Currency.id' } },
      },
      userData: {
        Held: { model: 'inventory/SimpleItem', master: 'Items' },
        Money: { model: 'inventory/SimpleItem', master: 'Currencies' },
      },
    },
  })
  const bound = requirePackage(project, PackageId.trusted('game'))
  const labels = (words?: 'files') => {
    const labelOf = CatalogResourceDisplayLabeler.of(bound, realCatalog, translateEnglish, words)
    return Array.from(bound.pkg.userDataResources, (resource) => labelOf(resource).label)
  }
  // The label of the linked master resource is added in parentheses, and this alone makes the two
  // differ.
  expect(labels()).toEqual(['Simple item (Item.id)', 'Simple item (Currency.id)'])
  // In the words of the files no master is added, so both are "SimpleItem" and only a position
  // separates them.
  expect(labels('files')).toEqual(['(1/2) SimpleItem', '(2/2) SimpleItem'])
})

test('names outlive an edit of a row, but keep none of the earlier rows in memory', async () => {
  const type = largeProjectType(1, 1)
  let project = largeProject({ packages: 4, types: 12, rows: 12 })
  // Reads the variable at the time of the call, so the same helper serves before and after the
  // edit.
  const labelerNow = () =>
    CatalogResourceDisplayLabeler.of(requirePackage(project, type.packageId), realCatalog, translateEnglish)
  const namesNow = () => findingNamesOf({ project, t: translateEnglish, reader: 'commands' })
  // Both stay in use until the last line, so if either held the first project, it could not be
  // collected.
  const [labeler, names] = [labelerNow(), namesNow()]
  // A weak reference lets the test watch the project without keeping it alive.
  const earlier = new WeakRef(project)
  // Reassigning the variable drops the test's own strong reference to the first project.
  project = withPriceInFirstRow(project, type, 500)
  // Garbage collection has no fixed moment, so the check is repeated until the project is gone.
  await expect.poll(() => areHeld([earlier])).toEqual([false])
  // The labeler is a function, which toEqual compares by identity, so the cache must return the
  // very same one.
  expect([labelerNow(), namesNow()]).toEqual([labeler, names])
})

test.each(LANGUAGES)('an action that is still to be chosen is called so in the language "%s"', (language) => {
  const t = createTranslator(language)
  for (const [modelName, kind] of [
    ['VerifyAction', 'verifyAction'],
    ['ConsumeAction', 'consumeAction'],
    ['AcquireAction', 'acquireAction'],
  ] as const) {
    const location = Result.unwrap(KvxResourceLocation.restore({ service: 'transaction', modelName }))
    // In Korean the name comes from a table in the code instead of the catalog, so this comparison
    // keeps that table equal to the common texts.
    expect(modelNameIn(language, location, realCatalog)).toBe(t(`common:propertyTypeKind.${kind}`))
  }
})
