/*
 * Checks that property types become display expressions: an enum as text, a list through its
 * element, a reference with the label the caller supplies.
 */
import { expect, test } from 'vitest'
import { DomainTypeId } from '#core/values/names/identifiers.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'
import { DiagnosticTypeExpression } from './diagnostic-type-expression.ts'

const hero: PropertyType = { kind: 'ref', targetTypeId: DomainTypeId.trusted('dt_hero') }

// The last case has no target yet, so the label function is not called and the target stays
// undefined.
test.each([
  [
    { kind: 'enum', values: ['a', 'b'] },
    { kind: 'text', text: 'enum(a, b)' },
  ],
  [
    { kind: 'list', elementType: hero },
    { kind: 'list', elementType: { kind: 'typeReference', wrapper: 'ref', target: 'Hero' } },
  ],
  [{ kind: 'inline' }, { kind: 'typeReference', wrapper: 'inline', target: undefined }],
] as const)('%j is shown with its parts', (type, expected) => {
  expect(DiagnosticTypeExpression.propertyType(type, () => 'Hero')).toEqual(expected)
})
