import { useMemo } from 'react'
import { getTransactionActionEntries, type OfferedTransactionAction } from '#core/catalog/schema/form-schema.ts'
import { firstLine } from '#core/messages/findings/project-names.ts'
import { languageOf } from '#core/messages/language.ts'
import { KvxActionName } from '#core/values/names/catalog-names.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import type { SearchableOption } from '#ui/kit/fields/option-filter.ts'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'

type ActionSelectorProps = {
  readonly category: ActionCategory
  /** The name of the action; empty while none is chosen. */
  readonly value: string
  readonly onChange: (actionName: KvxActionName) => void
  readonly label: string
  readonly disabled?: boolean | undefined
  readonly invalid?: boolean
  /** The lowest stand first. The same function as long as it gives the same. */
  readonly rankOf?: ((offered: OfferedTransactionAction) => number) | undefined
  /** Right after a place for an action was added. */
  readonly defaultOpen?: boolean
  /** Not inside a dialog. */
  readonly portaled?: boolean
}

/** The actions of a category, by what they do. */
export function ActionSelector({
  category,
  value,
  onChange,
  label,
  disabled,
  invalid,
  rankOf,
  defaultOpen = false,
  portaled = false,
}: ActionSelectorProps) {
  const t = useTranslate()
  const catalog = useCatalogStore((state) => state.catalog)
  const language = languageOf(useLanguage())
  const options = useMemo(
    () =>
      inOrderOf(getTransactionActionEntries(catalog, category), rankOf).map(
        ({ service, action, actionName }): SearchableOption => ({
          value: actionName,
          label: firstLine(action.description, language) || KvxActionName.localName(actionName),
          description: `${service.displayName} · ${KvxActionName.localName(actionName)}`,
        }),
      ),
    [catalog, category, language, rankOf],
  )
  return (
    <SearchableSelect
      value={value}
      onValueChange={(name) => onChange(KvxActionName.trusted(name))}
      options={options}
      placeholder={value || t('pages:actionTransformEditor.selectAction')}
      searchPlaceholder={t('pages:masterDataResourceEditor.searchActions')}
      emptyText={t('pages:masterDataResourceEditor.noActionsFound')}
      aria-label={label}
      {...(disabled && { disabled })}
      {...(invalid && { 'aria-invalid': true })}
      defaultOpen={defaultOpen}
      portaled={portaled}
      testId="action-selector"
    />
  )
}

const inOrderOf = (
  offered: readonly OfferedTransactionAction[],
  rankOf: ActionSelectorProps['rankOf'],
): readonly OfferedTransactionAction[] =>
  rankOf === undefined ? offered : offered.toSorted((a, b) => rankOf(a) - rankOf(b))
