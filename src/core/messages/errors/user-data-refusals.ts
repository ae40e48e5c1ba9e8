import { carried, type RefusalTable } from './refusals.ts'

/** What the values of player data and the names of resources cannot be taken from, or go into. */
export const USER_DATA_REFUSALS: RefusalTable<
  | 'duplicateSource'
  | 'duplicateTarget'
  | 'existencePropertyNotBool'
  | 'existencePropertyNotFound'
  | 'staleMapping'
  | 'userDataBinding'
  | 'zuqFieldMount'
  | 'zuqRef'
> = {
  duplicateSource: ['removeOne'],
  duplicateTarget: ['chooseOtherProperty'],
  existencePropertyNotBool: ['chooseOtherProperty'],
  existencePropertyNotFound: ['chooseOtherProperty'],
  staleMapping: ['chooseOtherProperty'],

  'userDataBinding.decodeTargetEnumValuesMissing': ['addChoices', carried('values')],
  'userDataBinding.decodeTargetIncompatible': ['chooseOtherProperty'],
  'userDataBinding.decodeTargetNotScalar': ['chooseOtherProperty'],
  'userDataBinding.decodeTargetReferenceRequired': ['chooseOtherProperty'],
  'userDataBinding.effectiveMountMissing': ['chooseRowType'],
  'userDataBinding.elementModelNotInCatalog': ['updateVarn', carried('modelName')],
  'userDataBinding.existenceMountMissing': ['chooseRowType'],
  'userDataBinding.existenceMountUnresolved': ['chooseRowType'],
  'userDataBinding.keyIsCurrentUser': ['removeValue'],
  'userDataBinding.keyNotInEzSdk': ['removeValue'],
  'userDataBinding.keyNotPrimitive': ['chooseOtherKey'],
  'userDataBinding.parameterIsTransactionActionArray': ['chooseOtherField'],
  'userDataBinding.parameterNotInSchema': ['chooseOtherField'],
  'userDataBinding.parameterNotModelArray': ['chooseOtherField'],
  'userDataBinding.projectionTypeMismatch': ['chooseOtherProperty'],
  'userDataBinding.sourceMountUnresolved': ['chooseOtherProperty'],
  'userDataBinding.sourceNotString': ['chooseOtherProperty'],
  'userDataBinding.sourcePropertyNotFound': ['chooseOtherProperty'],
  'userDataBinding.targetBindingHintNotUserData': ['bindToPlayerData'],
  'userDataBinding.targetInlineTypeUnresolved': ['chooseOtherProperty'],
  'userDataBinding.targetInlineTypeUnselected': ['chooseType'],
  'userDataBinding.targetMountMismatch': ['chooseOtherProperty'],
  'userDataBinding.targetMountUnresolved': ['chooseOtherProperty'],
  'userDataBinding.targetNotInlineList': ['chooseOtherProperty'],
  'userDataBinding.targetNotPrimitive': ['chooseOtherProperty'],
  'userDataBinding.targetPropertyNotFound': ['chooseOtherProperty'],

  'zuqFieldMount.invalidZuqKeyName': ['chooseOtherKey', carried('zuqKeyName')],
  'zuqFieldMount.mountedModelNotInCatalog': ['updateVarn'],
  'zuqFieldMount.mountedResourceAmbiguous': ['chooseOtherResource'],
  'zuqFieldMount.mountedResourceEmpty': ['chooseResource'],
  'zuqFieldMount.mountedResourceInvalid': ['chooseOtherResource'],
  'zuqFieldMount.mountedResourceUnresolved': ['chooseOtherResource'],
  'zuqFieldMount.parameterNotInModel': ['chooseOtherField'],
  'zuqFieldMount.parameterWithoutZuqFormat': ['chooseOtherField'],
  'zuqFieldMount.unknownSourceKeyName': ['chooseOtherKey', carried('sourceKeyName')],
  'zuqFieldMount.unknownZuqKeyName': ['chooseOtherKey', carried('zuqKeyName')],

  'zuqRef.keyHostMountMissing': ['chooseRowType'],
  'zuqRef.keyHostMountUnresolved': ['chooseRowType'],
  'zuqRef.keyMappingRejected': ['chooseOtherProperty', carried('keyName')],
  'zuqRef.parameterNotTopLevelField': ['chooseOtherField'],
  'zuqRef.parameterNotZuqField': ['chooseOtherField'],
  'zuqRef.targetKeyPropertyNotFound': ['chooseOtherProperty'],
  'zuqRef.targetKeyPropertyTypeInvalid': ['chooseOtherProperty'],
  'zuqRef.targetMountTypeNotFound': ['chooseOtherProperty'],
  'zuqRef.zuqFormatMismatch': ['chooseOtherField'],
}
