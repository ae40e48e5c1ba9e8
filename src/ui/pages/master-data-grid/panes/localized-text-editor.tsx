/*
 * Edits a localized text with one text area for each language. The languages come from other rows,
 * from the stored value and from the select at the end, which only adds a field and writes
 * nothing. Each field plans its change against the whole stored value: a blocked plan gives the
 * reason to show, a ready one the complete value to pass on. The field added last takes the focus
 * when it appears, and so does one that the focus steps lead to.
 */
import { createContext, useContext, useEffect, useRef, useState } from 'react'
import { textsOf } from '#core/editing/grid/clipboard/cell-text.ts'
import { textStep } from '#core/messages/findings/finding-places.ts'
import type { TextKey } from '#core/messages/text-key.ts'
import { isStaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import { Result } from '#core/values/result.ts'
import type { LocalizedTextIssue } from '#core/values/types/localized-string-value.ts'
import type { LocalizedStringPropertyType } from '#core/values/types/property-type.ts'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { TextArea } from '#ui/kit/fields/text-area.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { HeldText } from '#ui/pages/value-editors/held-text.tsx'
import { useValueField } from '#ui/pages/value-editors/use-value-field.ts'
import { ClearValueButton, StoredJson } from '#ui/pages/value-editors/value-marks.tsx'
import { ElementFocus } from './list-frame.tsx'
import { planTextOfLocale } from './localized-text-plan.ts'
import type { PaneEditorProps } from './pane-editor.ts'
import { PaneField, PaneFindings } from './pane-field.tsx'

/** Languages in which other rows have texts: each gets a field, so that a missing translation is seen. */
export const LocalesInUse = createContext<readonly string[]>([])

/** What games are most often translated into. Any other language stays when it is stored. */
const COMMON_LOCALES = [
  ...['en', 'ja', 'ko', 'zh-Hans', 'zh-Hant', 'fr', 'de', 'es', 'es-419', 'it', 'pt', 'pt-BR', 'ru', 'pl', 'tr', 'th'],
  ...[
    'vi',
    'id',
    'ms',
    'ar',
    'hi',
    'nl',
    'sv',
    'da',
    'nb',
    'fi',
    'cs',
    'sk',
    'hu',
    'ro',
    'bg',
    'el',
    'uk',
    'he',
    'fil',
  ],
  ...['en-GB', 'en-US', 'fr-CA', 'es-MX', 'ca'],
]

/** A text in all its languages. */
export function LocalizedTextEditor(props: PaneEditorProps<LocalizedStringPropertyType>) {
  const { value, onChange, disabled, findings } = props
  const t = useTranslate()
  const language = useLanguage()
  const inUse = useContext(LocalesInUse)
  // Lives only as long as the editor is mounted: a language that was picked but got no text is not
  // remembered.
  const [added, setAdded] = useState<readonly string[]>([])
  const [sought] = useContext(ElementFocus)
  const texts = textsOf(value)
  // The set keeps the order of first appearance: en, ja in use, ja, fr stored and de added give
  // en, ja, fr, de. The language of the interface fills in only when none is in use elsewhere, so
  // that an empty value still offers a field.
  const locales = [...new Set([...(inUse.length === 0 ? [language] : inUse), ...Object.keys(texts), ...added])]
  const nameOf = languageNamesIn(language)
  return (
    <div className="flex min-w-0 flex-col gap-3">
      <PaneFindings findings={findings} />
      {value !== undefined && value !== null && !isStaticObject(value) && <StoredJson value={value} />}
      {locales.map((locale) => (
        <PaneField key={locale} label={nameOf(locale)} name={locale}>
          <LocalizedTextField
            label={nameOf(locale)}
            locale={locale}
            stored={value}
            onChange={onChange}
            disabled={disabled}
            takesFocus={locale === added.at(-1)}
            isSought={sought === textStep(locale)}
          />
        </PaneField>
      ))}
      {!disabled && (
        <SearchableSelect
          value={undefined}
          onValueChange={(locale) => setAdded([...added, locale])}
          options={COMMON_LOCALES.filter((locale) => !locales.includes(locale)).map((locale) => ({
            value: locale,
            label: nameOf(locale),
            description: locale,
          }))}
          placeholder={t('pages:masterDataEditor.localizedText.add')}
          searchPlaceholder={t('pages:masterDataEditor.localizedText.search')}
          emptyText={t('pages:masterDataEditor.localizedText.notFound')}
          aria-label={t('pages:masterDataEditor.localizedText.add')}
          testId="add-language"
        />
      )}
    </div>
  )
}

/**
 * Makes the name lookup once for all languages of a render. With en as the language, de is named
 * German.
 */
function languageNamesIn(language: string): (locale: string) => string {
  const names = new Intl.DisplayNames([language], { type: 'language' })
  return (locale) => {
    try {
      // A well-formed tag without a known name comes back as the tag itself, while a malformed one
      // throws. Without the catch, one bad stored key would keep the whole editor from rendering.
      return names.of(locale) ?? locale
    } catch {
      // What is stored may be no language at all.
      return locale
    }
  }
}

/**
 * Must cover every kind of issue to compile. Three kinds share the text for invalid input.
 */
const REFUSALS: Readonly<Record<LocalizedTextIssue['kind'], TextKey>> = {
  emptyText: 'pages:masterDataEditor.localizedText.blank',
  duplicateLocale: 'pages:masterDataEditor.localizedText.repeated',
  invalidLocale: 'pages:masterDataEditor.localizedText.invalid',
  notLocalizedText: 'pages:masterDataEditor.localizedText.invalid',
  textNotString: 'pages:masterDataEditor.localizedText.invalid',
}

type LocalizedTextFieldProps = Pick<PaneEditorProps, 'label' | 'onChange' | 'disabled'> & {
  readonly locale: string
  /** The texts of all languages. */
  readonly stored: StaticValue | undefined
  /**
   * Works through autoFocus, hence only when the field is mounted.
   */
  readonly takesFocus: boolean
  /** Somebody is led to it, maybe while it stands there already. */
  readonly isSought: boolean
}

function LocalizedTextField(props: LocalizedTextFieldProps) {
  const { label, locale, stored, onChange, disabled, takesFocus, isSought } = props
  const place = useRef<HTMLDivElement>(null)
  // Runs again when isSought changes, which autoFocus would not do for a field that is already
  // there. The text area is looked up inside the wrapper, which holds just one.
  useEffect(() => {
    if (isSought) place.current?.querySelector('textarea')?.focus()
  }, [isSought])
  // Undefined means that this language has no stored text; an empty string would count as present
  // and could be cleared.
  const { [locale]: present } = textsOf(stored)
  // An undefined text asks for the language to be taken out. A blocked plan writes nothing, so the
  // stored value stays as it was.
  const write = (text: string | undefined) => {
    const plan = planTextOfLocale(stored, locale, text)
    if (plan.kind === 'ready') onChange(plan.value)
  }
  const { refusal, drop, fieldProps } = useValueField({
    name: label,
    value: present,
    textOf: (text) => (typeof text === 'string' ? text : ''),
    read(text) {
      // A field that was empty and stays empty is no mistake, so it skips the plan and its
      // refusals. Emptying a language that has a stored text does go through the plan.
      if (text === '' && present === undefined) return Result.success(null)
      // Planned here only to accept or refuse the text. The plan's value is not used: write makes
      // its own plan when the text is confirmed.
      const plan = planTextOfLocale(stored, locale, text)
      return plan.kind === 'blocked'
        ? Result.failure((words) => words(REFUSALS[plan.issue.kind], { ...plan.issue }))
        : Result.success(text)
    },
    // The null that read gives for an empty field is no string and becomes undefined, as with the
    // clear button.
    onChange: (text) => write(typeof text === 'string' ? text : undefined),
    commitOn: 'confirm',
  })
  return (
    <div ref={place} className="flex min-w-0 items-start gap-1">
      <HeldText refusal={refusal}>
        {(described) => (
          <TextArea
            {...fieldProps}
            {...described}
            autoFocus={takesFocus}
            aria-label={label}
            lang={locale}
            disabled={disabled}
          />
        )}
      </HeldText>
      {present !== undefined && !disabled && (
        <ClearValueButton
          onClear={() => {
            // Comes before the write, so that text typed but not confirmed is given up along with
            // the stored one.
            drop()
            write(undefined)
          }}
        />
      )}
    </div>
  )
}
