import { expect, test } from 'vitest'
import { describedBy } from './field-parts.ts'

test('a control is described by its descriptions first, and by nothing when there are none', () => {
  expect(
    describedBy([
      { kind: 'message', id: 'm' },
      { kind: 'description', id: 'd1' },
      { kind: 'description', id: 'd2' },
    ]),
  ).toBe('d1 d2 m')
  expect(describedBy([])).toBeUndefined()
})
