import type { CatalogEnumChoice } from '#core/catalog/schema/schema-type.ts'
import { languageOf } from '#core/messages/language.ts'
import { useLanguage } from '#ui/kit/use-translate.ts'
import { ChoiceValueEditor } from './choice-value-editor.tsx'
import { TextValueEditor } from './text-value-editor.tsx'
import { TimestampValueEditor } from './timestamp-value-editor.tsx'
import type { ValueEditorProps } from './value-editor.ts'

const BOOL_CHOICES = [{ value: 'true' }, { value: 'false' }]

/** One text, number, time or choice. A value of another kind stays in sight as a text. */
export function PrimitiveValueEditor(props: ValueEditorProps) {
  const { type, value, onChange } = props
  const language = languageOf(useLanguage())
  const isUnset = value === undefined || value === null
  if (!isUnset && typeof value === 'object') return <TextValueEditor {...props} />
  if (type.kind === 'enum') {
    const isChoice = isUnset || value === '' || type.values.some((choice) => choice.value === value)
    if (type.values.length === 0 || !isChoice) return <TextValueEditor {...props} />
    const choices = type.values.map((choice) => ({ value: choice.value, label: labelOf(choice, language) }))
    return <ChoiceValueEditor {...props} choices={choices} value={isUnset ? '' : String(value)} onChange={onChange} />
  }
  const primitiveType = type.kind === 'primitive' ? type.primitiveType : undefined
  if (primitiveType === 'timestamp') return <TimestampValueEditor {...props} />
  if (primitiveType === 'bool' && (isUnset || typeof value === 'boolean')) {
    return (
      <ChoiceValueEditor
        {...props}
        choices={BOOL_CHOICES}
        value={isUnset ? '' : String(value)}
        onChange={(choice) => onChange(choice === null ? null : choice === 'true')}
      />
    )
  }
  return <TextValueEditor {...props} />
}

const labelOf = ({ label, value }: CatalogEnumChoice, language: 'en' | 'ja' | 'ko'): string | undefined => {
  const text = label[language] ?? label.en
  return text === value ? undefined : text
}
