/*
 * Checks against one small project and the real catalog what the rows offer to player data, first
 * by each kind of target and then for whole fields. The project is built once when the module
 * loads, and the tests share it without changing it. The lookup helpers fail at once when a
 * resource, its rows or its model is missing, so a broken fixture does not pass for an empty
 * offer.
 */
import { expect, test } from 'vitest'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { COMPLETED_QUESTS } from '#fixtures/player-data-project.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { mountPathOf } from '#fixtures/short-form/references.ts'
import { decodedLists } from './decode-targets.ts'
import { keyProjectionTargets } from './key-projections.ts'
import { membershipTargets } from './membership-targets.ts'
import { canBeRead, playerFields } from './player-fields.ts'
import { collectExistenceCandidates, playerRowsOf, propertiesTaking } from './player-rows.ts'
import { keysInRecord } from './record-keys.ts'
import { zuqKeyTargets } from './zuq-ref-targets.ts'

/**
 * Properties with this hint come first among the changeable ones. Those given as a bare type, such
 * as `seen: 'bool'`, are changeable too, but follow them.
 */
const ofPlayers = (type: string) => ({ type, bindingHint: 'userData' })
/**
 * Properties with this hint are filtered out of the rows' changeable properties, which is why
 * `rated` is missing from the expected flags although it is a bool.
 */
const sent = (type: string) => ({ type, bindingHint: 'masterData' })

const { bound, userData } = (() => {
  const project = buildProject({
    game: {
      types: {
        Chapter: { properties: { title: sent('string') } },
        Quest: { properties: { done: ofPlayers('bool'), seen: 'bool', rated: sent('bool'), code: 'string' } },
        Reward: { properties: { item: 'string', parts: 'inline Reward[]' } },
        Player: {
          properties: {
            note: 'string',
            seed: ofPlayers('int64'),
            level: ofPlayers('int32'),
            quest: ofPlayers('ref Quest'),
            rewards: ofPlayers('inline Reward[]'),
            plays: ofPlayers('bool'),
          },
        },
      },
      masterData: {
        Quests: { model: 'quest/Namespace', bindings: { name: 'static quests' } },
        Chapters: {
          model: 'quest/QuestGroupModel',
          parent: 'Quests',
          mount: 'Chapter',
          bindings: { name: 'Chapter.id' },
        },
        Steps: {
          model: 'quest/QuestModel',
          parent: 'Chapters.quests.0',
          mount: 'Quest',
          bindings: { name: 'Quest.id' },
        },
      },
      userData: {
        Completed: COMPLETED_QUESTS,
        Progress: { model: 'quest/Progress', master: 'Steps', mount: 'Player' },
        Flag: { model: 'quest/Progress', master: 'Steps' },
      },
    },
  })
  const game = requirePackage(project, PackageId.trusted('game'))
  // The id of a resource is its name in the fixture with `ud_` in front: `Flag` is found as
  // `ud_Flag`.
  const find = (name: string) =>
    game.pkg.userDataResources.get(UserDataResourceId.trusted(`ud_${name}`)) ?? expect.fail(name)
  return { bound: game, userData: find }
})()

const rowsOf = (name: string) => playerRowsOf(userData(name), bound) ?? expect.fail(`${name} has rows`)
const names = (properties: readonly DomainTypeProperty[]) => properties.map(({ name }) => name)
const modelOf = (name: string) => catalog.getModelFor(userData(name).location) ?? expect.fail('The model exists')

test('the values of players go into properties of their type, never into what master data delivers', () => {
  const taking = (primitiveType: 'int64' | 'bool') =>
    names(propertiesTaking({ kind: 'primitive', primitiveType }, rowsOf('Progress').properties))
  // `level` is an int32 and cannot take an int64, so `seed` alone is left.
  expect(taking('int64')).toEqual(['seed'])
  // `Flag` declares no mount of its own. Its rows are those of `Quest`, where its master data
  // `Steps` is mounted.
  expect(names(collectExistenceCandidates(userData('Flag'), rowsOf('Flag'), bound))).toEqual(['done', 'seen'])
  const listed = { ...userData('Completed'), ownMountPath: rowsOf('Flag').mountPath }
  // The list of `Completed` already sets `done`, so that flag can no longer tell whether the data
  // exists.
  expect(names(collectExistenceCandidates(listed, rowsOf('Flag'), bound))).toEqual(['seen'])
})

test('a list marks rows below its master data, by the key under which they are sent', () => {
  const question = { bound, catalog, resource: userData('Completed') }
  const offered = membershipTargets(question, KvxPropertyName.trusted('completeQuestNames'))
  // Matching an array also compares its length, so a third offer would fail the test.
  expect(offered).toMatchObject([
    { typeName: 'Quest', property: { name: 'done' }, projection: { targetKeyPropertyId: 'id' } },
    { typeName: 'Quest', property: { name: 'seen' }, projection: { targetKeyPropertyId: 'id' } },
  ])
})

test('records go into lists of records, and names into texts and references', () => {
  // The rest is taken apart as well, to prove that `rewards` is the only list offered.
  const [list, ...others] = decodedLists(rowsOf('Progress'), bound)
  expect(others).toEqual([])
  expect(list?.property.name).toBe('rewards')
  expect(names(list?.elementProperties ?? [])).toContain('item')
  // `parts` is itself a list of `Reward`, and is not offered as a property of an element.
  expect(names(list?.elementProperties ?? [])).not.toContain('parts')
  // The property that takes the name is `quest` on `Player`, but the target points to the `id` of
  // the `Quest` rows to which it refers.
  expect(zuqKeyTargets(rowsOf('Progress'), bound)).toMatchObject([
    { property: { name: 'quest' }, target: { targetMountPath: mountPathOf('Quest'), targetKeyPropertyId: 'id' } },
  ])
})

test('keys of a record are its own fields, and some can be written back', () => {
  const keysOf = (service: string, model: string) => {
    // The cast lets plain strings pass where the catalog wants its own name types.
    const found = catalog.getModelFor({ service, modelName: model } as never) ?? expect.fail(model)
    return keysInRecord(found).map(({ externalName }) => externalName)
  }
  expect(keysOf('limit', 'Counter')).toEqual(['limitName', 'counterName'])
  // A model can have no key to offer, and the answer is then an empty list.
  expect(keysOf('adReward', 'Point')).toEqual([])
  expect(keysOf('enhance', 'Progress')).toEqual([])
  const targets = keyProjectionTargets(KvxPropertyName.trusted('transactionId'), {
    model: modelOf('Progress'),
    catalog,
    rows: rowsOf('Progress'),
  })
  // `note` is the only text on `Player`; the numbers, the flag, the reference and the list are not
  // offered.
  expect(names(targets)).toEqual(['note'])
})

test('each field of a record is offered what the rows take of it', () => {
  const fields = playerFields({ bound, catalog, resource: userData('Progress') }, modelOf('Progress'))
  // Path, kind and readability are joined into one text, so the order of the model is checked with
  // them. `progressId` names the record's own model and gets no targets, hence `false`.
  // `randomSeed` is readable through `seed`, and both reward fields are offered the same list.
  expect(fields.map((field) => `${field.path} ${field.kind} ${canBeRead(field)}`)).toEqual([
    'progressId name false',
    'transactionId key true',
    'questModelId name true',
    'randomSeed value true',
    'rewards records true',
    'failedRewards records true',
  ])
})
