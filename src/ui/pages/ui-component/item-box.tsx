import type { ReactNode } from 'react'
import {
  type SourceMember,
  withBand,
  withDescription,
  withFallback,
  withSource,
} from '#core/editing/ui-components/item-members.ts'
import { propertiesOfferedTo } from '#core/editing/ui-components/property-choices.ts'
import {
  type UiButtonActionItem,
  type UiComponentItem,
  type UiGaugeItem,
  type UiSourceSlot,
  uiComponentItemSources,
} from '#core/model/ui-components/component-item.ts'
import { UiSlot } from '#core/model/ui-components/item-slots.ts'
import { UiValueSource } from '#core/model/ui-components/value-source.ts'
import { UiSourcePolicy } from '#core/validation/ui-components/source-policy.ts'
import { assertNever } from '#core/values/invariant.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { CheckBox } from '#ui/kit/fields/check-box.tsx'
import { Input } from '#ui/kit/fields/input.tsx'
import { useDraftField } from '#ui/kit/fields/use-draft-field.ts'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { Choice } from '#ui/pages/domain-type/actions/choice.tsx'
import { useFieldFindings } from '#ui/pages/resource/field-findings.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { RemoveButton } from '#ui/pages/resource/remove-button.tsx'
import { ButtonFields } from './button-fields.tsx'
import { useComponentEditing, useComponentReads } from './component-editing.ts'
import { ConditionField } from './conditions.tsx'
import { ReadText } from './read-text.tsx'
import { SourceEditor } from './source-editor.tsx'
import { TemplateFields } from './template-fields.tsx'

/** All that an item shows or does. */
export const ItemBox = ({ item }: { item: UiComponentItem }) => (
  <div
    data-testid="item-box"
    className="@container/item mb-3 rounded-md border border-border bg-surface py-2 pr-3 pl-4"
  >
    <ItemFindings item={item} />
    <ItemFields item={item} />
    <DescriptionField item={item} />
  </div>
)

/** What no single field of the item mends. */
function ItemFindings({ item }: { item: UiComponentItem }) {
  const { findings } = useFieldFindings({ scope: item.id, path: '' }, true)
  return findings.map(({ key, severity, message }) => (
    <div key={key} className="pb-1.5">
      <DiagnosticText severity={severity}>{message}</DiagnosticText>
    </div>
  ))
}

function ItemFields({ item }: { item: UiComponentItem }): ReactNode {
  switch (item.kind) {
    case 'label':
    case 'countdown':
    case 'value':
    case 'image':
      return (
        <>
          <ItemSource item={item} slot={{ kind: 'singleSource', source: item.source }} name="source" />
          {item.kind !== 'value' && <FallbackField item={item} />}
        </>
      )
    case 'gauge':
      return <GaugeFields item={item} />
    case 'buttonAction':
      return <ButtonFields item={item} />
    case 'templateLabel':
      return (
        <>
          <TemplateFields item={item} />
          <FallbackField item={item} />
        </>
      )
    case 'activeToggle':
    case 'interactable':
      return <ConditionField item={item} />
    default:
      return assertNever(item)
  }
}

type ItemSourceProps = {
  item: UiComponentItem
  slot: UiSourceSlot
  /** Where the item has it. */
  name: SourceMember
}

const TEXT = PropertyType.primitive('string')
const NUMBER = PropertyType.primitive('float64')

function ItemSource({ item, slot, name }: ItemSourceProps) {
  const t = useTranslate()
  const { owner } = useComponentReads()
  const { isEditable, editItem } = useComponentEditing()
  const path = UiSlot.ofSource(slot)
  const label = t(`pages:uiComponent.field.${name}`)
  const isNumber = item.kind === 'gauge'
  const change = (source: UiValueSource) => editItem(item.id, (present) => withSource(present, name, source))
  return (
    <FieldRow
      field={{ scope: item.id, path }}
      label={label}
      isRequired={name !== 'min'}
      {...(isEditable &&
        (item.kind === 'value' || item.kind === 'image') && { note: t(`pages:uiComponent.hint.${item.kind}`) })}
      hasRowsInside={slot.source.kind === 'tableBand'}
      end={
        name === 'min' && isEditable && slot.source.kind !== 'unset' ? (
          <RemoveButton name={label} onRemove={() => change(UiValueSource.unset)} />
        ) : undefined
      }
    >
      <SourceEditor
        label={label}
        source={slot.source}
        kinds={UiSourcePolicy.sourceKindsFor(item.kind, slot.kind)}
        properties={propertiesOfferedTo(item.kind, owner.properties.ordered)}
        literalType={isNumber ? NUMBER : TEXT}
        onChange={change}
      />
    </FieldRow>
  )
}

const GAUGE_MEMBERS = { gaugeCurrent: 'current', gaugeMax: 'max', gaugeMin: 'min' } as const

