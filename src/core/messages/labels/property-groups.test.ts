/*
 * Checks the order, group headings and labels of the choices in a property dropdown. The helper
 * optionsFor finds a resource in the project, collects the properties offered to it, builds the
 * options and reduces them to pairs of group and label.
 */
import { expect, test } from 'vitest'
import { translateEnglish as t } from '#core/messages/english.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { collectOfferedProperties } from '#core/rows/binding-analysis/choices/bindable-properties.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { DomainPropertyDropdownModel } from './property-groups.ts'
import { CatalogResourceDisplayLabeler } from './resource-labels.ts'

const hinted = { bindingHint: 'masterData' }
/**
 * A quest reaches Chapter in two ways, by its reference "chapter" and by its parent resource, so
 * similar properties are offered twice.
 */
const project = buildProject({
  quests: {
    types: {
      Chapter: { properties: { title: { type: 'string', ...hinted } } },
      Quest: { properties: { chapter: { type: 'ref Chapter', ...hinted }, level: { type: 'int32', ...hinted } } },
    },
    masterData: {
      Chapters: { model: 'quest/QuestGroupModel', mount: 'Chapter', bindings: { name: 'Chapter.id' } },
      Quests: { model: 'quest/QuestModel', parent: 'Chapters', mount: 'Quest' },
    },
  },
})

function optionsFor(resourceId: string) {
  // The builder's key "Quests" is looked up as "md_Quests".
  const bound = requirePackage(project, PackageId.trusted('quests'))
  const resource = bound.pkg.masterDataResources.get(MasterDataResourceId.trusted(resourceId)) ?? expect.fail()
  const labeler = CatalogResourceDisplayLabeler.of(bound, realCatalog, t)
  const properties = collectOfferedProperties(resource, bound)
  const options = DomainPropertyDropdownModel.build(properties, { resource, bound }, { labeler, t })
  return options.map(({ group, label }) => [group, label])
}

test('properties stand below the rows that have them, and are told apart where they are called alike', () => {
  // The parent is called "Chapter.id" because its name is bound to that property.
  const parent = 'Parent resource "Chapter.id"'
  // The way "id" occurs twice, so both options take the long form with the type in front; "title"
  // and "chapter.id" occur once and stay short.
  expect(optionsFor('md_Quests')).toEqual([
    ['Quest', 'Quest.id'],
    ['Quest', 'chapter'],
    ['Quest', 'level'],
    ['Quest', 'chapter.id'],
    ['Quest', 'chapter.title'],
    [parent, 'Chapter.id'],
    [parent, 'title'],
  ])
  // These properties all come from the resource's own rows, so no heading is needed.
  expect(optionsFor('md_Chapters')).toEqual([
    [undefined, 'id'],
    [undefined, 'title'],
  ])
})
