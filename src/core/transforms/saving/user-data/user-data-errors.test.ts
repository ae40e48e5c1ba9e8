/*
 * Checks which codes a resource for player data is refused with, and which findings are told
 * without refusing it. `questionOf` builds a small project around one resource from the parts a
 * case asks for, and `codesOf` reduces the mistakes to their codes. The small builders make stored
 * bindings of each kind. Most cases go through `userDataSaveErrors`, while the later ones call
 * `membershipErrors` or `assessStoredUserDataResource` directly. The last test shuffles and
 * shortens faulty resources and demands that no mistake appears that was not there before.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { addedTexts } from '#core/values/collections/occurrence-matching.ts'
import { PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { mountPathOf, type Stored } from '#fixtures/short-form/references.ts'
import type { ShortUserData } from '#fixtures/short-form/resources.ts'
import { membershipErrors } from './memberships.ts'
import { assessStoredUserDataResource } from './stored-assessment.ts'
import { userDataSaveErrors } from './user-data-errors.ts'

const userData = (type: string) => ({ type, bindingHint: 'userData' })

/**
 * `code` alone has no hint for player data and serves as the key of the master rows. The others
 * give each binding a fitting and an unfitting target: `name` is a text where a flag or a list is
 * needed, `owned` is a flag, and `scores` is a list of inline values.
 */
const properties = {
  code: 'string',
  name: userData('string'),
  owned: userData('bool'),
  counted: userData('int64'),
  scores: userData('inline Score[]'),
  partner: userData('ref Partner'),
}

/**
 * `asked` is spread last, so that a case replaces only the parts it names. An explicit `master:
 * undefined` therefore takes the link away instead of leaving the default `Counters`. `Missions`
 * exists only as master data of a model that does not match.
 */
function questionOf(asked: Partial<ShortUserData>) {
  const project = buildProject({
    game: {
      types: { Item: { properties }, Partner: {}, Score: { properties: { value: 'int64', title: 'string' } } },
      transforms: { gift: { parameters: { count: 'int64' } } },
      masterData: {
        Counters: { model: 'mission/CounterModel', mount: 'Item', bindings: { name: 'Item.code' } },
        Missions: { model: 'mission/Namespace', bindings: { name: 'static missions' } },
      },
      userData: { Asked: { model: 'mission/Counter', mount: 'Item', master: 'Counters', ...asked } },
    },
  })
  const bound = requirePackage(project, PackageId.trusted('game'))
  // The builder derives the id from the name under `userData`, so `Asked` is found as `ud_Asked`.
  const resource = bound.pkg.userDataResources.get(UserDataResourceId.trusted('ud_Asked'))
  if (resource === undefined) throw new Error('the fixture has the resource')
  return { bound, catalog, resource }
}

/**
 * Order and repetition are kept, so a case can tell one mistake from two of the same code.
 */
const codesOf = (asked: Partial<ShortUserData>): readonly string[] =>
  userDataSaveErrors(questionOf(asked)).map(({ error }) => {
    if (error.kind === 'masterLink') return error.finding.code
    if (error.kind === 'bindingError') return error.issue.code
    // A refusal that carries no code of its own is named by its kind, so that each mistake still
    // yields one text to compare.
    return 'code' in error.refusal ? error.refusal.code : error.refusal.kind
  })

/**
 * The builder names properties by the same `prop_` prefix, so `into('gone')` points at
 * `prop_gone`, which no type here has. That is how the cases make a dangling target.
 */
const into = (property: string, target = 'Item') => ({
  targetMountPath: mountPathOf(target),
  targetPropertyId: `prop_${property}`,
})
const keyProjection = (parameterName: string, property = 'name'): Stored => ({
  kind: 'keyProjection',
  parameterName,
  ...into(property),
})
/**
 * Each pair is a field of the record and then a property of `Score`. Without pairs the mappings
 * are empty, which is the unfinished list of one case below.
 */
