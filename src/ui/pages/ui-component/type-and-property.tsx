/*
 * Two searchable selects, one for a type and one for a property of a given type. Both are
 * controlled: the chosen id comes in as a prop and a choice goes out through `onChoose`, so the
 * caller holds the state. Labels are looked up through `companionOf`, and an id that it does not
 * resolve still gets a text from `formatUnresolvedId`.
 */
import { formatUnresolvedId } from '#core/messages/labels.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useComponentReads } from './component-editing.ts'
import { useTypeOptions } from './type-options.ts'

type TypeChoiceProps = {
  typeId: DomainTypeId | undefined
  /** Without it all types of the package are offered. */
  isMeant?: (typeId: DomainTypeId) => boolean
  onChoose: (typeId: DomainTypeId) => void
  /** As long as nothing is chosen. */
  defaultOpen: boolean
  testId: string
}

/** The type that has a value, which may be one that is extended for it. */
export function TypeChoice({ typeId, isMeant, onChoose, defaultOpen, testId }: TypeChoiceProps) {
  const t = useTranslate()
  const { companionOf } = useComponentReads()
  // `isExtension` has to see the chosen value before it is taken for an id. For the extra entry it
  // answers true, so `||` skips the direct call, and `onChoose` is handed over to receive the
  // extended type instead.
  const { typeOptions, isExtension } = useTypeOptions()
  return (
    <SearchableSelect
      portaled
      value={typeId}
      valueLabel={typeId && (companionOf(typeId)?.name ?? formatUnresolvedId(t, typeId))}
      options={() => typeOptions(isMeant)}
      onValueChange={(chosen) => isExtension(chosen, onChoose) || onChoose(DomainTypeId.trusted(chosen))}
      placeholder={t('pages:uiComponent.choose.type')}
      searchPlaceholder={t('pages:uiComponent.choose.searchTypes')}
      emptyText={t('pages:uiComponent.choose.noType')}
      aria-label={t('pages:uiComponent.field.type')}
      defaultOpen={defaultOpen && typeId === undefined}
      testId={testId}
    />
  )
}

type PropertyChoiceProps = {
  typeId: DomainTypeId | undefined
  propertyId: PropertyId | undefined
  /**
   * Narrows only what is offered. A `propertyId` that is already set keeps its label even when
   * this refuses it.
   */
  isMeant: (property: DomainTypeProperty) => boolean
  onChoose: (propertyId: PropertyId) => void
  placeholder: string
  testId: string
}

/** The property of that type. */
export function PropertyChoice({ typeId, propertyId, isMeant, onChoose, placeholder, testId }: PropertyChoiceProps) {
  const t = useTranslate()
  const { companionOf } = useComponentReads()
  // Undefined without a type and also for a type that is not resolved. The list is then empty, and
  // a property that is still set shows as unresolved.
  const properties = typeId && companionOf(typeId)?.properties
  return (
    <SearchableSelect
      portaled
      value={propertyId}
      valueLabel={propertyId && (properties?.byId.get(propertyId)?.name ?? formatUnresolvedId(t, propertyId))}
      options={() => (properties?.ordered ?? []).filter(isMeant).map(({ id, name }) => ({ value: id, label: name }))}
      onValueChange={(chosen) => onChoose(PropertyId.trusted(chosen))}
      placeholder={placeholder}
      searchPlaceholder={t('pages:resource.property.search')}
      emptyText={t('pages:resource.property.none')}
      aria-label={t('pages:uiComponent.field.property')}
      testId={testId}
    />
  )
}
