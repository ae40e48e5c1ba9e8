import { ArrowRight } from 'lucide-react'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { languageOf } from '#core/messages/language.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'
import type { SearchableOption } from '#ui/kit/fields/option-filter.ts'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { PropertyField } from '#ui/pages/resource/property-field.tsx'
import { RemoveButton } from '#ui/pages/resource/remove-button.tsx'
import { SourceField } from '#ui/pages/resource/source-field.tsx'

type TargetFieldProps = {
  isEditable: boolean
  /** Where the value goes; the text also names what is gone. */
  target: { readonly key: string | undefined; readonly text: string } | undefined
  options: readonly SearchableOption[]
  /** What a property has to be to take the value, for people who have none. */
  neededType?: PrimitiveType | undefined
  onChoose: (key: string) => void
}

type TargetRowProps = TargetFieldProps & {
  slot: Parameters<typeof fieldText>[0]
  /** In place of what the field is called. */
  label?: string | undefined
  path: string
  level?: number | undefined
  onRemove: () => void
}

/** A field of the record, and the property into which its value goes. */
export function TargetRow({ slot, label, path, level = 0, onRemove, ...target }: TargetRowProps) {
  const language = languageOf(useLanguage())
  const text = label === undefined ? fieldText(slot, language) : { label }
  const isRemovable = target.isEditable && target.target !== undefined
  return (
    <FieldRow
      field={{ path }}
      {...text}
      level={level}
      end={isRemovable && <RemoveButton name={text.label} onRemove={onRemove} />}
    >
      <TargetField {...target} />
    </FieldRow>
  )
}

export function TargetField({ isEditable, target, options, neededType, onChoose }: TargetFieldProps) {
  const t = useTranslate()
  if (target === undefined && (!isEditable || options.length === 0)) {
    return (
      <span className="py-1 text-muted">
        {!isEditable
          ? t('pages:userDataResourceEditor.notRead')
          : neededType === undefined
            ? t('pages:resource.property.none')
            : t('pages:userDataResourceEditor.needsProperty', { type: neededType })}
      </span>
    )
  }
  return (
    <div className="flex min-w-0 items-start gap-1.5">
      <ArrowRight aria-hidden="true" className="mt-1.5 size-4 shrink-0 text-muted" />
      <div className="min-w-0 flex-1">
        {isEditable ? (
          <SourceField source="domainProperty">
            <PropertyField
              value={target?.key}
              valueLabel={target?.text}
              optionsOf={() => options}
              onChoose={onChoose}
            />
          </SourceField>
        ) : (
          <div className="select-text break-words py-1">{target?.text}</div>
        )}
      </div>
    </div>
  )
}
