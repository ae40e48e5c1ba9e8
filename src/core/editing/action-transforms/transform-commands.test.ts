import { expect, test } from 'vitest'
import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import type { Project } from '#core/model/project/project.ts'
import { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { afterPackageCommands, runPackageCommand } from '#fixtures/run-package-command.ts'
import type { ShortTransform } from '#fixtures/short-form/resources.ts'
import { editActionTransform } from './transform-commands.ts'

const give = (count: string, field = 'count') => ({ action: 'KvxShop:Give', request: { [field]: count } })

const projectOf = (...outputs: readonly object[]): Project =>
  buildProject({ game: { transforms: { give: { parameters: { count: 'int32' }, outputs } as ShortTransform } } })

function transformOf(project: Project): ActionTransform {
  const transform = project
    .getPackage(PackageId.trusted('game'))
    ?.actionTransforms.get(ActionTransformId.trusted('at_give'))
  if (transform === undefined) throw new Error('The package has the transform')
  return transform
}

const edit = (before: Project, after: Project) =>
  editActionTransform({ base: transformOf(before), edited: transformOf(after) })

const [a, b, c, changed] = [give('static 1'), give('static 2'), give('static 3'), give('count')]

test.each([
  ['changes an output', projectOf(a, b), projectOf(changed, b), projectOf(a, b, c), projectOf(changed, b, c)],
  ['changes an output that has moved', projectOf(a, b), projectOf(a, changed), projectOf(b), projectOf(changed)],
  ['changes an output that others change too', projectOf(a), projectOf(changed), projectOf(c), projectOf(changed)],
  ['removes an output', projectOf(a, b), projectOf(b), projectOf(a, c, b), projectOf(c, b)],
  ['adds an output', projectOf(a), projectOf(a, changed), projectOf(b), projectOf(b, changed)],
])('an edit that %s leaves what others have done', (_, base, edited, present, expected) => {
  const after = afterPackageCommands(present, 'game', edit(base, edited))
  expect(transformOf(after)).toEqual(transformOf(expected))
})

test('a field that would be filled twice is refused, unless it was before', () => {
  const twice = (value: string) => ({
    kind: 'direct',
    actionName: 'KvxShop:Give',
    parameterMappings: [0, 1].map(() => ({ kind: 'static', parameterName: 'count', value })),
    conditions: [],
  })
  const [before, faulty, stillFaulty] = [projectOf(a), projectOf(twice('1')), projectOf(twice('2'))]
  expect(runPackageCommand(before, 'game', edit(before, faulty))).toMatchObject({
    error: { code: 'actionTransformStructure', cause: { code: 'duplicateOutputParameterName' } },
  })
  expect(runPackageCommand(faulty, 'game', edit(faulty, stillFaulty)).kind).toBe('success')
})
