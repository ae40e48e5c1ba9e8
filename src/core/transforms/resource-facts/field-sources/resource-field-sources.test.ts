/*
 * Checks how the bindings of one resource turn into field sources, which fields are mended in the
 * resource, and which member bindings are judged with the rows. Nearly all cases build a small
 * project around the `Quests` resource, vary its bindings, and ask for the result through
 * `questionOf`. The catalog is shared by all tests, which also matters for the cache test, because
 * the catalog is part of the cache key.
 */
import { expect, test } from 'vitest'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { ResourceQuestion } from '#core/transforms/binding-checks/resources/resource-facts.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { storedKey, storedModel, storedProperty } from '#fixtures/catalog-models.ts'
import { catalogOfFiles } from '#fixtures/catalog-of-files.ts'
import { areHeld } from '#fixtures/collect-garbage.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { smallCatalogFiles } from '#fixtures/small-catalog.ts'
import type { FieldSource } from './field-source.ts'
import { checksDraftModelRowMember } from './model-row-members.ts'
import { ResourceFieldSources } from './resource-field-sources.ts'

const namespaceKey = storedKey('namespaceName', 'string', 'name')
/**
 * `goal` leads through `place` to `zone` for nested members, `rewards` is a list, and `counterId`
 * is a resource name put together from keys. The cases bind only `{counterName}` of it, so its
 * other editable keys have to be fixed without a binding of their own, or the fully fixed case
 * would fail.
 */
const files = smallCatalogFiles({
  'quest/models.json': {
    Namespace: storedModel({ name: 'string' }, { keys: [namespaceKey] }),
    QuestModel: storedModel(
      {
        name: 'string',
        metadata: 'string',
        goal: 'quest::Goal',
        rewards: '[]quest::Reward',
        entry: 'transaction::ConsumeAction',
        counterId: storedProperty('zuq::quest::CounterModel', {
          zuqFormat: 'zuq:kvx:{region}:{ownerId}:quest:{namespaceName}:counter:{counterName}',
        }),
      },
      { parent: 'Namespace', parentKeys: [namespaceKey], keys: [storedKey('questName', 'string', 'name')] },
    ),
    Goal: storedModel({ title: 'string', place: 'quest::Place' }),
    Place: storedModel({ zone: 'string' }),
    Reward: storedModel({ count: 'int32' }),
    CounterModel: storedModel({ name: 'string' }),
  },
  'quest/masterData.json': {
    hasMasterData: true,
    type: 'CurrentQuestMaster',
    format: {
      version: '2026-11-20',
      elements: [{ name: 'quests', type: 'quest::QuestModel', minimumItems: 0, maximumItems: 100, children: [] }],
    },
  },
})
const catalog = catalogOfFiles((path) => files[path])

/**
 * `quest` is spread last, so it can also take defaults away: `parent: undefined` removes the
 * parent. `more` works on the whole package in the same way, and a `types` or `masterData` in it
 * would replace the one here.
 */
const quests = (quest: object, more: ShortPackage = {}): Project =>
  buildProject({
    game: {
      types: {
        Quest: { key: ['code'], properties: { code: 'string', zone: 'string', clears: 'int32' } },
        Area: { properties: { zone: 'string' } },
      },
      masterData: {
        Main: { model: 'quest/Namespace', bindings: { name: 'static main' } },
        Quests: { model: 'quest/QuestModel', parent: 'Main', mount: 'Quest', ...quest },
      },
      ...more,
    },
  })

function questionOf(project: Project): ResourceQuestion {
  const { pkg } = requirePackage(project, PackageId.trusted('game'))
  const resource = pkg.masterDataResources.get(MasterDataResourceId.trusted('md_Quests'))
  if (resource === undefined) throw new Error('the fixture has no quests')
  return { catalog, pkg, project, resource }
}

const sourcesOf = (quest: object) => ResourceFieldSources.of(questionOf(quests(quest)))

/** Objects without their model, whose text says all. */
const plain = (source: FieldSource | undefined): unknown =>
  source?.kind === 'object'
    ? Object.fromEntries(Array.from(source.fields, ([name, member]) => [name, plain(member)]))
    : source

const unbound = { kind: 'noValue', bound: false }

