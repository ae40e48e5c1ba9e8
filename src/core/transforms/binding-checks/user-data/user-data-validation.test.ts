/*
 * Takes the bindings of a player's data through both steps of the validation, preparing and then
 * validating, and compares the findings as text made of code and parameter name. The first table
 * uses a small model built to reach the rules on fixed, conditional and nested fields. The second
 * uses another fixture catalog for values that go to the constructors of loaders.
 */
import { expect, test } from 'vitest'
import type { Catalog } from '#core/catalog/catalog.ts'
import { Result } from '#core/values/result.ts'
import { storedKey, storedModel, storedProperty } from '#fixtures/catalog-models.ts'
import { catalogOfFiles } from '#fixtures/catalog-of-files.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import type { ShortBindings } from '#fixtures/short-form/resources.ts'
import { smallCatalogFiles } from '#fixtures/small-catalog.ts'
import { prepareUserDataModelBindings, validatePreparedUserDataModelBindings } from './user-data-validation.ts'

/**
 * `slot` is a key and required without condition, `limit` is required only while `kind` is
 * `limited`, and `price` holds a plain number beside another object. These differences decide what
 * the rows below expect.
 */
const files = smallCatalogFiles({
  'quest/models.json': {
    Namespace: storedModel({ name: 'string' }),
    QuestModel: storedModel({ name: 'string' }),
    Price: storedModel({ amount: 'int32', detail: 'quest::Detail' }),
    Detail: storedModel({ text: 'string' }),
    Progress: storedModel(
      {
        slot: storedProperty('int32', { required: true }),
        kind: 'string',
        limit: storedProperty('int32', { required: true, condition: '{kind} == "limited"' }),
        price: 'quest::Price',
      },
      { isUserData: true, parent: 'User', keys: [storedKey('slot', 'int32')] },
    ),
  },
})
const questCatalog = catalogOfFiles((path) => files[path])

/**
 * The type `Quest` is there so that a row can name `Quest.count` as the source of a binding.
 */
const resourceWith = (bindings: ShortBindings, model: string) => {
  const [pkg] = buildProject({
    game: { types: { Quest: { properties: { count: 'int32' } } }, userData: { Data: { model, bindings } } },
  })
  const [resource] = pkg?.userDataResources.toArray() ?? []
  if (resource === undefined) throw new Error('the fixture has no resource')
  return resource
}

function judge(catalog: Catalog, model: string, bindings: ShortBindings) {
  const { location, declaredBindings } = resourceWith(bindings, model)
  const prepared = Result.unwrap(prepareUserDataModelBindings({ catalog, location, declaredBindings }))
  const { schema, loaderLiterals } = validatePreparedUserDataModelBindings(prepared, catalog)
  // Findings on the schema come before those on loaders, and errors before warnings within each; a
  // row with several findings would have to follow that order.
  return [schema, loaderLiterals].flatMap(({ errors, warnings }) =>
    [...errors, ...warnings].map((finding) => {
      // A finding without a parameter keeps its code and a space after it.
      const name = 'parameterName' in finding ? finding.parameterName : ''
      return `${'code' in finding ? finding.code : finding.kind} ${name}`
    }),
  )
}

// The first row passes although `slot` is required, as a missing field is reported only when a
// condition asks for it. `slot` and `Slot` count as one field, and the second spelling is the one
// named. A field that is skipped as a whole may still have a part that is read.
test.each<[string, ShortBindings, string[]]>([
  ['nothing', {}, []],
  ['a wrong fixed key', { slot: 'static five' }, ['valueTypeMismatch slot']],
  ['a value that asks for another one', { kind: 'static limited' }, ['requiredPropertyMissing limit']],
  ['a field that the model lacks', { gone: 'Quest.count' }, ['unknownProperty gone']],
  ['a part of a field read into a property', { 'price.amount': 'Quest.count' }, []],
  ['a part of a field fixed', { 'price.amount': 'static 5' }, ['unsupportedBindingKind price.amount']],
  ['a part of a field that holds an object', { 'price.detail': 'static 5' }, ['targetNotBindable price.detail']],
  ['a field twice', { slot: 'Quest.count', Slot: 'Quest.count' }, ['duplicateBinding Slot']],
  ['a field and a part of it', { price: { kind: 'skip' }, 'price.amount': 'Quest.count' }, []],
])('the data of a player with %s', (_, bindings, expected) => {
  expect(judge(questCatalog, 'quest/Progress', bindings)).toEqual(expected)
})

// The first two rows give the same argument a value that fits and one that does not. The last one
// reaches the judgement `undefaulted`, which ends in a warning and not in an error.
test.each<[string, ShortBindings, string[]]>([
  ['that it takes', { withProfile: 'static true' }, []],
  ['of another type', { withProfile: 'static yes' }, ['loaderConstructorLiteralInvalid withProfile']],
  ['that no loader defaults', { targetUserId: 'static u1' }, ['loaderConstructorLiteralIgnored targetUserId']],
])('a value for a loader %s is judged', (_, bindings, expected) => {
  expect(judge(realCatalog, 'friend/FollowUser', bindings)).toEqual(expected)
})
