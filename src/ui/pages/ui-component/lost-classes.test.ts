import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId, UiComponentDefinitionId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { lostClassesOf, otherClassesOf } from './lost-classes.ts'

const label = (id: string, componentClassName: string) => ({
  kind: 'label',
  id,
  name: '',
  componentClassName,
  source: { kind: 'unset' },
})

test('scenes lose the classes that no component of another package gives', () => {
  const project = buildProject({
    base: { types: { Quest: {} }, components: { Quest: [label('a', 'Title'), label('b', 'Title')] } },
    game: {
      on: ['base'],
      overlays: { Quest: { of: 'base.Quest' } },
      components: { Quest: [label('c', 'Title'), label('d', 'Cost'), label('e', '')] },
    },
  })
  const { pkg } = requirePackage(project, PackageId.trusted('game'))
  const component = pkg.uiComponents.get(UiComponentDefinitionId.trusted('ui_Quest')) ?? expect.fail('no component')
  const otherClasses = otherClassesOf({ project, pkg }, component)
  expect(otherClasses).toEqual(new Map([['Title', ['base']]]))
  expect(lostClassesOf(component.items.values(), { classPrefix: 'Quest', otherClasses })).toEqual(['QuestCost'])
})
