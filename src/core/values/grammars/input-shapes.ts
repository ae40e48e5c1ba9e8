import { z } from 'zod'
import { StaticValue } from '#core/values/json/static-value.ts'
import type { ReferenceShapes } from './reference-grammar.ts'

/** What the shapes of one place have in common. */
export type GrammarContext = {
  /** Identifiers, names and free text. */
  readonly selection: z.ZodType
  readonly references: ReferenceShapes
  /** An optional display text may be missing, but not present without a value. */
  readonly exactOptionals: boolean
  readonly condition: z.ZodType
}

/** Placeholder texts and other plain text. */
export const stringSchema = z.string()

/** The check bounds the nesting, so that a value that holds itself is refused and not walked. */
export const JsonInputSchema = {
  value: z.custom<StaticValue>((input) => StaticValue.normalize(input).kind === 'success', 'Expected a JSON value'),
}
