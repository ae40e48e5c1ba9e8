import { lettersOf } from '#core/messages/localized-entry.ts'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '#ui/kit/fields/select.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { ValueEditorProps } from './value-editor.ts'
import { ClearValueButton } from './value-marks.tsx'

type ValueChoice = { readonly value: string; readonly label?: string | undefined }

type ChoiceValueEditorProps = Omit<ValueEditorProps, 'type' | 'value' | 'onChange'> & {
  readonly choices: readonly ValueChoice[]
  /** Empty while nothing is chosen. */
  readonly value: string
  /** Null takes the choice away. */
  readonly onChange: (choice: string | null) => void
}

export function ChoiceValueEditor(props: ChoiceValueEditorProps) {
  const { id, label, choices, value, onChange, disabled = false, placeholder, invalid, clearable } = props
  const { parameterName, testId } = props
  const t = useTranslate()
  return (
    <div className="flex min-w-0 flex-1 items-center gap-1">
      <Select value={value} onValueChange={onChange} disabled={disabled}>
        <SelectTrigger
          id={id}
          aria-label={id === undefined ? (label ?? parameterName) : label}
          aria-invalid={invalid || undefined}
          {...(testId !== undefined && { testId })}
          className="h-7!"
        >
          <SelectValue placeholder={placeholder ?? t('common:valueEditor.unset')} />
        </SelectTrigger>
        <SelectContent>
          {choices.map((choice) => (
            <SelectItem key={choice.value} value={choice.value}>
              {choice.label && lettersOf(choice.label) !== lettersOf(choice.value)
                ? t('common:label.noted', { name: choice.label, note: choice.value })
                : choice.label || choice.value}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
      {clearable && value !== '' && (
        <ClearValueButton disabled={disabled} onClear={() => onChange(null)} testId={testId} />
      )}
    </div>
  )
}
