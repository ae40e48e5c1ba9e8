import { formatUnresolvedId } from '#core/messages/labels.ts'
import { type UiTableBandSource, UiValueSource } from '#core/model/ui-components/value-source.ts'
import { UiSourcePolicy } from '#core/validation/ui-components/source-policy.ts'
import { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useComponentReads } from './component-editing.ts'
import { useTypeOptions } from './type-options.ts'

type TableBandFieldsProps = {
  source: UiTableBandSource | undefined
  onChange: (source: UiValueSource) => void
  /** Right after this source was chosen. */
  defaultOpen: boolean
}

export const EMPTY_BAND: UiTableBandSource = {
  kind: 'tableBand',
  table: UiValueSource.unset,
  position: UiValueSource.unset,
  edge: 'upper',
}

/** The list of numbers among which a value lies. It stands in the one row of a type. */
export function TableBandFields({ source = EMPTY_BAND, onChange, defaultOpen }: TableBandFieldsProps) {
  const t = useTranslate()
  const { companionOf } = useComponentReads()
  const { typeOptions, isExtension } = useTypeOptions()
  const { sourceDomainTypeId: typeId, table } = source
  const owner = typeId && companionOf(typeId)
  const tablesOf = (id: DomainTypeId) =>
    companionOf(id)?.properties.ordered.filter(({ type }) => UiSourcePolicy.isNumericListPropertyType(type)) ?? []
  function chooseType(sourceDomainTypeId: DomainTypeId): void {
    const [only, ...others] = tablesOf(sourceDomainTypeId)
    const hasOne = only !== undefined && others.length === 0
    onChange({ ...source, sourceDomainTypeId, table: hasOne ? UiValueSource.property(only.id) : UiValueSource.unset })
  }
  const tableId = table.kind === 'property' ? table.propertyId : undefined
  return (
    <span className="grid min-w-0 flex-1 grid-cols-2">
      <span className="flex min-w-0 border-border not-first:border-l">
        <SearchableSelect
          portaled
          value={typeId}
          valueLabel={typeId && (owner?.name ?? formatUnresolvedId(t, typeId))}
          options={() => typeOptions((id) => companionOf(id)?.isProjectSingleEntry === true)}
          onValueChange={(chosen) => isExtension(chosen, chooseType) || chooseType(DomainTypeId.trusted(chosen))}
          placeholder={t('pages:uiComponent.choose.type')}
          searchPlaceholder={t('pages:uiComponent.choose.searchTypes')}
          emptyText={t('pages:uiComponent.choose.noType')}
          aria-label={t('pages:uiComponent.field.type')}
          defaultOpen={defaultOpen && typeId === undefined}
          testId="band-type"
        />
      </span>
      <span className="flex min-w-0 border-border not-first:border-l">
        <SearchableSelect
          portaled
          value={tableId}
          valueLabel={tableId && (owner?.properties.byId.get(tableId)?.name ?? formatUnresolvedId(t, tableId))}
          options={() => (typeId ? tablesOf(typeId) : []).map(({ id, name }) => ({ value: id, label: name }))}
          onValueChange={(chosen) => onChange({ ...source, table: UiValueSource.property(PropertyId.trusted(chosen)) })}
          placeholder={t('pages:uiComponent.choose.table')}
          searchPlaceholder={t('pages:resource.property.search')}
          emptyText={t('pages:resource.property.none')}
          aria-label={t('pages:uiComponent.field.property')}
          testId="band-table"
        />
      </span>
    </span>
  )
}