const scores = (property: string, ...fields: readonly (readonly [string, string])[]): Stored => ({
  kind: 'modelArrayDecode',
  ...into(property),
  fieldMappings: fields.map(([fieldName, target]) => ({ fieldName, targetPropertyId: `prop_${target}` })),
})
/**
 * Selects one record by a single field and writes its `value` into one property of `Item`. The
 * selector's value is left unknown so that a case can pass a number where the catalog wants a
 * choice.
 */
const picked = (field: string, value: unknown, property = 'counted'): Stored => ({
  kind: 'elementProjection',
  targetMountPath: mountPathOf('Item'),
  entries: [
    {
      selectors: [{ fieldName: field, value }],
      projections: [{ fieldName: 'value', targetPropertyId: `prop_${property}` }],
    },
  ],
})
/**
 * Only the start of the format varies. The default fits what the catalog has for `counterId`;
 * another placeholder there makes the whole format differ, although its keys are still named the
 * same at the end.
 */
const partner = (key: string, target: string, format = '{region}'): Stored => ({
  kind: 'zuqRef',
  zuqFormat: `zuq:kvx:${format}:{ownerId}:mission:{namespaceName}:user:{userId}:counter:{counterName}`,
  keyMappings: [{ extractedKeyName: key, targetMountPath: mountPathOf(target), targetKeyPropertyId: 'id' }],
})

// Each row gives the fault in words, the parts that replace the defaults, and the exact codes in
// order. An empty list is a claim as well: the fitting resource, the fitting list and the list
// without fields must not be refused.
test.each<[string, Partial<ShortUserData>, readonly string[]]>([
  ['nothing wrong', { bindings: { name: 'Item.code' }, existencePropertyId: 'prop_owned' }, []],
  ['a record that the backend lacks', { model: 'mission/Gone' }, ['notFound']],
  ['no master data', { master: undefined }, ['masterLinkMissing']],
  ['master data of another model', { master: 'Missions' }, ['masterModelMismatch']],
  ['rows of a type that is gone', { mount: 'Gone' }, ['userDataBinding.existenceMountUnresolved']],
  ['a flag that is a text', { existencePropertyId: 'prop_name' }, ['existencePropertyNotBool']],
  ['a field that the record lacks', { bindings: { gone: 'Item.counted' } }, ['unknownProperty']],
  ['a key that is the player', { projectionBindings: [keyProjection('userId')] }, ['userDataBinding.keyIsCurrentUser']],
  [
    'a key that is read back twice, once into a property that is gone',
    { projectionBindings: [keyProjection('name'), keyProjection('name', 'gone')] },
    ['invalidBindingStructure', 'userDataBinding.targetPropertyNotFound'],
  ],
  ['records in a list', { bindings: { values: scores('scores', ['value', 'value']) } }, []],
  [
    'records in a text',
    { bindings: { values: scores('name', ['value', 'value']) } },
    ['userDataBinding.targetNotInlineList'],
  ],
  [
    'a field and a property that are gone',
    { bindings: { values: scores('scores', ['gone', 'value'], ['value', 'gone']) } },
    ['userDataBinding.parameterNotInSchema', 'userDataBinding.targetPropertyNotFound'],
  ],
  ['a list without fields, which is merely unfinished', { bindings: { values: scores('scores') } }, []],
  ['one record of a list', { bindings: { values: picked('resetType', 'daily') } }, []],
  [
    'a record that is found by a field that is gone',
    { bindings: { values: picked('gone', 1) } },
    ['userDataBinding.parameterNotInSchema'],
  ],
  [
    'a record that is found by a number in place of a choice',
    { bindings: { values: picked('resetType', 5) } },
    ['valueTypeMismatch'],
  ],
  [
    'one record into a property that is gone',
    { bindings: { values: picked('resetType', 'daily', 'gone') } },
    ['userDataBinding.targetPropertyNotFound'],
  ],
])('player data with %s', (_, asked, expected) => {
  expect(codesOf(asked)).toEqual(expected)
})

