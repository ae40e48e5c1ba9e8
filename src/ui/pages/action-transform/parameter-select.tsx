/*
 * Lets a field pick one of the transform's parameters from a searchable list. The caller decides
 * which ones fit, and the surrounding field row provides label, invalid state and description
 * through its context.
 */
import { useContext } from 'react'
import { typeText } from '#core/editing/domain-type/views/property-type-text.ts'
import type { ActionTransformParameter } from '#core/model/action-transforms/transform-parameter.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { FieldRowContext } from '#ui/pages/resource/field-row.tsx'

type ParameterSelectProps = {
  /** In place of the label of the row. */
  label?: string
  /**
   * Shown as it is, without a look at the options, which is why a name that no longer exists still
   * appears.
   */
  value: TransformParameterName | undefined
  /** Those that fit. Called when the list opens. */
  parametersOf: () => readonly ActionTransformParameter[]
  onChoose: (parameter: ActionTransformParameter) => void
}

/** A parameter of the transform; one that is gone keeps its name until another is chosen. */
export function ParameterSelect({ label, value, parametersOf, onChoose }: ParameterSelectProps) {
  const t = useTranslate()
  const row = useContext(FieldRowContext)
  return (
    <SearchableSelect
      value={value}
      valueLabel={value}
      options={() =>
        parametersOf().map(({ name, type }) => ({ value: name, label: name, description: typeText(t, type) }))
      }
      onValueChange={(name) => {
        // The list hands back only a name, so the options are asked for again to find the whole
        // parameter. One that has gone since the list opened matches nothing, and the choice is
        // dropped.
        const chosen = parametersOf().find((parameter) => parameter.name === name)
        if (chosen !== undefined) onChoose(chosen)
      }}
      placeholder={t('pages:actionTransformEditor.chooseParameter')}
      searchPlaceholder={t('pages:actionTransformEditor.searchParameters')}
      emptyText={t('pages:actionTransformEditor.noParameter')}
      aria-label={[label ?? row.label, value].filter(Boolean).join(': ')}
      aria-invalid={row.isInvalid}
      {...(row.describedBy !== undefined && { 'aria-describedby': row.describedBy })}
      portaled
      testId="field-parameter"
    />
  )
}
