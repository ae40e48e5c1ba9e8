import { type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import type { DomainTypeStructuralError } from '#core/model/domain-types/domain-type-error.ts'

type NamesProperty = { readonly propertyName: string }

const property = ({ propertyName }: NamesProperty) => ({ property: propertyName })

export const TYPE_FAULTS: WordingTable<'validation:typeFault', DomainTypeStructuralError, 'code'> = {
  duplicatePropertyId: ['giveOtherId', ({ propertyId }) => ({ id: propertyId })],
  duplicatePropertyName: ['renameOne', property],
  reservedPropertyName: ['enterOtherName', property],
  inlineElementHintUnsupported: ['bindToOther', property],
  inlineListHintUnsupported: ['bindToOther', property],
  inlineMasterDataScalarUnsupported: ['bindToOther', property],
  inlineNamedMasterDataUnsupported: ['bindToOther', property],
  localizedStringRequiresAssetDelivery: ['bindToAssets', property],
  elementPropertyHintUnsupported: ['bindToOther', property],
  compositeKeyMemberHintUnsupported: ['bindOrTakeOutOfKey', property],
  elementKeyMemberHintNotMasterData: ['bindOrTakeOutOfKey', property],
  identityKeyDuplicateMember: ['removeOne'],
  identityKeyMemberTypeUnsupported: ['takeOutOfKey', property],
  identityKeyReservedIdMember: ['takeOutOfKey'],
  identityKeyUnknownMember: ['takeOutOfKey'],
  identityModeConflict: ['removeKeyOrAllowRows', ({ typeName }) => ({ type: typeName })],
}

/** What a type cannot hold or be. */
export const wordTypeFault = wordedBy(
  'validation:typeFault',
  TYPE_FAULTS,
  ({ code }: DomainTypeStructuralError) => code,
)
