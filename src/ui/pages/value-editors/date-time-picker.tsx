import type { KeyboardEvent } from 'react'
import { Calendar } from '#ui/kit/fields/calendar.tsx'
import { Input } from '#ui/kit/fields/input.tsx'
import { useDraftField } from '#ui/kit/fields/use-draft-field.ts'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'

type DateTimePickerProps = {
  /** In UTC; nothing while no day is chosen. */
  readonly value: Date | undefined
  readonly onChange: (value: Date) => void
}

const PARTS = [
  { key: 'hours', maximum: 23, millisecondsOf: 3_600_000 },
  { key: 'minutes', maximum: 59, millisecondsOf: 60_000 },
  { key: 'seconds', maximum: 59, millisecondsOf: 1000 },
] as const

/** A day, and a time once there is one. Another day keeps the time. */
export function DateTimePicker({ value, onChange }: DateTimePickerProps) {
  const t = useTranslate()
  const language = useLanguage()
  const time = value?.getTime() ?? 0
  return (
    <div className="flex w-fit flex-col gap-3">
      <Calendar
        locale={language}
        selected={value}
        onSelect={(day) => onChange(new Date(startOfDay(day.getTime()) + time - startOfDay(time)))}
      />
      <div className="flex items-center gap-1">
        {PARTS.map(({ key, maximum, millisecondsOf }, index) => {
          const part = Math.floor((time - startOfDay(time)) / millisecondsOf) % (maximum + 1)
          return (
            <span key={key} className="flex items-center gap-1">
              {index > 0 && ':'}
              <ClampedNumberField
                label={t(`common:dateTime.${key}`)}
                value={part}
                maximum={maximum}
                disabled={value === undefined}
                onChange={(next) => onChange(new Date(time + (next - part) * millisecondsOf))}
              />
            </span>
          )
        })}
        <span className="ml-1 text-muted">UTC</span>
      </div>
    </div>
  )
}

const DAY = 86_400_000
const startOfDay = (time: number): number => Math.floor(time / DAY) * DAY

type ClampedNumberFieldProps = {
  readonly label: string
  readonly value: number
  readonly maximum: number
  readonly disabled: boolean
  readonly onChange: (value: number) => void
}

const STEPS: Readonly<Record<string, number>> = { ArrowUp: 1, ArrowDown: -1 }

/** One part of a time, from 0 to its maximum. */
function ClampedNumberField({ label, value, maximum, disabled, onChange }: ClampedNumberFieldProps) {
  const write = (typed: number) => {
    const next = Math.min(Math.max(typed, 0), maximum)
    if (next !== value) onChange(next)
  }
  const { fieldProps, drop } = useDraftField({
    value: String(value).padStart(2, '0'),
    commit(text) {
      const typed = Number.parseInt(text.normalize('NFKC'), 10)
      if (!Number.isNaN(typed)) write(typed)
      return undefined
    },
  })
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    const step = STEPS[event.key]
    if (step === undefined || event.altKey || event.nativeEvent.isComposing) return fieldProps.onKeyDown(event)
    event.preventDefault()
    const typed = Number.parseInt(fieldProps.value.normalize('NFKC'), 10)
    drop()
    write((Number.isNaN(typed) ? value : typed) + step)
  }
  return (
    <Input
      {...fieldProps}
      onKeyDown={onKeyDown}
      onFocus={(event) => event.target.select()}
      inputMode="numeric"
      aria-label={label}
      disabled={disabled}
      className="w-10! text-center tabular-nums"
    />
  )
}
