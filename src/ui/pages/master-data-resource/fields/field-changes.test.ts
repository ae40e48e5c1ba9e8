/*
 * Checks how edits of a field change the list of bindings, and how a field's scope and the source
 * of its name are told. The examples share a plain field, name, and an object, limit, whose parts
 * have paths such as limit.scope.
 */
import { expect, test } from 'vitest'
import type { CatalogSchemaSlot, CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { staticValueBinding } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import type { Bindings } from './binding-editing.ts'
import { enterValue, filledField, fillFrom, nameSourceOf, switchObject } from './field-changes.ts'

const at = (path: string) => BindingParameterPath.trusted(path)
/**
 * It takes no objects, so cases that expect one spread fixed('limit', null) and replace its value.
 */
const fixed = (path: string, value: string | number | null) => staticValueBinding(at(path), value)
const TEXT: CatalogSchemaType = { kind: 'primitive', primitiveType: 'string' }

const member = (name: string, requirement: Requirement, defaultValue?: string): CatalogSchemaSlot => ({
  name: KvxPropertyName.trusted(name),
  type: TEXT,
  requirement,
  isCurrentUser: false,
  ...(defaultValue === undefined ? {} : { defaultValue }),
})

/**
 * Three sorts of members for switchObject: scope is required and has a default, note has a default
 * but is never required, and name is required without a default. Only scope gets into the new
 * object, as { scope: 'day' }.
 */
const LIMIT = {
  properties: [
    member('scope', Requirement.always(), 'day'),
    member('note', Requirement.never(), 'none'),
    member('name', Requirement.always()),
  ],
}

/**
 * The part limit.scope stands beside name, so a case shows both that an edit clears what is below
 * limit and that it leaves name alone.
 */
const BEFORE = [fixed('name', 'shop'), fixed('limit.scope', 'week')]
const NAME = fixed('name', 'shop')
const path = at('limit')

// The changes are made while the table is built, and each test only compares a finished result.
test.each<[string, ReturnType<typeof enterValue>, Bindings]>([
  [
    'switched on it begins with what its members need',
    switchObject([NAME], path, LIMIT, true),
    [NAME, { ...fixed('limit', null), value: { scope: 'day' } }],
  ],
  ['switched off nothing stays of it', switchObject(BEFORE, path, LIMIT, false), [NAME, fixed('limit', null)]],
  [
    'a placeholder waits for its text',
    fillFrom(BEFORE, path, 'placeholder', []),
    [NAME, { kind: 'placeholder', parameterName: path, value: '' }],
  ],
  ['part by part it has the parts of before', fillFrom([NAME], path, 'fields', BEFORE.slice(1)), BEFORE],
  [
    'an object without parts is there',
    fillFrom([NAME], path, 'fields', []),
    [NAME, { ...fixed('limit', null), value: {} }],
  ],
  ['a list without elements is not', fillFrom([NAME], path, 'elements', []), [NAME]],
  ['a value is entered', enterValue([NAME], fixed('limit', 3)), [NAME, fixed('limit', 3)]],
  ['an emptied field has none', enterValue([NAME, fixed('limit', 3)], fixed('limit', null)), [NAME]],
])('%s', (_, changed, expected) => {
  // Lists are compared by position, so the expected ones also fix that name stays before limit.
  expect(Result.unwrap(changed)).toEqual(expected)
})

test('the request of an action is not the model itself', () => {
  // The path and the type are the same both times, so only the scope can make the difference.
  expect([undefined, 'rootProgram'].map((scope) => filledField(scope, path, TEXT).fillsModelRow)).toEqual([true, false])
})

// Each row takes away what decided the row before it, and so the rows fix the order of precedence.
// In the third, keys give 'static' although 'domainProperty' was chosen.
test.each<[string, ReturnType<typeof nameSourceOf>, string]>([
  ['a whole name counts first', nameSourceOf(NAME, { isResource: true, hasKeys: true }, undefined), 'static'],
  ['then a resource', nameSourceOf(undefined, { isResource: true, hasKeys: true }, undefined), 'resourceKey'],
  ['then single keys', nameSourceOf(undefined, { isResource: false, hasKeys: true }, 'domainProperty'), 'static'],
  [
    'else what was chosen',
    nameSourceOf(undefined, { isResource: false, hasKeys: false }, 'domainProperty'),
    'domainProperty',
  ],
])('from where a name comes: %s', (_, source, expected) => {
  expect(source).toBe(expected)
})
