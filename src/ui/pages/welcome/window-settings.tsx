/*
 * Lets the user choose the language and the color scheme of the window. Both values and their
 * setters come from the UI store, so a choice goes into the store and returns from there as the
 * selected value. The two fields share one generic component, which knows nothing of what is
 * chosen.
 */
import { useId } from 'react'
import { LANGUAGE_NAMES, LANGUAGES } from '#core/messages/language.ts'
import { COLOR_SCHEMES } from '#ui/kit/color-scheme.ts'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '#ui/kit/fields/select.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useUIStore } from '#ui/shell/stores/ui-store.ts'

export function WindowSettings() {
  const t = useTranslate()
  const { locale, setLocale, colorScheme, setColorScheme } = useUIStore()
  return (
    <div className="flex gap-3">
      <Choice
        label={t('common:language')}
        value={locale}
        options={LANGUAGES.map((language) => ({ value: language, text: LANGUAGE_NAMES[language], lang: language }))}
        onChange={setLocale}
        testId="language"
      />
      <Choice
        label={t('common:colorScheme.label')}
        value={colorScheme}
        options={COLOR_SCHEMES.map((scheme) => ({ value: scheme, text: t(`common:colorScheme.${scheme}`) }))}
        onChange={setColorScheme}
        testId="color-scheme"
      />
    </div>
  )
}

type ChoiceProps<Value extends string> = {
  readonly label: string
  readonly value: Value
  /**
   * The lang is set only where the text is in another language than the page.
   */
  readonly options: readonly { readonly value: Value; readonly text: string; readonly lang?: string }[]
  readonly onChange: (value: Value) => void
  readonly testId: string
}

function Choice<Value extends string>({ label, value, options, onChange, testId }: ChoiceProps<Value>) {
  // Ties the label to the trigger, also when several fields stand on one page.
  const id = useId()
  return (
    <div className="flex w-40 flex-col gap-1">
      <label htmlFor={id} className="text-muted text-sm">
        {label}
      </label>
      <Select
        value={value}
        onValueChange={(chosen) => {
          // Looks the value up among the options, which gives it back its type Value. A value that
          // matches no option is ignored, and onChange is not called.
          const option = options.find((option) => option.value === chosen)
          if (option !== undefined) onChange(option.value)
        }}
      >
        <SelectTrigger id={id} testId={testId}>
          <SelectValue />
        </SelectTrigger>
        <SelectContent>
          {options.map((option) => (
            <SelectItem key={option.value} value={option.value} lang={option.lang} testId={`${testId}-${option.value}`}>
              {option.text}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    </div>
  )
}
