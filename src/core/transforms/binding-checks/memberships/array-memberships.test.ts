import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { mountPathOf } from '#fixtures/short-form/references.ts'
import {
  evaluateArrayMemberships,
  evaluateRoutedArrayMemberships,
  type MembershipQuestion,
} from './array-memberships.ts'
import { createResourceBindingWriteChecks } from './binding-write-checks.ts'

type ShortMembership = { readonly list?: string; readonly type?: string; readonly key?: string; readonly flag?: string }

const membership = ({ list = 'completeQuestNames', type = 'Quest', key = 'code', flag = 'done' }: ShortMembership) => ({
  kind: 'arrayMembership',
  parameterName: list,
  targetMountPath: mountPathOf(type),
  targetKeyPropertyId: `prop_${key}`,
  targetPropertyId: `prop_${flag}`,
})

/** Quests below a chapter are sent by their code; players have a list of those that they completed. */
function questionOf(memberships: readonly ShortMembership[], completed: object = {}): MembershipQuestion {
  const properties = { code: 'string', title: 'string', level: 'int32', done: 'bool', seen: 'bool' }
  const project = buildProject({
    game: {
      types: { Chapter: { properties }, Quest: { properties }, Item: { properties } },
      masterData: {
        Chapters: { model: 'quest/QuestGroupModel', mount: 'Chapter', bindings: { name: 'Chapter.code' } },
        Quests: {
          model: 'quest/QuestModel',
          parent: 'Chapters.quests.0',
          mount: 'Quest',
          bindings: { name: 'Quest.code' },
        },
      },
      userData: {
        Done: {
          model: 'quest/CompletedQuestList',
          master: 'Chapters',
          projectionBindings: [
            {
              kind: 'keyProjection',
              parameterName: 'questGroupName',
              targetMountPath: mountPathOf('Chapter'),
              targetPropertyId: 'prop_title',
            },
            ...memberships.map(membership),
          ],
          ...completed,
        },
      },
    },
  })
  const bound = requirePackage(project, PackageId.trusted('game'))
  const resource = bound.pkg.userDataResources.get(UserDataResourceId.trusted('ud_Done'))
  if (resource === undefined) throw new Error('the fixture has the resource')
  return { bound, catalog, resource }
}

test.each<[string, ShortMembership, readonly string[]]>([
  ['the quests by their code', {}, []],
  ['the chapters by theirs', { type: 'Chapter' }, []],
  ['rows by a property that is not sent as their key', { key: 'title' }, ['targetKeyNotSent']],
  ['rows that no resource of the tree sends', { type: 'Item' }, ['unreachableChildResource']],
  ['a list that the model lacks', { list: 'gone' }, ['missingArrayParameter']],
  ['rows of a type that is gone', { type: 'Gone' }, ['unresolvedTargetMountPath']],
  ['a flag that is gone', { flag: 'gone' }, ['missingTargetProperty']],
  ['a text and a number', { flag: 'title', key: 'level' }, ['nonBoolTargetProperty', 'incompatibleElementType']],
  ['a key that is a list of its own', { key: 'gone' }, ['nonScalarTargetKey']],
])('a player’s list marks %s', (_, short, reasonCodes) => {
  const [evaluation] = Result.unwrap(evaluateArrayMemberships(questionOf([short]))).values()
  expect(evaluation).toEqual(reasonCodes.length === 0 ? { status: 'valid' } : { status: 'stale', reasons: reasonCodes })
})

test('generated code takes over the memberships that still hold, and says what it drops', () => {
  const routedOf = (...memberships: readonly ShortMembership[]) => {
    const question = questionOf(memberships)
    const routed = question.resource.projectionBindings.ofKind('arrayMembership')
    return evaluateRoutedArrayMemberships(question, routed)
  }
  expect(routedOf({}, { flag: 'gone' }, { key: 'title', flag: 'seen' })).toMatchObject({
    value: {
      kind: 'adopted',
      mappings: [{ targetPropertyId: 'prop_done' }],
      dropped: { issue: { kind: 'dropped', routedCount: 3, adoptedCount: 1, dropped: [{}, {}] } },
    },
  })
  expect(routedOf({ flag: 'gone' })).toMatchObject({ value: { kind: 'unwritten', issue: { kind: 'allStale' } } })
})

test.each<[string, ShortMembership, object, string]>([
  ['is written', {}, {}, 'written'],
  ['is refused when it no longer holds', { flag: 'gone' }, {}, 'refused'],
  ['is refused without a master', {}, { linkedMasterResourceId: undefined }, 'refused'],
  [
    'stays open where the catalog lacks the model',
    {},
    { location: { service: 'quest', modelName: 'Gone' } },
    'unchecked',
  ],
])('a membership %s', (_, short, completed, expected) => {
  const question = questionOf([short], completed)
  const [projection] = question.resource.projectionBindings.ofKind('arrayMembership')
  const checks = createResourceBindingWriteChecks(question)
  if (projection === undefined || checks.kind === 'failure' || checks.value === 'withoutCatalog') {
    throw new Error('the fixture has a membership that can be judged')
  }
  expect(checks.value.arrayMembership(projection)).toBe(expected)
})
