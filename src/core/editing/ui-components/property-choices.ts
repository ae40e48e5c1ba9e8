import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { UiComponentItemKind } from '#core/model/ui-components/component-item.ts'
import { UiSourcePolicy } from '#core/validation/ui-components/source-policy.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'

const isPlainText = ({ kind }: PropertyType): boolean => kind !== 'localizedString'
const isAny = (): boolean => true

/** What an item of the kind can show. */
const OFFERED: Readonly<Record<UiComponentItemKind, (type: PropertyType) => boolean>> = {
  value: UiSourcePolicy.isScalarCompatiblePropertyType,
  countdown: UiSourcePolicy.isTimestampPropertyType,
  gauge: UiSourcePolicy.isNumericPropertyType,
  label: isAny,
  templateLabel: isAny,
  activeToggle: isAny,
  interactable: isAny,
  image: isPlainText,
  buttonAction: isPlainText,
}

/** In the order of the properties. */
export const propertiesOfferedTo = (
  kind: UiComponentItemKind,
  properties: readonly DomainTypeProperty[],
): readonly DomainTypeProperty[] => properties.filter(({ type }) => OFFERED[kind](type))
