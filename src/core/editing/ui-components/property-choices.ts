/*
 * Filters the properties of a type down to those an item of a given kind can be bound to. Each
 * kind has one test on the property type, mostly taken from UiSourcePolicy.
 */
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { UiComponentItemKind } from '#core/model/ui-components/component-item.ts'
import { UiSourcePolicy } from '#core/validation/ui-components/source-policy.ts'
import { PropertyType } from '#core/values/types/property-type.ts'

/**
 * Turns away localized strings only, so a number passes as well.
 */
const isPlainText = ({ kind }: PropertyType): boolean => kind !== 'localizedString'
/**
 * Conditions of activeToggle and interactable can start from any property that is not an action.
 */
const isValue = (type: PropertyType): boolean => !PropertyType.isAction(type)

/** What an item of the kind can show. */
const OFFERED: Readonly<Record<UiComponentItemKind, (type: PropertyType) => boolean>> = {
  value: UiSourcePolicy.isScalarCompatiblePropertyType,
  countdown: UiSourcePolicy.isTimestampPropertyType,
  gauge: UiSourcePolicy.isNumericPropertyType,
  label: UiSourcePolicy.isTextCompatiblePropertyType,
  templateLabel: UiSourcePolicy.isTextCompatiblePropertyType,
  activeToggle: isValue,
  interactable: isValue,
  image: PropertyType.isScalar,
  buttonAction: isPlainText,
}

/** In the order of the properties. */
export const propertiesOfferedTo = (
  kind: UiComponentItemKind,
  properties: readonly DomainTypeProperty[],
): readonly DomainTypeProperty[] => properties.filter(({ type }) => OFFERED[kind](type))
