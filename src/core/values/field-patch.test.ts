import { expect, test } from 'vitest'
import { FieldPatch } from './field-patch.ts'

test('a patch keeps, clears or sets the field', () => {
  const patches = [FieldPatch.keep, FieldPatch.fromNullable<string>(null), FieldPatch.fromNullable('new')]
  expect(patches.map((patch) => FieldPatch.apply(patch, 'old'))).toEqual(['old', undefined, 'new'])
})
