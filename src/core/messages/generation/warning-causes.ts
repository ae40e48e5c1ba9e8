import type { EzPropertyPathIssue } from '#core/catalog/bind/ez-property-path.ts'
import type { RowScopeIssueKind } from '#core/rows/row-scopes/row-scope-issue.ts'
import type { BinderWarning } from '#core/validation/generated-code/binder-warnings.ts'
import type { Cause, Causes } from './warning-words.ts'

type OfKind<Kind extends BinderWarning['kind']> = Extract<BinderWarning, { readonly kind: Kind }>

export const CHILD_ROW_CAUSES: Causes<OfKind<'childNotRestorable'>['refusal']> = {
  noParentRef: ['noReference', 'letRefer'],
  multipleParentRefs: ['severalReferences', 'keepOneReference'],
  multipleSources: ['severalSenders', 'keepOne'],
  noHostLoader: ['actionsNotLoaded', 'correctOthers'],
  noCompositeKey: ['idNotFromProperties', 'makeIdWithReference'],
  compositeLacksParentRef: ['keyWithoutReference', 'addReferenceToKey'],
  compositeMemberAssetDelivery: ['keyPartFromAssets', 'takeOutOfKeyNamed'],
  compositeMemberTypeUnsupported: ['keyPartUnfit', 'takeOutOfKey'],
  requiredPropertyNotCarried: ['notInActions', 'chooseAssetsFor'],
  propertyNotRestorable: ['notReadBack', 'chooseAssetsFor'],
  restorabilityFailed: ['actionsFaulty', 'correctOthers'],
}

export const KEY_CAUSES: Causes<OfKind<'loaderKeySourceUnresolved'>['problem']['issue']['kind']> = {
  foreignIdentityUnreachable: ['noReference', 'letRefer'],
  selectedReferenceUnavailable: ['referenceUnknown', 'chooseRowsTogether'],
  mountPathUnresolvable: ['keyTypeMissing', 'chooseOtherProperty'],
  propertyMissing: ['keyPropertyMissing', 'chooseOtherProperty'],
  parentMissing: ['keyResourceMissing', 'chooseOtherParent'],
  parentProviderInvalid: ['keyNotAbove', 'chooseOtherProperty'],
  refChainInvalid: ['keyReferenceBroken', 'chooseOtherProperty'],
  namespaceAmbiguous: ['severalNamespaces', 'chooseMasterData'],
}

export const MEMBERSHIP_CAUSES: Causes<OfKind<'arrayMembershipUnwritten'>['issue']> = {
  allStale: ['chosenPropertyUnfit', 'choosePropertyAnew'],
  dropped: ['chosenPropertyUnfit', 'choosePropertyAnew'],
  keysUnreachable: ['keysUnknown', 'correctOthers'],
}

export const ELEMENT_LIST_CAUSES: Causes<OfKind<'embeddedElementListSkipped'>['issue']> = {
  arrayHostKeyedByOwnId: ['holderFoundByOwnId', 'bindHolderKey'],
  fixedHostKey: ['holderKeyFixed', 'bindHolderKey'],
  multipleHostKeys: ['severalHolderKeys', 'bindOneHolderKey'],
  hostKeyNotRef: ['holderKeyNoReference', 'bindHolderKey'],
  parentRefCount: ['severalReferences', 'keepOneReference'],
  parentRefNotAssetDelivery: ['referenceNotFromAssets', 'requireFromAssets'],
  compositeIdentity: ['idFromProperties'],
}

export const ELEMENT_CAUSES: Causes<OfKind<'elementProjectionSkipped'>['issue']> = {
  noAncestor: ['elementsUnknown', 'chooseMasterData'],
  noList: ['noList', 'chooseOtherField'],
  selectorValueUnsupported: ['selectorUnfit', 'enterOtherValue'],
  selectorNotInEz: ['selectorNotInSdk', 'findByOtherField'],
  identityUnknown: ['elementsAlike', 'alsoChooseField'],
}

export const SUPPRESSED_CAUSES: Causes<OfKind<'parentWritesSuppressed'>['reason']> = {
  parentReferenceUnverified: ['rowAboveUnknown', 'bindKeyToRowAbove'],
  multipleParents: ['severalTypesAbove', 'fillOneTypeAbove'],
  ownerUnavailable: ['rowAboveNotSelectable', 'chooseOtherParent'],
}

const NO_REFERENCE: Cause = ['noReference', 'letRefer']
const TOLD_ELSEWHERE: Cause = [undefined, 'correctOthers']

export const ROW_SCOPE_CAUSES: Causes<RowScopeIssueKind> = {
  ambiguousRefProperties: ['severalReferences', 'chooseRowsTogether'],
  propertyMissing: NO_REFERENCE,
  notRef: NO_REFERENCE,
  targetMismatch: NO_REFERENCE,
  targetUnresolvable: NO_REFERENCE,
  refValueMissing: TOLD_ELSEWHERE,
  refValueNotString: TOLD_ELSEWHERE,
  targetRowMissing: TOLD_ELSEWHERE,
  targetRowAmbiguous: TOLD_ELSEWHERE,
  rowUnavailable: TOLD_ELSEWHERE,
  ancestorNotInChain: TOLD_ELSEWHERE,
  childMountUnavailable: TOLD_ELSEWHERE,
  ancestorMountUnavailable: TOLD_ELSEWHERE,
  ancestorCycle: TOLD_ELSEWHERE,
  ancestorMissing: TOLD_ELSEWHERE,
}

export const UNRELATED_CAUSES: Causes<OfKind<'masterListParentRowUnrelated'>['cause']> = {
  noReference: NO_REFERENCE,
  severalReferences: ['severalReferences', 'chooseRowsTogether'],
  otherRows: [undefined, 'chooseOtherParent'],
}

export const CLASS_CAUSES: Causes<OfKind<'propertyWithoutClass'>['problem']> = {
  targetUnset: ['typeUnset', 'chooseType'],
  targetMissing: ['typeMissing', 'chooseOtherType'],
  targetDisabled: ['typeContested', 'correctType'],
  typeUnfinished: ['elementsWithoutProperties', 'addElementProperties'],
}

export const KEY_PART_CAUSES: Causes<OfKind<'compositeKeyUnusable'>['issue']> = {
  memberTypeUnsupported: ['keyPartNotInText', 'takeOutOfKeyNamed'],
  refTargetUnknown: ['keyReferenceWithoutType', 'chooseTypeOrTakeOut'],
}

/** Of player data: what master data sends can also come with the assets. */
export const FIELD_CAUSES: Causes<EzPropertyPathIssue['kind']> = {
  fieldMissing: [undefined, 'chooseOtherField'],
  stringIntermediate: ['fieldInText', 'chooseFieldOutside'],
  insideListElement: ['fieldInList', 'chooseFieldOutside'],
}
