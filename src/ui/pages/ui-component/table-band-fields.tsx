import { EMPTY_BAND, isBandTable, withBandType } from '#core/editing/ui-components/source-changes.ts'
import { type UiTableBandSource, UiValueSource } from '#core/model/ui-components/value-source.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useComponentReads } from './component-editing.ts'
import { PropertyChoice, TypeChoice } from './type-and-property.tsx'

type TableBandFieldsProps = {
  source: UiTableBandSource | undefined
  onChange: (source: UiValueSource) => void
  /** Right after this source was chosen. */
  defaultOpen: boolean
}

/** The list of numbers among which a value lies. It stands in the one row of a type. */
export function TableBandFields({ source = EMPTY_BAND, onChange, defaultOpen }: TableBandFieldsProps) {
  const t = useTranslate()
  const { companionOf } = useComponentReads()
  const { sourceDomainTypeId: typeId, table } = source
  return (
    <span className="grid min-w-0 flex-1 grid-cols-2">
      <span className="flex min-w-0 border-border not-first:border-l">
        <TypeChoice
          typeId={typeId}
          isMeant={(id) => companionOf(id)?.isProjectSingleEntry === true}
          onChoose={(chosen) => onChange(withBandType(source, chosen, companionOf(chosen)?.properties.ordered ?? []))}
          defaultOpen={defaultOpen}
          testId="band-type"
        />
      </span>
      <span className="flex min-w-0 border-border not-first:border-l">
        <PropertyChoice
          typeId={typeId}
          propertyId={table.kind === 'property' ? table.propertyId : undefined}
          isMeant={isBandTable}
          onChoose={(chosen) => onChange({ ...source, table: UiValueSource.property(chosen) })}
          placeholder={t('pages:uiComponent.choose.table')}
          testId="band-table"
        />
      </span>
    </span>
  )
}