test('a wrong value stands at its own entry of several', () => {
  // The entries of two bindings are joined into one. The first is right and the second has the
  // number 5 for `resetType`, so the mistake has to name index 1.
  const entries = [picked('resetType', 'daily'), picked('resetType', 5, 'name')].flatMap((binding) => binding.entries)
  const question = questionOf({ bindings: { values: { ...picked('resetType', 'daily'), entries } } })
  // `toMatchObject` compares the length of arrays too, so this also says that the right entry adds
  // no mistake.
  expect(userDataSaveErrors(question)).toMatchObject([{ error: { issue: { parameterName: 'values[1].resetType' } } }])
})

test('names of resources are judged by format, key and rows', () => {
  // `unknownProperty` is dropped because these cases are about the format, the key and the rows
  // only, and the field itself is judged elsewhere.
  const codes = (binding: Stored) =>
    codesOf({ bindings: { counterId: binding } }).filter((code) => code !== 'unknownProperty')
  // This pins the premise of the cases below: the catalog has a format for `counterId`, and
  // `counterName` is one of its keys. If the catalog changes, the test fails here with a plain
  // reason.
  const model = catalog.getModelFor(questionOf({}).resource.location)
  const format = model?.getProperty('counterId')?.zuqFormat
  expect(format?.keys.map(({ name }) => name)).toContain('counterName')
  expect(codes(partner('counterName', 'Partner'))).toEqual([])
  expect(codes(partner('gone', 'Partner'))).toEqual(['zuqFieldMount.unknownZuqKeyName'])
  expect(codes(partner('counterName', 'Item'))).toEqual(['zuqRef.keyMappingRejected'])
  // Only the format is named, because a format that does not match ends the check of the field
  // before its keys are compared, and the mapping into `Partner` is fine by itself.
  expect(codes(partner('counterName', 'Partner', '{place}'))).toEqual(['zuqRef.zuqFormatMismatch'])
})

/**
 * A list of names in the record sets a flag on the rows whose key property holds one of them:
 * `key` is the property to compare, `flag` the one to set.
 */
const marked = (key: string, flag: string): Stored => ({
  kind: 'arrayMembership',
  parameterName: 'completeQuestNames',
  targetMountPath: mountPathOf('Quest'),
  targetKeyPropertyId: `prop_${key}`,
  targetPropertyId: `prop_${flag}`,
})

// Two bindings write `done` and give one `duplicateTarget`; three read the list by `code` and give
// two `duplicateSource`. A repeat thus counts from the second use on, and the first is not blamed.
// `gone` is a property that `Quest` lacks.
test('lists that mark rows are judged one by one, also where they repeat each other', () => {
  const project = buildProject({
    game: {
      types: { Quest: { properties: { code: 'string', title: 'string', done: 'bool', seen: 'bool' } } },
      masterData: {
        Chapters: { model: 'quest/QuestGroupModel', bindings: { name: 'static first' } },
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
            marked('code', 'done'),
            marked('title', 'done'),
            marked('code', 'seen'),
            marked('code', 'gone'),
          ],
        },
      },
    },
  })
  const bound = requirePackage(project, PackageId.trusted('game'))
  const [resource] = bound.pkg.userDataResources
  if (resource === undefined) throw new Error('the fixture has the resource')
  // `membershipErrors` is asked alone, so that mistakes from the other checks cannot mix in. An
  // error of another form becomes `false` here and makes the comparison fail rather than vanish.
  const codes = membershipErrors({ resource, bound, catalog }).map(
    ({ error }) => error.kind === 'validationRefused' && 'code' in error.refusal && error.refusal.code,
  )
  expect(codes).toEqual(['duplicateTarget', 'staleMapping', 'duplicateSource', 'duplicateSource', 'staleMapping'])
})

test('an empty key is told, and refuses nothing', () => {
  // The text between the quotes is empty, so the required `name` has a binding but no value. That
  // belongs to the unfinished work, which is told as a warning.
  const { refusals, unfinished } = assessStoredUserDataResource(questionOf({ bindings: { name: 'static ""' } }))
  expect(refusals).toEqual([])
  expect(unfinished.warnings).toMatchObject([{ code: 'emptyRequiredPropertyValue', parameterName: 'name' }])
})

