/*
 * Lets a person pick a time in a popover and stores it as ISO text in UTC. A stored value that
 * does not parse goes to the text editor instead. Inside the popover the time is a draft: opening
 * fills it from the stored value, the picker changes it, and only the confirm button sends it to
 * onChange. Cancelling leaves the stored value as it was.
 */
import { CalendarDays } from 'lucide-react'
import { useState } from 'react'
import { readableTimestamp } from '#core/editing/grid/clipboard/cell-text.ts'
import { parseTimestamp } from '#core/values/types/timestamp.ts'
import { Button } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { FIELD_CLASSES } from '#ui/kit/fields/input.tsx'
import { Popover } from '#ui/kit/popups/popover.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { DateTimePicker } from './date-time-picker.tsx'
import { TextValueEditor } from './text-value-editor.tsx'
import type { ValueEditorProps } from './value-editor.ts'
import { ClearValueButton } from './value-marks.tsx'

/** A time that cannot be read is edited as the text that it is. */
export function TimestampValueEditor(props: ValueEditorProps) {
  const { value, onChange, clearable, disabled, testId } = props
  // An empty string counts as no value, so it gets the picker and no clear button.
  const isEmpty = value === undefined || value === null || value === ''
  // Emptiness is tested first, or a missing value would land in the text editor. The type test
  // must come before parsing, and it also narrows `value` to a string for the picker below.
  if (!isEmpty && (typeof value !== 'string' || parseTimestamp(value).kind === 'failure')) {
    return <TextValueEditor {...props} />
  }
  return (
    <div className="flex min-w-0 flex-1 items-center gap-1">
      <TimestampPickerButton {...props} value={isEmpty ? undefined : value} />
      {clearable && !isEmpty && <ClearValueButton disabled={disabled} onClear={() => onChange(null)} testId={testId} />}
    </div>
  )
}

type TimestampPickerButtonProps = Omit<ValueEditorProps, 'value'> & { readonly value: string | undefined }

function TimestampPickerButton(props: TimestampPickerButtonProps) {
  const { id, label, value, onChange, disabled = false, invalid, parameterName, testId } = props
  const t = useTranslate()
  const [isOpen, setOpen] = useState(false)
  const [picked, setPicked] = useState<Date>()
  const name = label ?? parameterName ?? t('common:propertyTypeKind.primitive')
  // Closes the popover when the field becomes disabled while it is open. Setting state during
  // rendering makes React render again at once, and the condition is false by then, so it does not
  // loop.
  if (isOpen && disabled) setOpen(false)
  // The unit is written out because the shown time is not converted to the zone of the reader.
  const shown = value === undefined ? t('pages:masterDataEditor.timestampUnset') : `${readableTimestamp(value)} UTC`
  return (
    <Popover
      label={name}
      open={isOpen}
      onOpenChange={(opens) => {
        // Fills the draft anew from the stored value. The cancel button only closes, so without
        // this a time picked and then cancelled would still be there at the next opening.
        setPicked(value === undefined ? undefined : new Date(value))
        setOpen(opens)
      }}
      trigger={
        <button
          type="button"
          id={id}
          disabled={disabled}
          aria-label={id === undefined ? `${name}: ${shown}` : undefined}
          aria-invalid={invalid || undefined}
          data-testid={testId}
          className={classNames(FIELD_CLASSES, 'flex h-7! items-center justify-between gap-2 text-left')}
        >
          <span className={classNames('truncate', value === undefined && 'text-muted')}>{shown}</span>
          <CalendarDays aria-hidden="true" className="size-4 shrink-0 text-muted" />
        </button>
      }
    >
      <div className="flex flex-col gap-3">
        <DateTimePicker value={picked} onChange={setPicked} />
        <ConfirmFooter
          isPossible={picked !== undefined}
          onCancel={() => setOpen(false)}
          onConfirm={() => {
            setOpen(false)
            // The confirm button is disabled while nothing is picked; the test also narrows the
            // type for storedTimestamp, which turns `09:30:00.000Z` into `09:30:00Z` but leaves
            // `09:30:00.250Z` alone.
            if (picked !== undefined) onChange(storedTimestamp(picked))
          }}
        />
      </div>
    </Popover>
  )
}

type ConfirmFooterProps = {
  /**
   * Governs the confirm button alone; cancelling stays possible without a picked time.
   */
  readonly isPossible: boolean
  readonly onCancel: () => void
  readonly onConfirm: () => void
}

/**
 * Holds no state: closing the popover and storing the time both happen in the callbacks.
 */
function ConfirmFooter({ isPossible, onCancel, onConfirm }: ConfirmFooterProps) {
  const t = useTranslate()
  return (
    <div className="flex justify-end gap-2">
      <Button size="small" onClick={onCancel}>
        {t('common:button.cancel')}
      </Button>
      <Button size="small" variant="primary" disabled={!isPossible} onClick={onConfirm} testId="confirm-time">
        {t('common:button.ok')}
      </Button>
    </div>
  )
}

/** As texts typed into a cell are stored, which have no milliseconds unless they matter. */
export const storedTimestamp = (time: Date): string => time.toISOString().replace('.000Z', 'Z')
