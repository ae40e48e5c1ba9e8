import { ChevronDown, ChevronLeft, ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { DayPicker, type DayPickerLocale } from 'react-day-picker'
import { enUS } from 'react-day-picker/locale/en-US'
import { ja } from 'react-day-picker/locale/ja'
import { ko } from 'react-day-picker/locale/ko'
import { buttonClassName } from '#ui/kit/button.tsx'
import { calendarRange } from './calendar-range.ts'

const LOCALES: Readonly<Record<string, DayPickerLocale>> = { en: enUS, ja, ko }

const CLASS_NAMES = {
  root: 'relative w-fit select-none',
  months: 'relative',
  month: 'flex flex-col gap-2',
  nav: 'absolute top-0 right-0 z-10 flex gap-1',
  button_previous: buttonClassName('quiet', 'icon'),
  button_next: buttonClassName('quiet', 'icon'),
  month_caption: 'flex h-6 items-center pr-16',
  caption_label: 'inline-flex items-center gap-0.5 whitespace-nowrap font-medium [&_svg]:size-3.5 [&_svg]:text-muted',
  dropdowns: 'flex items-center gap-2',
  dropdown_root:
    'relative inline-flex items-center rounded-sm px-1 outline-accent hover:bg-hover has-focus-visible:outline-2',
  dropdown: 'absolute inset-0 w-full bg-raised opacity-0',
  month_grid: 'border-collapse',
  weekday: 'size-8 font-normal text-muted text-sm',
  day: 'p-0',
  day_button: 'size-8 rounded-md tabular-nums hover:bg-hover',
  today: 'font-semibold text-accent',
  outside: 'text-muted',
  selected: '[&>button]:bg-accent [&>button]:text-on-accent [&>button]:hover:bg-accent-hover',
  disabled: 'opacity-50',
}

type CalendarProps = {
  /** Language of the window. */
  locale: string
  selected: Date | undefined
  onSelect: (date: Date) => void
  testId?: string
}

/** Picks one day in UTC. */
export function Calendar({ locale, selected: given, onSelect, testId }: CalendarProps) {
  // A date made of a text that is none selects nothing.
  const selected = given === undefined || Number.isNaN(given.getTime()) ? undefined : given
  const time = selected?.getTime()
  const [shown, setShown] = useState({ month: selected ?? new Date(), time })
  if (shown.time !== time) setShown({ month: selected ?? shown.month, time })

  const { startMonth, endMonth, caption } = calendarRange(selected)
  const captionFormat = new Intl.DateTimeFormat(locale, {
    calendar: 'gregory',
    timeZone: 'UTC',
    era: 'short',
    year: 'numeric',
    month: 'long',
  })
  const yearFormat = new Intl.DateTimeFormat(locale, { calendar: 'gregory', timeZone: 'UTC', year: 'numeric' })
  // Holds the number of the day as it is shown, for those who control the window by voice.
  const dayFormat = new Intl.DateTimeFormat(locale, { calendar: 'gregory', timeZone: 'UTC', dateStyle: 'full' })
  return (
    <div data-testid={testId} className="w-fit">
      <DayPicker
        mode="single"
        required
        timeZone="UTC"
        locale={LOCALES[locale] ?? enUS}
        showOutsideDays
        selected={selected}
        // The picker hands out dates of its own kind, which print differently.
        onSelect={(date) => onSelect(new Date(date.getTime()))}
        month={shown.month}
        onMonthChange={(month) => setShown({ month, time })}
        startMonth={startMonth}
        endMonth={endMonth}
        captionLayout={caption}
        formatters={{
          formatYearDropdown: (year) => yearFormat.format(year),
          ...(caption === 'label' && { formatCaption: (month) => captionFormat.format(month) }),
        }}
        labels={{ labelDayButton: (date) => dayFormat.format(date) }}
        classNames={CLASS_NAMES}
        components={{ Chevron }}
      />
    </div>
  )
}

const CHEVRONS = { left: ChevronLeft, right: ChevronRight, up: ChevronDown, down: ChevronDown }

function Chevron({ orientation = 'down' }: { orientation?: keyof typeof CHEVRONS }) {
  const Icon = CHEVRONS[orientation]
  return <Icon aria-hidden="true" />
}
