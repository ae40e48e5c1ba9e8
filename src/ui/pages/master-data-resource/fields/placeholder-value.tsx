import { useContext } from 'react'
import { USER_ID_PLACEHOLDER } from '#core/model/bindings/user-id-placeholder.ts'
import { SuggestingInput } from '#ui/kit/fields/suggesting-input.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { FieldRowContext } from '#ui/pages/resource/field-row.tsx'

type PlaceholderValueProps = { value: string; onChange: (value: string) => void }

/** Text that the backend replaces when an action runs. The one that it always knows is listed; transactions add others. */
export function PlaceholderValue({ value, onChange }: PlaceholderValueProps) {
  const t = useTranslate()
  const { label, isInvalid, describedBy } = useContext(FieldRowContext)
  // Enter takes what is listed, which must not replace another placeholder.
  const isBegun = value !== USER_ID_PLACEHOLDER && USER_ID_PLACEHOLDER.startsWith(value)
  return (
    <SuggestingInput
      value={value}
      onType={onChange}
      suggestions={isBegun ? [USER_ID_PLACEHOLDER] : []}
      noteOf={() => t('pages:masterDataResourceEditor.userIdPlaceholder')}
      onTake={onChange}
      opensWhenEmpty
      aria-label={label}
      aria-invalid={isInvalid}
      aria-describedby={describedBy}
      testId="field-placeholder"
    />
  )
}
