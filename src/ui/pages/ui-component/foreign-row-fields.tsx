import { createContext, useContext } from 'react'
import { pickedSource, type RowPicks } from '#core/editing/ui-components/source-changes.ts'
import { languageOf } from '#core/messages/language.ts'
import { joinSentences } from '#core/messages/name-list.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { UiForeignRowSource, UiValueSource } from '#core/model/ui-components/value-source.ts'
import { UiSourcePolicy } from '#core/validation/ui-components/source-policy.ts'
import { type DomainTypeId, DomainTypeInstanceId } from '#core/values/names/identifiers.ts'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { referenceOptions } from '#ui/pages/master-data-grid/cells/ref-options.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { PropertyChoice, TypeChoice } from './type-and-property.tsx'

type RowPicksState = { readonly picks: RowPicks; readonly setPicks: (picks: RowPicks) => void }

/** What is chosen as long as that is not all. */
export const RowPicksContext = createContext<RowPicksState>({ picks: {}, setPicks() {} })

/** What is still to be chosen; nothing as long as no type is. */
export function missingOf({ sourceDomainTypeId, rowId, propertyId }: RowPicks, t: Translate): string | undefined {
  if (sourceDomainTypeId === undefined) return undefined
  return joinSentences(t, [
    ...(rowId === undefined ? [t('pages:uiComponent.choose.rowMissing')] : []),
    ...(propertyId === undefined ? [t('validation:remedy.chooseProperty')] : []),
  ])
}

const PICK_CLASSES = 'flex min-w-0 border-border not-first:border-l @max-[512px]/page:border-l-0'

type ForeignRowFieldsProps = {
  source: UiForeignRowSource | undefined
  onChange: (source: UiValueSource) => void
  /** Right after this source was chosen. */
  defaultOpen: boolean
}

/** A value of one row of a type: three choices in one frame. Another type begins them anew. */
export function ForeignRowFields({ source, onChange, defaultOpen }: ForeignRowFieldsProps) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const { project, pkg } = usePackagePage()
  const { picks: picked, setPicks } = useContext(RowPicksContext)
  const picks: RowPicks = source ?? picked
  const { sourceDomainTypeId: typeId, rowId, propertyId } = picks
  const rowsOf = (id: DomainTypeId) => {
    const target = { packageId: pkg.id, declaringPackageId: pkg.id, targetTypeId: id }
    return referenceOptions({ ...target, project, value: undefined, language, t })
  }
  function pick(next: RowPicks): void {
    setPicks(next)
    const value = pickedSource(next)
    if (value.kind !== 'unset' || source !== undefined) onChange(value)
  }
  return (
    <span data-wide className="grid min-w-0 flex-1 grid-cols-3 @max-[512px]/page:grid-cols-1">
      <span className={PICK_CLASSES}>
        <TypeChoice
          typeId={typeId}
          onChoose={(chosen) => pick({ sourceDomainTypeId: chosen })}
          defaultOpen={defaultOpen}
          testId="row-type"
        />
      </span>
      <span className={PICK_CLASSES}>
        <SearchableSelect
          portaled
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
      <span className={PICK_CLASSES}>
        <PropertyChoice
          typeId={typeId}
          propertyId={propertyId}
          isMeant={({ type }) => UiSourcePolicy.isNamedRowPropertyType(type)}
          onChoose={(chosen) => pick({ ...picks, propertyId: chosen })}
          placeholder={t('pages:resource.property.choose')}
          testId="row-property"
        />
      </span>
    </span>
  )
}
