import { useState } from 'react'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { parseTimestamp } from '#core/values/types/timestamp.ts'
import { Button } from '#ui/kit/button.tsx'
import { StatusAlert } from '#ui/kit/status/status-alert.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { DateTimePicker } from '#ui/pages/value-editors/date-time-picker.tsx'
import { storedTimestamp } from '#ui/pages/value-editors/timestamp-value-editor.tsx'
import { PaneFindings } from './pane-field.tsx'
import type { PaneFinding } from './pane-findings.ts'

type TimestampPaneProps = {
  readonly value: StaticValue | undefined
  readonly onChange: (value: StaticValue) => void
  readonly disabled: boolean
  readonly findings: readonly PaneFinding[]
}

/** The calendar stands open beside the grid. What is stored and is no date stays until a person replaces it. */
export function TimestampPane({ value, onChange, disabled, findings }: TimestampPaneProps) {
  const t = useTranslate()
  /** The unreadable text that may be replaced; another one asks again. */
  const [replaced, setReplaced] = useState<StaticValue>()
  const isUnset = value === undefined || value === null || value === ''
  const instant = isUnset ? undefined : parseTimestamp(value)
  if (instant?.kind === 'failure' && replaced !== value) {
    return (
      <StatusAlert
        severity="error"
        title={t('pages:masterDataEditor.sidePaneCell.invalid')}
        description={typeof value === 'string' ? value : JSON.stringify(value)}
        {...(!disabled && {
          action: {
            label: t('pages:masterDataEditor.sidePaneCell.replace'),
            onSelect: () => setReplaced(value),
            testId: 'replace-date',
          },
        })}
        testId="invalid-date"
      />
    )
  }
  const date = instant?.kind === 'success' ? new Date(instant.value) : undefined
  return (
    <fieldset disabled={disabled} className="flex flex-col items-start gap-3">
      <PaneFindings findings={findings} />
      <DateTimePicker value={date} onChange={(next) => onChange(storedTimestamp(next))} />
      {!isUnset && (
        <Button size="small" onClick={() => onChange(null)} testId="clear-date">
          {t('common:button.clear')}
        </Button>
      )}
    </fieldset>
  )
}
