import { useId } from 'react'
import { LANGUAGE_NAMES, LANGUAGES, type Language } from '#core/messages/language.ts'
import type { LocalizedDisplayDto } from '#core/values/types/localized-display.ts'
import { Input } from '#ui/kit/fields/input.tsx'
import { useDraftField } from '#ui/kit/fields/use-draft-field.ts'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useUnfinishedEntry } from '#ui/shell/navigation/use-unfinished-entry.ts'
import { DISPLAY_TEXT_LENGTHS, type DisplayField, displayTextIn } from './display-text.ts'

type DisplayTextsProps = {
  /** What the thing states itself. */
  display: LocalizedDisplayDto
  fields: readonly DisplayField[]
  isEditable: boolean
  /** Gives the reason when the texts are refused. */
  update: (changes: LocalizedDisplayDto) => LateText | undefined
}

/** What people read in place of a name, in all languages of the window. Each text counts as soon as its field is left. */
export function DisplayTexts({ display, fields, isEditable, update }: DisplayTextsProps) {
  return (
    <div className="flex flex-col gap-4">
      {LANGUAGES.map((language) => (
        <fieldset key={language} lang={language} className="flex min-w-0 flex-col gap-1">
          <legend className="pb-1 font-medium">{LANGUAGE_NAMES[language]}</legend>
          {fields.map((field) => (
            <TextField
              key={field}
              display={display}
              field={field}
              language={language}
              isEditable={isEditable}
              update={update}
            />
          ))}
        </fieldset>
      ))}
    </div>
  )
}

type TextFieldProps = Omit<DisplayTextsProps, 'fields'> & { field: DisplayField; language: Language }

function TextField({ display, field, language, isEditable, update }: TextFieldProps) {
  const t = useTranslate()
  const inputId = useId()
  const { locale, value, fallback } = displayTextIn(display, field, language)
  const { refusal, drop, fieldProps } = useDraftField({
    value,
    commit: (text) => update({ [locale]: { [field]: text } }),
  })
  useUnfinishedEntry({ label: fieldProps.value, isUnfinished: refusal !== undefined, discard: drop })
  return (
    <div className="grid grid-cols-[96px_minmax(0,1fr)] items-center gap-x-3 gap-y-1">
      <label htmlFor={inputId} className="text-muted">
        {t(`pages:domainTypeEditor.localized.${field}`)}
      </label>
      <Input
        {...fieldProps}
        id={inputId}
        placeholder={fallback}
        maxLength={DISPLAY_TEXT_LENGTHS[field]}
        disabled={!isEditable}
        testId={`display-text-${field}-${language}`}
      />
      {refusal !== undefined && (
        <span className="col-start-2">
          <DiagnosticText severity="error">{refusal}</DiagnosticText>
        </span>
      )}
    </div>
  )
}
