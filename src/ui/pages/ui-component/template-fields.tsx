import {
  inEachLanguage,
  inOneLanguage,
  placeholdersOf,
  withTemplate,
  withTemplateSource,
} from '#core/editing/ui-components/template-changes.ts'
import { LANGUAGE_NAMES, LANGUAGES } from '#core/messages/language.ts'
import type { UiComponentItem, UiTemplateLabelItem } from '#core/model/ui-components/component-item.ts'
import { UiSlot } from '#core/model/ui-components/item-slots.ts'
import type { UiLabelTemplate } from '#core/model/ui-components/template-label.ts'
import type { UiValueSource } from '#core/model/ui-components/value-source.ts'
import { UiSourcePolicy } from '#core/validation/ui-components/source-policy.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { CheckBox } from '#ui/kit/fields/check-box.tsx'
import { TextArea } from '#ui/kit/fields/text-area.tsx'
import { useDraftField } from '#ui/kit/fields/use-draft-field.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { RemoveButton } from '#ui/pages/resource/remove-button.tsx'
import { useComponentEditing, useComponentReads } from './component-editing.ts'
import { ReadText } from './read-text.tsx'
import { SourceEditor } from './source-editor.tsx'

const TEXT = PropertyType.primitive('string')

const inTemplate = (change: (present: UiTemplateLabelItem) => UiTemplateLabelItem) => (present: UiComponentItem) =>
  present.kind === 'templateLabel' ? change(present) : present

/** The text, and below it a line for each value that stands in it. */
export function TemplateFields({ item }: { item: UiTemplateLabelItem }) {
  const t = useTranslate()
  const { owner } = useComponentReads()
  const { isEditable, editItem } = useComponentEditing()
  const { template, sources } = item
  const { ordered } = owner.properties
  const placeholders = placeholdersOf(template)
  const setTemplate = (next: (present: UiLabelTemplate) => UiLabelTemplate) =>
    editItem(
      item.id,
      inTemplate((present) => withTemplate(present, next(present.template), ordered)),
    )
  const languagesLabel = t('pages:uiComponent.field.languages')
  const change = (key: string, source: UiValueSource | undefined) =>
    editItem(
      item.id,
      inTemplate((present) => withTemplateSource(present, key, source)),
    )
  return (
    <>
      {typeof template === 'string' ? (
        <TemplateText
          item={item}
          path={UiSlot.template}
          label={t('pages:uiComponent.field.template')}
          text={template}
          hasHint
          onChange={(text) => setTemplate((present) => (typeof present === 'string' ? text : present))}
        />
      ) : (
        Object.entries(template).map(([locale, text], index, { length }) => (
          <TemplateText
            key={locale}
            item={item}
            path={UiSlot.below(UiSlot.template, locale)}
            label={t('pages:uiComponent.field.languageText', { language: languageName(locale) })}
            text={text}
            hasHint={index === length - 1}
            onChange={(next) =>
              setTemplate((present) => (typeof present === 'string' ? present : { ...present, [locale]: next }))
            }
          />
        ))
      )}
      {sources.map(({ key, source }) => (
        <FieldRow
          key={key}
          field={{ scope: item.id, path: UiSlot.ofTemplateKey(key) }}
          label={`{${key}}`}
          level={1}
          isRequired
          end={
            isEditable &&
            !placeholders.includes(key) && <RemoveButton name={key} onRemove={() => change(key, undefined)} />
          }
        >
          <SourceEditor
            label={key}
            source={source}
            kinds={UiSourcePolicy.sourceKindsFor(item.kind, 'templateSource')}
            properties={ordered}
            literalType={TEXT}
            onChange={(next) => change(key, next)}
          />
        </FieldRow>
      ))}
      {isEditable && (
        <FieldRow field={{ scope: item.id, path: 'languages' }} label={languagesLabel}>
          <span className="flex h-7 items-center">
            <CheckBox
              aria-label={languagesLabel}
              checked={typeof template !== 'string'}
              onCheckedChange={(isLocalized) => setTemplate(isLocalized ? inEachLanguage : inOneLanguage)}
              testId="template-languages"
            />
          </span>
        </FieldRow>
      )}
    </>
  )
}

const languageName = (locale: string): string => {
  const known = LANGUAGES.find((language) => language === locale)
  return known ? LANGUAGE_NAMES[known] : locale
}

type TemplateTextProps = {
  item: UiTemplateLabelItem
  path: string
  label: string
  text: string
  /** Told once for all texts. */
  hasHint: boolean
  onChange: (text: string) => void
}

function TemplateText({ item, path, label, text, hasHint, onChange }: TemplateTextProps) {
  const t = useTranslate()
  const { isEditable } = useComponentEditing()
  const { fieldProps } = useDraftField({
    value: text,
    commit(next) {
      onChange(next)
      return undefined
    },
  })
  return (
    <FieldRow
      field={{ scope: item.id, path }}
      label={label}
      isRequired
      {...(hasHint && isEditable && { note: t('pages:uiComponent.templateHint') })}
    >
      {isEditable ? (
        <span data-field-value className="flex">
          <TextArea
            {...fieldProps}
            aria-label={label}
            onEnter={fieldProps.onBlur}
            className="min-h-7 py-0.75!"
            testId="item-template"
          />
        </span>
      ) : (
        <ReadText>{text}</ReadText>
      )}
    </FieldRow>
  )
}
