/*
 * Checks how a binding source is written as text and which parent resource it reads. The
 * properties offered to one quest resource are collected, and each source becomes a pair of its
 * text and the id of that parent, if there is one.
 */
import { expect, test } from 'vitest'
import { translateEnglish } from '#core/messages/english.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { collectOfferedProperties } from '#core/rows/binding-analysis/choices/bindable-properties.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { parentRead, sourceText } from './property-labels.ts'

test('a property is called by the way to it, from the rows with which the way begins', () => {
  const hinted = { bindingHint: 'masterData' }
  const project = buildProject({
    quests: {
      types: {
        Chapter: { properties: { title: { type: 'string', ...hinted } } },
        Quest: { properties: { chapter: { type: 'ref Chapter', ...hinted } } },
      },
      masterData: {
        Chapters: { model: 'quest/QuestGroupModel', mount: 'Chapter' },
        Quests: { model: 'quest/QuestModel', parent: 'Chapters', mount: 'Quest' },
      },
    },
  })
  const bound = requirePackage(project, PackageId.trusted('quests'))
  const resource = bound.pkg.masterDataResources.get(MasterDataResourceId.trusted('md_Quests')) ?? expect.fail()
  // The optional chaining covers sources whose last scope is not a parent, for which parentRead
  // returns undefined.
  const read = collectOfferedProperties(resource, bound).map(({ source }) => [
    sourceText(source, { resource, bound }, translateEnglish),
    parentRead(source, bound.pkg)?.id,
  ])
  // "Quest.chapter.id" and "Chapter.id" both end at the id of a chapter. The first leaves from the
  // quest's own rows and follows the reference, so it has no parent; the second reads the rows of
  // "md_Chapters".
  expect(read).toEqual([
    ['Quest.id', undefined],
    ['Quest.chapter', undefined],
    ['Quest.chapter.id', undefined],
    ['Quest.chapter.title', undefined],
    ['Chapter.id', 'md_Chapters'],
    ['Chapter.title', 'md_Chapters'],
  ])
})
