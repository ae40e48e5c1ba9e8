/*
 * Takes a stored transform from the fixture through restoring, writing back, renaming and the
 * collection's edits. `restored` is built once while the module loads and the tests share it, so
 * they depend on the fixture being restorable. Cases are made by spreading changes over `grant` or
 * `restored`, which leaves the shared objects as they were for the next test.
 */
import { expect, test } from 'vitest'
import { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import { ActionTransformName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { STORED_TRANSFORM as grant } from '#fixtures/stored-transform.ts'
import { ActionTransform, ActionTransformCollection, restoreActionTransform } from './action-transform.ts'

const {
  importedResourceRefs: [item],
} = grant

const restored = Result.unwrap(restoreActionTransform(grant))

test('a transform survives being stored, to the letter', () => {
  // Comparing text rather than objects makes the order of keys count too, which `toEqual` would
  // ignore.
  expect(JSON.stringify(ActionTransform.toSnapshotDto(restored))).toBe(JSON.stringify(grant))
  const { importedResourceRefs, ...withoutImports } = grant
  const plain = Result.unwrap(restoreActionTransform(withoutImports))
  // An absent import list is restored as an empty one and has to be left out again, not written as
  // `[]`.
  expect(JSON.stringify(ActionTransform.toSnapshotDto(plain))).toBe(JSON.stringify(withoutImports))
})

test('a resource is imported once', () => {
  // The second entry is a copy, so it goes away only if references are compared by content and not
  // by identity.
  const doubled = Result.unwrap(restoreActionTransform({ ...grant, importedResourceRefs: [item, { ...item }] }))
  expect(doubled.importedResourceRefs).toEqual([item])
})

const parameter = {
  name: 'count',
  description: '',
  type: { kind: 'primitive', primitiveType: 'int32' },
  required: true,
}
const delegation = (source: object) => ({
  kind: 'delegation',
  invocation: { target: { kind: 'unselected' }, arguments: [{ parameterName: 'a', source }] },
})
const mapping = (more: object) => ({ kind: 'direct', parameterMappings: [more], conditions: [] })

// A row gives a change, the path to the refused value and what was expected there; numbers in a
// path are positions in lists.
test.each([
  ['an unknown field', { more: 1 }, ['more'], 'no such field'],
  ['another category', { category: 'buy' }, ['category'], 'verify, consume or acquire'],
  [
    'a fifth field of a parameter',
    { parameters: [{ ...parameter, hint: 1 }] },
    ['parameters', 0, 'hint'],
    'no such field',
  ],
  [
    'no description',
    { parameters: [{ ...parameter, description: undefined }] },
    ['parameters', 0, 'description'],
    'text',
  ],
  [
    'a parameter of localized text',
    { parameters: [{ ...parameter, type: { kind: 'localizedString' } }] },
    ['parameters', 0, 'type', 'kind'],
    'transform parameter type kind',
  ],
  ['another output', { outputs: [{ kind: 'loop' }] }, ['outputs', 0, 'kind'], 'direct or delegation'],
  [
    'a value beside the source parameter',
    { outputs: [delegation({ kind: 'parameter', value: 1 })] },
    ['outputs', 0, 'invocation', 'arguments', 0, 'source', 'value'],
    'no such field',
  ],
  [
    'another argument source',
    { outputs: [delegation({ kind: 'placeholder', value: '' })] },
    ['outputs', 0, 'invocation', 'arguments', 0, 'source', 'kind'],
    'delegation argument source kind',
  ],
  [
    'a value in a resource key',
    { outputs: [mapping({ kind: 'resourceKey', parameterName: 'id', value: 1 })] },
    ['outputs', 0, 'parameterMappings', 0, 'value'],
    'no such field',
  ],
  [
    'another operator',
    {
      outputs: [
        { ...mapping({}), parameterMappings: [], conditions: [{ sourceParameter: 'a', operator: 'in', value: 1 }] },
      ],
    },
    ['outputs', 0, 'conditions', 0, 'operator'],
    'condition operator',
  ],
])('a stored transform is refused for %s', (_, change, path, expected) => {
  // The spread is shallow: a change replaces the whole top-level field, so `parameters` then holds
  // just the spoiled one, at position 0.
  expect(restoreActionTransform({ ...grant, ...change })).toMatchObject({
    kind: 'failure',
    error: { path, problem: { kind: 'invalidField', expected } },
  })
})

test('a static mapping needs a value, which may be null', () => {
  // The key is absent here, so `restoreMapping` hands undefined to `StaticValue.normalize`. Null
  // is a value of its own, the one that `undecidedValueOf` gives to a number field.
  const withoutValue = { outputs: [mapping({ kind: 'static', parameterName: 'id' })] }
  expect(restoreActionTransform({ ...grant, ...withoutValue })).toMatchObject({
    error: { path: ['outputs', 0, 'parameterMappings', 0, 'value'], problem: { reason: 'unsupportedType' } },
  })
})

test('a new package id reaches every reference, and without one the transform stays the same object', () => {
  const [base, store] = [PackageId.trusted('base'), PackageId.trusted('store')]
  const text = JSON.stringify(ActionTransform.toSnapshotDto(ActionTransform.renamePackageId(restored, base, store)))
  // The quotes in the pattern limit the replacement to strings that are exactly `base`, so a name
  // that merely contains it has to stay.
  expect(text).toBe(JSON.stringify(grant).replaceAll('"base"', '"store"'))
  // No reference belongs to `store`, so the rename must hand back its input rather than an equal
  // copy.
  expect(ActionTransform.renamePackageId(restored, store, base)).toBe(restored)
  const transforms = Result.unwrap(ActionTransformCollection.from([restored]))
  expect(transforms.renamePackageId(store, base)).toBe(transforms)
})

test('lookups by name answer for declared parameters only, and required ones are missed in their order', () => {
  const { parameters } = restored
  expect([parameters.isRequired('count'), parameters.isOptional('count')]).toEqual([true, false])
  // An undeclared name is neither, so `isOptional` is not simply the opposite of `isRequired`.
  expect([parameters.isRequired('other'), parameters.isOptional('other')]).toEqual([false, false])
  expect(parameters.missingRequiredNames(new Set(['kinds']))).toEqual(['count'])
})

test('no two transforms of a package share an id or a name', () => {
  const transforms = Result.unwrap(ActionTransformCollection.from([restored]))
  const namesake = { ...restored, id: ActionTransformId.trusted('at_other') }
  const other = { ...namesake, name: ActionTransformName.trusted('Other') }
  const duplicateName = Result.failure({ kind: 'duplicate', entity: 'ActionTransformName', value: 'Grant items' })
  // `restored` clashes with itself in both id and name, and the id is what gets reported.
  expect(transforms.addNew(restored)).toEqual(
    Result.failure({ kind: 'duplicate', entity: 'ActionTransformId', value: 'at_grant' }),
  )
  expect(transforms.addNew(namesake)).toEqual(duplicateName)
  // The collection now holds `at_grant` and `at_other`. Giving `at_other` the name of `at_grant`
  // collides, though its id may be replaced.
  expect(Result.unwrap(transforms.addNew(other)).replace(namesake)).toEqual(duplicateName)
  // `addNew` returned another collection, so `transforms` still lacks `at_other`.
  expect(transforms.replace(other)).toMatchObject({ error: { kind: 'notFound' } })
  expect(transforms.remove(other.id)).toMatchObject({ error: { kind: 'notFound' } })
  expect(Result.unwrap(transforms.remove(restored.id))).toBe(ActionTransformCollection.empty())
})
