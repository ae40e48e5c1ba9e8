import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { TransactionAction } from '#core/catalog/models/service-catalog.ts'
import { getTransactionActionEntries, type OfferedTransactionAction } from '#core/catalog/schema/form-schema.ts'
import { fieldText, firstLine } from '#core/messages/labels/catalog-names.ts'
import { type Language, languageOf } from '#core/messages/language.ts'
import { KvxActionName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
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
  rankOf,
  defaultOpen = false,
  portaled = false,
}: ActionSelectorProps) {
  const t = useTranslate()
  const catalog = useCatalogStore((state) => state.catalog)
  const language = languageOf(useLanguage())
  const chosen = catalog.getTransactionActionEntry(UnverifiedKvxActionName(value))
  const optionsOf = () =>
    inOrderOf(getTransactionActionEntries(catalog, category), rankOf).map(
      ({ service, action, actionName }): SearchableOption => ({
        value: actionName,
        label: textOf(action, language),
        description: `${service.displayName} · ${KvxActionName.localName(actionName)}`,
        // Nobody speaks of acquiring and consuming.
        synonyms: category === 'verify' ? '' : t(`pages:actionTransformEditor.searchWords.${category}`),
        // Gold is an item, and no action says so. English words are typed in every language.
        keywords: `${textsOf(service.getSelectableRootModel(), language)} ${textOf(action, 'en')}`,
      }),
    )
  return (
    <SearchableSelect
      value={value}
      onValueChange={(name) => onChange(KvxActionName.trusted(name))}
      valueLabel={chosen?.action.category === category ? textOf(chosen.action, language) : undefined}
      options={optionsOf}
      placeholder={value || t('pages:actionTransformEditor.selectAction')}
      searchPlaceholder={t('pages:masterDataResourceEditor.searchActions')}
      emptyText={t('pages:masterDataResourceEditor.noActionsFound')}
      aria-label={label}
      {...(disabled && { disabled })}
      defaultOpen={defaultOpen}
      portaled={portaled}
      testId="action-selector"
    />
  )
}

/** What an action does, where nobody can choose another one. */
export function ActionText({ actionName }: { readonly actionName: string }) {
  const language = languageOf(useLanguage())
  const entry = useCatalogStore(({ catalog }) => catalog.getTransactionActionEntry(UnverifiedKvxActionName(actionName)))
  return <span className="py-1">{entry === undefined ? actionName : textOf(entry.action, language)}</span>
}

/** What there is to know about an action before it is filled in. */
export function useActionNote(actionName: string): string | undefined {
  const language = languageOf(useLanguage())
  const entry = useCatalogStore(({ catalog }) => catalog.getTransactionActionEntry(UnverifiedKvxActionName(actionName)))
  return entry && fieldText({ name: actionName, ...entry.action }, language).tip
}

const textOf = ({ action, description }: TransactionAction, language: Language): string =>
  firstLine(description, language) || KvxActionName.localName(action)

const textsOf = (model: ModelCatalog | undefined, language: Language): string =>
  model === undefined ? '' : (model.description[language] ?? model.description.en)

const inOrderOf = (
  offered: readonly OfferedTransactionAction[],
  rankOf: ActionSelectorProps['rankOf'],
): readonly OfferedTransactionAction[] =>
  rankOf === undefined ? offered : offered.toSorted((a, b) => rankOf(a) - rankOf(b))
