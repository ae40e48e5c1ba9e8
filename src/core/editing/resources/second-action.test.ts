import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { afterPackageCommands } from '#fixtures/run-package-command.ts'
import { addSecondAction } from './second-action.ts'

const game = PackageId.trusted('game')
const action = 'KvxShop:AcquirePurchaseByUserId'

const START = buildProject({
  game: {
    masterData: {
      Items: { model: 'shop/ItemModel', groups: { acquireActions: { action, request: {} } } },
    },
  },
})

/** The actions that players receive, by the ids of their resources. */
const rewardsIn = (project: Project) =>
  Array.from(project.getPackage(game)?.masterDataResources ?? []).flatMap(({ id, parent, actionProgram }) =>
    parent.kind === 'arrayElement' ? [[id, actionProgram?.kind]] : [],
  )

test('when two people add an action to the same list, each finds their own under its id', () => {
  const pkg = START.getPackage(game)
  const holder = pkg?.masterDataResources.get(MasterDataResourceId.trusted('md_Items'))
  if (pkg === undefined || holder === undefined) throw new Error('the package has the resource')
  const addAs = (project: Project, author: string): Project => {
    const command = addSecondAction({
      edit: { base: holder, edited: holder },
      propertyName: KvxPropertyName.trusted('acquireActions'),
      movedIds: [MasterDataResourceId.trusted(`md_${author}_first`)],
      newId: MasterDataResourceId.trusted(`md_${author}_second`),
    })
    return afterPackageCommands(project, game, command)
  }
  const theirs = addAs(START, 'their')
  const expected = [
    ['md_their_first', 'concrete'],
    ['md_their_second', undefined],
  ]
  expect(rewardsIn(theirs)).toEqual(expected)
  expect(rewardsIn(addAs(theirs, 'my'))).toEqual([...expected, ['md_my_second', undefined]])
})
