import type { ResolvedDelegatedAction } from '#core/model/compiled-types/delegated-actions/delegated-actions.ts'
import type { UiComponentItem, UiSourceSlot } from '#core/model/ui-components/component-item.ts'
import { UiValueSource } from '#core/model/ui-components/value-source.ts'
import { assertNever } from '#core/values/invariant.ts'
import { PropertyType } from '#core/values/types/property-type.ts'

type SourceKind = Exclude<UiValueSource['kind'], 'unset'>

const FIXED_OR_PROPERTY: readonly SourceKind[] = ['property', 'literal']
const PROPERTY_ALONE: readonly SourceKind[] = ['property']

/** Which values fit where, for checks and for what editors offer. */
export const UiSourcePolicy = {
  isNumericPropertyType: PropertyType.isNumericPrimitive,
  isTimestampPropertyType: PropertyType.isTimestampPrimitive,

  /** Whether one text shows the whole value; that of a reference is the id of its row. */
  isScalarCompatiblePropertyType: ({ kind }: PropertyType): boolean => kind === 'primitive' || kind === 'ref',

  /** What a text can hold: a list or a record has no words of its own. */
  isTextCompatiblePropertyType: (type: PropertyType): boolean =>
    PropertyType.isScalar(type) || type.kind === 'localizedString',

  isNumericListPropertyType: (type: PropertyType): boolean =>
    type.kind === 'list' &&
    type.elementType.kind !== 'inlineElement' &&
    PropertyType.isNumericPrimitive(type.elementType),

  isBoolListPropertyType: (type: PropertyType): boolean =>
    type.kind === 'list' && type.elementType.kind !== 'inlineElement' && PropertyType.isBoolPrimitive(type.elementType),

  /** Of a row that a condition names. */
  isNamedRowPropertyType: (type: PropertyType): boolean =>
    PropertyType.isBoolPrimitive(type) || PropertyType.isNumericPrimitive(type),

  literalIsNumeric: UiValueSource.literalIsNumeric,

  /** Whether the game has a method for the action. Others are mended where they are declared. */
  isSelectableDelegatedAction: (action: ResolvedDelegatedAction): boolean =>
    action.kind === 'resolved' &&
    action.methodNameCollisions.length === 0 &&
    action.parameterClassification.every(({ kind }) => kind !== 'unresolvable'),

  /** Where a field of an item can take its value from. */
  sourceKindsFor(itemKind: UiComponentItem['kind'], slotKind: UiSourceSlot['kind']): readonly SourceKind[] {
    switch (slotKind) {
      case 'singleSource':
        return itemKind === 'value' || itemKind === 'countdown' ? PROPERTY_ALONE : FIXED_OR_PROPERTY
      case 'gaugeMax':
      case 'gaugeMin':
        return [...FIXED_OR_PROPERTY, 'tableBand']
      case 'gaugeCurrent':
      case 'templateSource':
      case 'buttonArgument':
        return FIXED_OR_PROPERTY
      default:
        return assertNever(slotKind)
    }
  },

  /** Where a condition can take what it tests or compares. */
  operandKinds: [...FIXED_OR_PROPERTY, 'foreignRow'] satisfies readonly SourceKind[] as readonly SourceKind[],
}
