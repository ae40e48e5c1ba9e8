/*
 * Checks the one-line text of a refusal: its kind, its fields in brackets, then its causes after
 * colons, down to MAX_REFUSAL_DEPTH.
 */
import { expect, test } from 'vitest'
import { refusalText } from './refusal-text.ts'
import type { DomainRefusal } from './restore-error.ts'
import { RestoreError } from './restore-error.ts'
import { MAX_REFUSAL_DEPTH } from './restore-payload-guards.ts'

type Nested = DomainRefusal & { readonly cause?: Nested }

/**
 * From 1 up, `levels` is the number of refusals in the chain; the innermost gets no cause, since
 * spreading false adds nothing. nested(2) is one outer caused by another.
 */
const nested = (levels: number): Nested => ({ kind: 'outer', ...(levels > 1 && { cause: nested(levels - 1) }) })

test.each<[string, DomainRefusal, string]>([
  ['a kind alone', { kind: 'depthLimitExceeded' }, 'depthLimitExceeded'],
  [
    'a refused element',
    RestoreError.invalidField(['items', 2, 'name'], 'text', 5),
    'invalidField (expected="text", value=5, path="items.2.name")',
  ],
  ['the whole chain', nested(MAX_REFUSAL_DEPTH), Array(MAX_REFUSAL_DEPTH).fill('outer').join(': ')],
  [
    'no endless chain',
    nested(MAX_REFUSAL_DEPTH + 1),
    `${Array(MAX_REFUSAL_DEPTH).fill('outer').join(': ')}: ... (truncated)`,
  ],
])('a refusal tells %s', (_, refusal, text) => expect(refusalText(refusal)).toBe(text))
