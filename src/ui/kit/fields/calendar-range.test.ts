import { expect, test } from 'vitest'
import { calendarRange } from './calendar-range.ts'

test.each([
  ['nothing selected', undefined, 'dropdown', '1970-01-01', '2099-12-01'],
  ['last moment of the offered years', '2099-12-31T23:59:59Z', 'dropdown', '1970-01-01', '2099-12-01'],
  ['first moment after them', '2100-01-01T00:00:00Z', 'label', '2099-01-01', '2101-12-01'],
  ['first century', '0050-06-01T00:00:00Z', 'label', '0049-01-01', '0051-12-01'],
])('%s', (_, selected, caption, start, end) => {
  const range = calendarRange(selected === undefined ? undefined : new Date(selected))
  expect(range.caption).toBe(caption)
  expect([range.startMonth, range.endMonth].map((date) => date.toISOString().slice(0, 10))).toEqual([start, end])
})
