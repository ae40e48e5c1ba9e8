import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { type UiTableBandSource, UiValueSource } from '#core/model/ui-components/value-source.ts'
import { UiSourcePolicy } from '#core/validation/ui-components/source-policy.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useComponentReads } from './component-editing.ts'
import { PropertyChoice, TypeChoice } from './type-and-property.tsx'

type TableBandFieldsProps = {
  source: UiTableBandSource | undefined
  onChange: (source: UiValueSource) => void
  /** Right after this source was chosen. */
  defaultOpen: boolean
}

const EMPTY_BAND: UiTableBandSource = {
  kind: 'tableBand',
  table: UiValueSource.unset,
  position: UiValueSource.unset,
  edge: 'upper',
}

const isTable = ({ type }: DomainTypeProperty): boolean => UiSourcePolicy.isNumericListPropertyType(type)

/** The list of numbers among which a value lies. It stands in the one row of a type. */
export function TableBandFields({ source = EMPTY_BAND, onChange, defaultOpen }: TableBandFieldsProps) {
  const t = useTranslate()
  const { companionOf } = useComponentReads()
  const { sourceDomainTypeId: typeId, table } = source
  function chooseType(sourceDomainTypeId: DomainTypeId): void {
    const [only, ...others] = companionOf(sourceDomainTypeId)?.properties.ordered.filter(isTable) ?? []
    const hasOne = only !== undefined && others.length === 0
    onChange({ ...source, sourceDomainTypeId, table: hasOne ? UiValueSource.property(only.id) : UiValueSource.unset })
  }
  return (
    <span className="grid min-w-0 flex-1 grid-cols-2">
      <span className="flex min-w-0 border-border not-first:border-l">
        <TypeChoice
          typeId={typeId}
          isMeant={(id) => companionOf(id)?.isProjectSingleEntry === true}
          onChoose={chooseType}
          defaultOpen={defaultOpen}
          testId="band-type"
        />
      </span>
      <span className="flex min-w-0 border-border not-first:border-l">
        <PropertyChoice
          typeId={typeId}
          propertyId={table.kind === 'property' ? table.propertyId : undefined}
          isMeant={isTable}
          onChoose={(chosen) => onChange({ ...source, table: UiValueSource.property(chosen) })}
          placeholder={t('pages:uiComponent.choose.table')}
          testId="band-table"
        />
      </span>
    </span>
  )
}
