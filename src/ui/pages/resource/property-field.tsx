import { useContext } from 'react'
import type { SearchableOption } from '#ui/kit/fields/option-filter.ts'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { FieldRowContext } from './field-row.tsx'

type PropertyFieldProps = {
  /** Key of the chosen property. */
  value: string | undefined
  /** What it is called, also when it no longer fits. */
  valueLabel: string | undefined
  /** In the order in which they are offered. Called when the list opens, because there may be thousands. */
  optionsOf: () => readonly SearchableOption[]
  onChoose: (value: string) => void
  disabled?: boolean
  /** Right after "Property" was chosen and none could be taken by itself. */
  defaultOpen?: boolean
  onClose?: () => void
}

/** The property that a field reads or writes. */
export function PropertyField({ optionsOf, onChoose, ...props }: PropertyFieldProps) {
  const t = useTranslate()
  const { label, isInvalid, describedBy } = useContext(FieldRowContext)
  return (
    <SearchableSelect
      {...props}
      options={optionsOf}
      onValueChange={onChoose}
      placeholder={t('pages:resource.property.choose')}
      searchPlaceholder={t('pages:resource.property.search')}
      emptyText={t('pages:resource.property.none')}
      aria-label={props.valueLabel === undefined ? label : `${label}: ${props.valueLabel}`}
      aria-invalid={isInvalid}
      {...(describedBy !== undefined && { 'aria-describedby': describedBy })}
      portaled
      testId="field-property"
    />
  )
}
