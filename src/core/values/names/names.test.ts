/*
 * Runs a table of values through the `create` of three name types and compares the whole result. A
 * row without a reason expects the value back unchanged; the others expect an `identifierFormat`
 * failure that carries the type's own subject.
 */
import { expect, test } from 'vitest'
import { DomainTypeName, PackageName, PropertyName } from './names.ts'

// The rows of 64 and 65 letters sit on both sides of `NAME_MAX_LENGTH`. Spaces give 'empty'
// because blank text is refused before the form is looked at.
test.each([
  ['a type', DomainTypeName, 'SwordItem2', undefined],
  ['a type in lower case', DomainTypeName, 'swordItem', 'notPascalCase'],
  ['a type with a space', DomainTypeName, 'Sword Item', 'invalidFormat'],
  ['a type of spaces only', DomainTypeName, '  ', 'empty'],
  ['a type of 64 letters', DomainTypeName, 'A'.repeat(64), undefined],
  ['a type of 65 letters', DomainTypeName, 'A'.repeat(65), 'tooLong'],
  ['a property', PropertyName, 'price2', undefined],
  ['a property in upper case', PropertyName, 'Price', 'notCamelCase'],
  ['a property that is no text', PropertyName, 1, 'invalidFormat'],
  ['a package in any language', PackageName, '剣と魔法 (v2)', undefined],
  ['a package on two lines', PackageName, 'a\nb', 'invalidFormat'],
])('%s', (_, type, name, reason) => {
  expect(type.create(name)).toEqual(
    reason === undefined
      ? { kind: 'success', value: name }
      : { kind: 'failure', error: { kind: 'identifierFormat', subject: type.subject, reason } },
  )
})