// The third column holds the bindings of `Quests`, which is mounted on `Quest`. `Area.zone`
// therefore reads other rows and counts as bound without a value. The two `unknown` results for
// `counterId` arise differently: with `Quest.code` the key varies by row, while with a skipped key
// the resource name check gives no answer and the source found for the members stays.
test.each<[string, string, object, unknown]>([
  ['fixed', 'name', { name: 'static first' }, { kind: 'static', value: 'first' }],
  ['read from the id of the row', 'name', { name: 'Quest.id' }, { kind: 'rowId' }],
  [
    'read from the row',
    'name',
    { name: 'Quest.code' },
    { kind: 'rowProperty', propertyId: 'prop_code', cell: 'authored' },
  ],
  ['read from other rows', 'name', { name: 'Area.zone' }, { kind: 'noValue', bound: true }],
  ['left out', 'name', { name: { kind: 'skip' } }, unbound],
  ['unbound', 'name', {}, unbound],
  ['filled by resources below', 'rewards', {}, { kind: 'childElements' }],
  [
    'bound member by member',
    'goal',
    { 'goal.title': 'static win', 'goal.place.zone': 'Quest.zone' },
    {
      title: { kind: 'static', value: 'win' },
      place: { zone: { kind: 'rowProperty', propertyId: 'prop_zone', cell: 'authored' } },
    },
  ],
  ['a list that is bound by element', 'rewards', { 'rewards[0].count': 'static 1' }, { kind: 'unknown' }],
  ['the key of the row, written by the deployment', 'metadata', { metadata: 'static ' }, { kind: 'assembledByDeploy' }],
  ['written in place of the key of the row', 'metadata', { metadata: 'static x' }, { kind: 'static', value: 'x' }],
  [
    'a resource name with all keys fixed',
    'counterId',
    { 'counterId.{counterName}': 'static wins' },
    { kind: 'assembledByDeploy' },
  ],
  [
    'a resource name with a key from the row',
    'counterId',
    { 'counterId.{counterName}': 'Quest.code' },
    { kind: 'unknown' },
  ],
  [
    'a resource name without one key',
    'counterId',
    { 'counterId.{counterName}': { kind: 'skip' } },
    { kind: 'unknown' },
  ],
])('a field is %s', (_, field, bindings, expected) => {
  expect(plain(sourcesOf({ bindings })?.fields.get(KvxPropertyName.trusted(field)))).toEqual(expected)
})

test('an action chosen for a field gives it a value that only rows show', () => {
  // No binding is declared for `entry`. Only the program of the chosen action keeps it from being
  // reported as unbound or as filled by child elements.
  const sources = sourcesOf({ groups: { entry: { action: 'KvxShop:Pay' } } })
  expect(sources?.fields.get(KvxPropertyName.trusted('entry'))).toEqual({ kind: 'unknown' })
})

test('a field that is the same for every row is mended in the resource', () => {
  const sources = sourcesOf({ bindings: { name: 'static first', 'goal.title': 'Quest.zone' } })
  // `metadata` has no binding, yet it is `perRow`, because the deployment assembles it and that
  // kind falls to the default. For `goal` the one member read from `Quest.zone` decides, though
  // `place` is unbound.
  const fills = ['name', 'metadata', 'goal'].map((field) =>
    ResourceFieldSources.fillOf(sources, KvxPropertyName.trusted(field)),
  )
  expect(fills).toEqual(['sameForEveryRow', 'perRow', 'perRow'])
})

/** The fields before and after an edit of rows, and the project before it. */
function editedRows() {
  const before = questionOf(quests({}))
  // The second project serves only as a source of rows. They are put into the first package, so
  // that the edit keeps the structure and the resource object by which the fields are cached;
  // comparing two separately built projects would prove nothing.
  const { authoredInstances } = questionOf(quests({}, { rows: { Quest: { first: { code: 'first' } } } })).pkg
  const revision = Result.unwrap(before.project.forPackageRevision(before.pkg.withFields({ authoredInstances })))
  const after = { ...before, ...revision }
  const fields = [before, after].map((question) => ResourceFieldSources.of(question)?.fields)
  // The earlier project leaves this function only as a weak reference. Returning `before` itself
  // would keep it alive and the test below could not pass.
  return { fields, after, earlier: new WeakRef(before.project) }
}

test('the fields are kept when only rows change, but not the earlier rows', async () => {
  const { fields, after, earlier } = editedRows()
  expect(fields[1]).toBe(fields[0])
  // Collection happens at no fixed moment, hence the polling. The fields are still held here, so
  // this also shows that they do not hold the project they were computed from.
  await expect.poll(() => areHeld([earlier])).toEqual([false])
  expect(ResourceFieldSources.of(after)?.fields).toBe(fields[0])
})

test.each<[string, string, object, boolean]>([
  ['a member read from the row', 'goal.title', {}, true],
  ['a member two objects deep', 'goal.place.zone', {}, true],
  ['a field of the model itself', 'name', {}, false],
  ['a member of an object that is bound whole', 'goal.title', { goal: 'static {}' }, false],
  ['a member that the model lacks', 'goal.reward', {}, false],
  ['a member of a list', 'rewards[0].count', {}, false],
])('values are judged with the rows: %s', (_, parameterName, others, expected) => {
  const question = questionOf(quests({ bindings: { [parameterName]: 'Quest.zone', ...others } }))
  const bindings: readonly RuntimeValueBinding[] = question.resource.declaredBindings.toArray()
  const names = bindings.map((binding) => binding.parameterName)
  // The binding under test is declared first, and the others only add names. With a slice, a
  // missing binding gives an empty list and fails the comparison.
  expect(bindings.slice(0, 1).map((binding) => checksDraftModelRowMember(question, binding, names))).toEqual([expected])
})

// `Quest` is still mounted and the binding still reads its row, so only the missing parent can
// make the answer false. The empty list of names rules out that another binding takes the object.
// A missing binding would give undefined, which is not false either.
test('values of rows that have no place in the backend are not judged with them', () => {
  const question = questionOf(quests({ parent: undefined, bindings: { 'goal.title': 'Quest.zone' } }))
  const [binding] = question.resource.declaredBindings
  expect(binding && checksDraftModelRowMember(question, binding, [])).toBe(false)
})
