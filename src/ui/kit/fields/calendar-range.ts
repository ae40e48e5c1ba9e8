/** Months between which the user can move, and how the caption offers them. Dates are UTC. */
type CalendarRange = {
  readonly startMonth: Date
  readonly endMonth: Date
  readonly caption: 'dropdown' | 'label'
}

const FIRST_YEAR = 1970
const LAST_YEAR = 2099
const JANUARY = 0
const DECEMBER = 11

/** `Date.UTC` reads the years 0 to 99 as those of the twentieth century. */
function firstOfMonth(year: number, month: number): Date {
  const date = new Date(Date.UTC(2000, month, 1))
  date.setUTCFullYear(year)
  return date
}

/** A date outside the offered years can only be moved by a year either way: a list would hold every year between. */
export function calendarRange(selected: Date | undefined): CalendarRange {
  const year = selected?.getUTCFullYear()
  if (year === undefined || (year >= FIRST_YEAR && year <= LAST_YEAR)) {
    return {
      startMonth: firstOfMonth(FIRST_YEAR, JANUARY),
      endMonth: firstOfMonth(LAST_YEAR, DECEMBER),
      caption: 'dropdown',
    }
  }
  return { startMonth: firstOfMonth(year - 1, JANUARY), endMonth: firstOfMonth(year + 1, DECEMBER), caption: 'label' }
}
