import { useState } from 'react'
import { typeText } from '#core/editing/domain-type/views/property-type-text.ts'
import { typedSource } from '#core/editing/ui-components/source-changes.ts'
import { formatUnresolvedId } from '#core/messages/labels.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { UiValueSource } from '#core/model/ui-components/value-source.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { type ParameterType, PropertyType } from '#core/values/types/property-type.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { PropertyField } from '#ui/pages/resource/property-field.tsx'
import { type FieldSource, SourceField } from '#ui/pages/resource/source-field.tsx'
import { ParameterValue } from '#ui/pages/transform-call/parameter-value.tsx'
import { useComponentEditing, useComponentReads } from './component-editing.ts'
import { ForeignRowFields } from './foreign-row-fields.tsx'
import { sourceText } from './item-summary.ts'
import { ReadText, useItemWords } from './read-text.tsx'
import { TableBandFields } from './table-band-fields.tsx'

type SourceKind = Exclude<UiValueSource['kind'], 'unset'>

/** As the list of sources calls them, whatever the page. */
const SHOWN_SOURCES = {
  property: 'domainProperty',
  literal: 'static',
  foreignRow: 'otherRow',
  tableBand: 'tableBand',
} as const satisfies Record<SourceKind, FieldSource>

const KINDS = Object.keys(SHOWN_SOURCES) as readonly SourceKind[]

type SourceEditorProps = {
  label: string
  source: UiValueSource
  /** Where the value can come from. */
  kinds: readonly SourceKind[]
  /** Those that fit. */
  properties: readonly DomainTypeProperty[]
  /** Of a fixed value. */
  literalType: PropertyType
  onChange: (source: UiValueSource) => void
  /** A further source, which the caller stores in another way. */
  further?: { readonly source: FieldSource; readonly onChoose: () => void } | undefined
}

/** Where an item takes a value from, and the value. */
export function SourceEditor(props: SourceEditorProps) {
  const { isEditable } = useComponentEditing()
  const words = useItemWords()
  return isEditable ? <EditedSource {...props} /> : <ReadText>{sourceText(props.source, words)}</ReadText>
}

function EditedSource(props: SourceEditorProps) {
  const { source, kinds, onChange, further } = props
  /** Chosen while nothing stands there yet. */
  const [wanted, setWanted] = useState<SourceKind>()
  const [first = 'property'] = kinds
  const kind = source.kind === 'unset' ? (wanted ?? first) : source.kind
  const offered = KINDS.filter((each) => kinds.includes(each) || each === kind)
  const hasChoice = offered.length > 1 || further !== undefined
  return (
    <SourceField
      source={SHOWN_SOURCES[kind]}
      {...(hasChoice && {
        sources: () => [
          ...offered.map((each) => ({ source: SHOWN_SOURCES[each] })),
          ...(further ? [{ source: further.source }] : []),
        ],
      })}
      onChooseSource={(chosen: FieldSource) => {
        if (chosen === further?.source) {
          further.onChoose()
          return
        }
        setWanted(offered.find((each) => SHOWN_SOURCES[each] === chosen))
        onChange(UiValueSource.unset)
      }}
    >
      <SourceValue {...props} kind={kind} wasChosen={wanted === kind} />
    </SourceField>
  )
}

function SourceValue({ kind, wasChosen, ...props }: SourceEditorProps & { kind: SourceKind; wasChosen: boolean }) {
  const t = useTranslate()
  const { owner } = useComponentReads()
  const { pkg } = usePackagePage()
  const { label, source, properties, literalType, onChange } = props
  switch (kind) {
    case 'property': {
      const propertyId = source.kind === 'property' ? source.propertyId : undefined
      return (
        <PropertyField
          value={propertyId}
          valueLabel={propertyId && (owner.properties.byId.get(propertyId)?.name ?? formatUnresolvedId(t, propertyId))}
          optionsOf={() =>
            properties.map(({ id, name, type }) => ({ value: id, label: name, description: typeText(t, type) }))
          }
          onChoose={(chosen) => onChange(UiValueSource.property(PropertyId.trusted(chosen)))}
          defaultOpen={wasChosen && source.kind === 'unset'}
        />
      )
    }
    case 'literal':
      return (
        <ParameterValue
          label={label}
          type={literalTypeOf(literalType)}
          declaringPackageId={pkg.id}
          value={source.kind === 'literal' ? source.value : null}
          onChange={(value) => onChange(typedSource(value))}
          commitOn="confirm"
          testId="literal-value"
        />
      )
    case 'foreignRow':
      return (
        <ForeignRowFields
          source={source.kind === 'foreignRow' ? source : undefined}
          onChange={onChange}
          defaultOpen={wasChosen}
        />
      )
    case 'tableBand':
      return (
        <TableBandFields
          source={source.kind === 'tableBand' ? source : undefined}
          onChange={onChange}
          defaultOpen={wasChosen}
        />
      )
  }
}

/** Texts in several languages are compared with one text, and lists with nothing. */
const literalTypeOf = (type: PropertyType): ParameterType =>
  PropertyType.isScalar(type) ? type : PropertyType.primitive('string')
