import { z } from 'zod'
import { invariantViolation } from '#core/values/invariant.ts'

/** A shape for each kind of a union: a kind that has none, or the shape of another one, does not compile. */
export type ShapesByKind<Kind extends string> = { readonly [K in Kind]: z.ZodType<{ kind: K }> }

export const tagged = <Kind extends string, Fields extends z.ZodRawShape>(kind: Kind, fields: Fields) =>
  z.strictObject({ kind: z.literal(kind), ...fields })

export function taggedUnion<Shape extends z.core.$ZodTypeDiscriminable>(shapes: Readonly<Record<string, Shape>>) {
  const [first, ...others] = Object.values(shapes)
  if (first === undefined) return invariantViolation('Invariant violation: a union without a shape')
  return z.discriminatedUnion('kind', [first, ...others])
}