/** The lowest value is 0 unless another one is given. */
function GaugeFields({ item }: { item: UiGaugeItem }) {
  const t = useTranslate()
  const { isEditable, editItem } = useComponentEditing()
  const slots = uiComponentItemSources(item)
  const shown: readonly UiSourceSlot[] =
    item.min === undefined && isEditable ? [...slots, { kind: 'gaugeMin', source: UiValueSource.unset }] : slots
  const clampLabel = t('pages:uiComponent.field.clamp')
  return (
    <>
      {shown.map((slot) => {
        if (!(slot.kind in GAUGE_MEMBERS)) return null
        const name = GAUGE_MEMBERS[slot.kind as keyof typeof GAUGE_MEMBERS]
        return (
          <div key={slot.kind}>
            <ItemSource item={item} slot={slot} name={name} />
            {slot.source.kind === 'tableBand' && name !== 'current' && <BandRows item={item} name={name} />}
          </div>
        )
      })}
      <FieldRow field={{ scope: item.id, path: 'clamp' }} label={clampLabel}>
        <span className="flex h-7 items-center">
          <CheckBox
            aria-label={clampLabel}
            checked={item.clamp === true}
            disabled={!isEditable}
            onCheckedChange={(clamp) =>
              editItem(item.id, (present) => (present.kind === 'gauge' ? { ...present, clamp } : present))
            }
            testId="gauge-clamp"
          />
        </span>
      </FieldRow>
    </>
  )
}

/** Which value lies in the band, and which end of the band counts. */
function BandRows({ item, name }: { item: UiGaugeItem; name: 'max' | 'min' }) {
  const t = useTranslate()
  const { owner } = useComponentReads()
  const { isEditable, editItem } = useComponentEditing()
  const band = item[name]
  if (band?.kind !== 'tableBand') return null
  const change = (members: Parameters<typeof withBand>[2]) =>
    editItem(item.id, (present) => withBand(present, name, members))
  const positionLabel = t('pages:uiComponent.field.position')
  const edgeLabel = t('pages:uiComponent.field.edge')
  return (
    <>
      <FieldRow
        field={{ scope: item.id, path: UiSlot.below(name, 'position') }}
        label={positionLabel}
        level={1}
        isRequired
      >
        <SourceEditor
          label={positionLabel}
          source={band.position}
          kinds={['property', 'literal']}
          properties={propertiesOfferedTo('gauge', owner.properties.ordered)}
          literalType={NUMBER}
          onChange={(position) => change({ position })}
        />
      </FieldRow>
      <FieldRow field={{ scope: item.id, path: UiSlot.below(name, 'edge') }} label={edgeLabel} level={1}>
        {isEditable ? (
          <Choice
            label={edgeLabel}
            value={band.edge}
            options={(['lower', 'upper'] as const).map((edge) => ({
              value: edge,
              label: t(`pages:uiComponent.edge.${edge}`),
            }))}
            disabled={false}
            onChoose={(edge) => change({ edge })}
            testId="band-edge"
          />
        ) : (
          <ReadText>{t(`pages:uiComponent.edge.${band.edge}`)}</ReadText>
        )}
      </FieldRow>
    </>
  )
}

/** For the team; no player sees it. */
function DescriptionField({ item }: { item: UiComponentItem }) {
  const t = useTranslate()
  const { isEditable, editItem } = useComponentEditing()
  const label = t('pages:propertyList.tableHeader.description')
  const { fieldProps } = useDraftField({
    value: item.description ?? '',
    commit(typed) {
      editItem(item.id, (present) => withDescription(present, typed))
      return undefined
    },
  })
  if (!isEditable && item.description === undefined) return null
  return (
    <FieldRow field={{ scope: item.id, path: 'description' }} label={label}>
      {isEditable ? (
        <Input {...fieldProps} aria-label={label} className="h-7!" testId="item-description" />
      ) : (
        <ReadText>{item.description ?? ''}</ReadText>
      )}
    </FieldRow>
  )
}

type FallbackItem = Exclude<UiComponentItem, UiGaugeItem | UiButtonActionItem | { readonly kind: 'value' }>

/** What stands there as long as the row has no value. */
function FallbackField({ item }: { item: FallbackItem }) {
  const t = useTranslate()
  const { isEditable, editItem } = useComponentEditing()
  const label = t('pages:uiComponent.field.fallback')
  const member = item.kind === 'image' ? 'fallback' : 'fallbackText'
  const stored = 'fallback' in item ? item.fallback : 'fallbackText' in item ? item.fallbackText : undefined
  const { fieldProps } = useDraftField({
    value: stored ?? '',
    commit(text) {
      editItem(item.id, (present) => withFallback(present, text))
      return undefined
    },
  })
  if (!isEditable && !stored) return null
  return (
    <FieldRow field={{ scope: item.id, path: member }} label={label}>
      {isEditable ? (
        <Input {...fieldProps} aria-label={label} className="h-7!" testId="item-fallback" />
      ) : (
        <ReadText>{stored ?? ''}</ReadText>
      )}
    </FieldRow>
  )
}