test('a transform that is gone is told, and refuses nothing', () => {
  // The project has only the transform `gift`, so this id leads nowhere. The warning has to name
  // the parameter and the position of the entry, here 0.
  const target = { kind: 'selected', transformPackageId: 'game', transformId: 'at_gone' }
  const values = { kind: 'transformDecode', ...into('scores'), entries: [{ target, arguments: [] }] }
  const { unfinished } = assessStoredUserDataResource(questionOf({ bindings: { values } }))
  expect(unfinished.warnings).toMatchObject([{ code: 'transformNotFound', parameterName: 'values', entryIndex: 0 }])
})

test('a type that does not fit is told, and refuses nothing', () => {
  // The record's `value` goes into `title`, which is a string, while `Score` has an int64 property
  // for it. Both ends exist, so only the types disagree.
  const question = questionOf({ bindings: { values: scores('scores', ['value', 'title']) } })
  const { types, refusals } = assessStoredUserDataResource(question)
  expect(refusals).toEqual([])
  // The outer code stands for the list as a whole; the inner cause leads to the one property that
  // does not fit.
  expect(types.errors).toMatchObject([
    {
      code: 'decodeElementTypeIncompatible',
      cause: { code: 'userDataBinding.decodeTargetIncompatible', cause: { target: { propertyName: 'title' } } },
    },
  ])
})

/**
 * Several choices share a name, such as the three for `values`, so the generator decides which
 * fault a parameter has. Right bindings are among them, since `name` from `Item.code` is the
 * default of the fixture.
 */
const FAULTY_BINDINGS: readonly (readonly [string, string | Stored])[] = [
  ['name', 'Item.code'],
  ['name', 'static fights'],
  ['gone', 'Item.counted'],
  ['userId', 'Item.code'],
  ['values', scores('scores', ['value', 'value'], ['gone', 'gone'])],
  ['values', scores('name', ['value', 'value'])],
  ['values', picked('resetType', 5)],
  ['values', picked('gone', 1, 'gone')],
  ['counterId', partner('gone', 'Partner')],
]
/**
 * These may be drawn repeatedly, which makes repeated keys part of the search. The last one points
 * at `Quest`, a type that this project does not have.
 */
const FAULTY_PROJECTIONS: readonly Stored[] = [
  keyProjection('name'),
  keyProjection('name', 'gone'),
  keyProjection('userId'),
  keyProjection('gone'),
  marked('code', 'done'),
]

test('player data gets no new mistake when its parts change places, or one is taken away', () => {
  // Bindings are unique by name because they become an object below, where a second entry of the
  // same name would silently replace the first.
  const faulty = fc.record({
    bindings: fc.uniqueArray(fc.constantFrom(...FAULTY_BINDINGS), { selector: ([name]) => name }),
    projections: fc.array(fc.constantFrom(...FAULTY_PROJECTIONS), { maxLength: 4 }),
  })
  type Parts = typeof faulty extends fc.Arbitrary<infer Value> ? Value : never
  // Mistakes are compared by `about`, the text that says what each one concerns, and not by their
  // position or wording.
  const mistakesOf = ({ bindings, projections }: Parts) =>
    userDataSaveErrors(questionOf({ bindings: Object.fromEntries(bindings), projectionBindings: projections })).map(
      ({ about }) => about,
    )
  // There are at most five bindings and four projections, so the position 5 takes nothing away and
  // leaves that edit equal to the start.
  fc.assert(
    fc.property(faulty, fc.nat(5), (before, at) => {
      const stored = mistakesOf(before)
      const { bindings, projections } = before
      // `name` is kept when a binding is taken away, so the rule is not claimed for its loss. The
      // reversal covers bindings and projections together, while the removals touch one list at a
      // time.
      const edits: readonly Parts[] = [
        { bindings: bindings.toReversed(), projections: projections.toReversed() },
        { bindings: bindings.filter(([name], index) => name === 'name' || index !== at), projections },
        { bindings, projections: projections.filter((_, index) => index !== at) },
      ]
      for (const edited of edits) expect(addedTexts(stored, mistakesOf(edited))).toEqual([])
    }),
  )
})
