import { useState } from 'react'
import { languageOf } from '#core/messages/language.ts'
import { type UiForeignRowSource, UiValueSource } from '#core/model/ui-components/value-source.ts'
import { UiSourcePolicy } from '#core/validation/ui-components/source-policy.ts'
import { DomainTypeId, DomainTypeInstanceId, PropertyId } from '#core/values/names/identifiers.ts'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { referenceOptions } from '#ui/pages/master-data-grid/cells/ref-options.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useComponentEditing, useComponentReads } from './component-editing.ts'
import { useTypeOptions } from './type-options.ts'

/** Stored once all three are chosen. */
type Picks = Partial<Omit<UiForeignRowSource, 'kind'>>

type ForeignRowFieldsProps = {
  source: UiForeignRowSource | undefined
  onChange: (source: UiValueSource) => void
}

/** A value of one row of a type: three choices in one frame. Another type begins them anew. */
export function ForeignRowFields({ source, onChange }: ForeignRowFieldsProps) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const { project, pkg } = usePackagePage()
  const { companionOf } = useComponentReads()
  const { isEditable } = useComponentEditing()
  const { typeOptions, unlessExtending } = useTypeOptions()
  const [picked, setPicked] = useState<Picks>({})
  const picks: Picks = source ?? picked
  const { sourceDomainTypeId: typeId, rowId, propertyId } = picks
  const owner = typeId && companionOf(typeId)
  const properties = owner?.properties.ordered.filter(({ type }) => UiSourcePolicy.isNamedRowPropertyType(type)) ?? []
  const rowsOf = (id: DomainTypeId) => {
    const target = { packageId: pkg.id, declaringPackageId: pkg.id, targetTypeId: id }
    return referenceOptions({ ...target, project, value: undefined, language, t })
  }
  function pick(next: Picks): void {
    setPicked(next)
    const { sourceDomainTypeId, rowId: row, propertyId: property } = next
    const isWhole = sourceDomainTypeId !== undefined && row !== undefined && property !== undefined
    const whole = isWhole
      ? ({ kind: 'foreignRow', sourceDomainTypeId, rowId: row, propertyId: property } as const)
      : UiValueSource.unset
    if (isWhole || source !== undefined) onChange(whole)
  }
  function chooseType(chosen: string): void {
    const sourceDomainTypeId = DomainTypeId.trusted(chosen)
    const [only, ...others] = rowsOf(sourceDomainTypeId)
    const hasOne = only !== undefined && others.length === 0
    pick({ sourceDomainTypeId, ...(hasOne && { rowId: DomainTypeInstanceId.trusted(only.value) }) })
  }
  const common = { disabled: !isEditable, portaled: true }
  return (
    <span data-wide className="grid min-w-0 flex-1 grid-cols-3 @max-[512px]/page:grid-cols-1">
      <span className="flex min-w-0 border-border not-first:border-l">
        <SearchableSelect
          {...common}
          value={typeId}
          valueLabel={typeId && (owner?.name ?? typeId)}
          options={typeOptions}
          onValueChange={unlessExtending(chooseType)}
          placeholder={t('pages:uiComponent.choose.type')}
          searchPlaceholder={t('pages:uiComponent.choose.searchTypes')}
          emptyText={t('pages:uiComponent.choose.noType')}
          aria-label={t('pages:uiComponent.field.type')}
          testId="row-type"
        />
      </span>
      <span className="flex min-w-0 border-border not-first:border-l">
        <SearchableSelect
          {...common}
          value={rowId}
          valueLabel={rowId}
          options={() => (typeId === undefined ? [] : rowsOf(typeId))}
          onValueChange={(chosen) => pick({ ...picks, rowId: DomainTypeInstanceId.trusted(chosen) })}
          placeholder={t('pages:uiComponent.choose.row')}
          searchPlaceholder={t('pages:uiComponent.choose.searchRows')}
          emptyText={t('pages:uiComponent.choose.noRow')}
          aria-label={t('pages:uiComponent.field.row')}
          testId="row-id"
        />
      </span>
      <span className="flex min-w-0 border-border not-first:border-l">
        <SearchableSelect
          {...common}
          value={propertyId}
          valueLabel={propertyId && (owner?.properties.byId.get(propertyId)?.name ?? propertyId)}
          options={() => properties.map(({ id, name }) => ({ value: id, label: name }))}
          onValueChange={(chosen) => pick({ ...picks, propertyId: PropertyId.trusted(chosen) })}
          placeholder={t('pages:resource.property.choose')}
          searchPlaceholder={t('pages:resource.property.search')}
          emptyText={t('pages:resource.property.none')}
          aria-label={t('pages:uiComponent.field.property')}
          testId="row-property"
        />
      </span>
    </span>
  )
}
