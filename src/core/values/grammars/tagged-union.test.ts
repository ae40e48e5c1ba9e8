import { expect, test } from 'vitest'
import { z } from 'zod'
import { guardedConditionSchema } from '#core/values/conditions/condition-schema.ts'
import { restoreRequirementCondition } from '#core/values/conditions/requirement-condition.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'
import { STORED_CONDITIONS, STORED_MOUNT_PATHS } from '#fixtures/stored-values.ts'
import { referenceGrammar } from './reference-grammar.ts'
import { type ShapesByKind, tagged } from './tagged-union.ts'

test.each(Object.entries(STORED_CONDITIONS))('a "%s" condition is stored and written alike', (_, stored) => {
  expect(restoreRequirementCondition(stored, 0, new Set())).toEqual(Result.success(stored))
  expect(guardedConditionSchema.parse(stored)).toEqual(stored)
})

test.each(Object.entries(STORED_MOUNT_PATHS))(
  'a mount path of the kind "%s" is stored and written alike',
  (_, stored) => {
    expect(MountPath.restore(stored)).toEqual(Result.success(stored))
    expect(referenceGrammar(z.string(), z.string()).mountPath.parse(stored)).toEqual(stored)
  },
)

test('a property type without a shape, or with that of another kind, does not compile', () => {
  const enumShape = tagged('enum', {})
  // @ts-expect-error: "ref" has no shape
  const incomplete: ShapesByKind<Extract<PropertyType['kind'], 'enum' | 'ref'>> = { enum: enumShape }
  // @ts-expect-error: the shape belongs to "enum"
  const mistaken: ShapesByKind<'ref'> = { ref: enumShape }
  expect([incomplete.enum, mistaken.ref]).toEqual([enumShape, enumShape])
})
