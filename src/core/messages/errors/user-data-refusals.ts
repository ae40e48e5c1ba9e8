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
  duplicateTarget: ['validation:structure.duplicateTargetProperty', 'chooseOtherProperty'],
  existencePropertyNotBool: ['chooseOtherProperty'],
  existencePropertyNotFound: ['validation:refusal.userDataBinding.sourcePropertyNotFound', 'chooseOtherProperty'],
  staleMapping: ['chooseOtherProperty'],

  'userDataBinding.decodeTargetEnumValuesMissing': ['addChoices', carried('values')],
  'userDataBinding.decodeTargetIncompatible': ['chooseOtherProperty'],
  'userDataBinding.decodeTargetNotScalar': ['chooseOtherProperty'],
  'userDataBinding.decodeTargetReferenceRequired': ['chooseOtherProperty'],
  'userDataBinding.effectiveMountMissing': ['chooseRowType'],
  'userDataBinding.elementModelNotInCatalog': ['updateVarn', carried('modelName')],
  'userDataBinding.existenceMountMissing': [
    'validation:refusal.userDataBinding.effectiveMountMissing',
    'chooseRowType',
  ],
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
  'userDataBinding.targetMountUnresolved': [
    'validation:refusal.userDataBinding.sourceMountUnresolved',
    'chooseOtherProperty',
  ],
  'userDataBinding.targetNotInlineList': ['chooseOtherProperty'],
  'userDataBinding.targetNotPrimitive': [
    'validation:refusal.userDataBinding.decodeTargetNotScalar',
    'chooseOtherProperty',
  ],
  'userDataBinding.targetPropertyNotFound': [
    'validation:refusal.userDataBinding.sourcePropertyNotFound',
    'chooseOtherProperty',
  ],

  'zuqFieldMount.invalidZuqKeyName': ['chooseOtherKey', carried('zuqKeyName')],
  'zuqFieldMount.mountedModelNotInCatalog': ['updateVarn'],
  'zuqFieldMount.mountedResourceAmbiguous': ['chooseOtherResource'],
  'zuqFieldMount.mountedResourceEmpty': ['chooseResource'],
  'zuqFieldMount.mountedResourceInvalid': ['chooseOtherResource'],
  'zuqFieldMount.mountedResourceUnresolved': ['chooseOtherResource'],
  'zuqFieldMount.parameterNotInModel': ['validation:refusal.userDataBinding.parameterNotInSchema', 'chooseOtherField'],
  'zuqFieldMount.parameterWithoutZuqFormat': ['chooseOtherField'],
  'zuqFieldMount.unknownSourceKeyName': ['chooseOtherKey', carried('sourceKeyName')],
  'zuqFieldMount.unknownZuqKeyName': [
    'validation:refusal.zuqFieldMount.invalidZuqKeyName',
    'chooseOtherKey',
    carried('zuqKeyName'),
  ],

  'zuqRef.keyHostMountMissing': ['validation:refusal.userDataBinding.effectiveMountMissing', 'chooseRowType'],
  'zuqRef.keyHostMountUnresolved': ['validation:refusal.userDataBinding.existenceMountUnresolved', 'chooseRowType'],
  'zuqRef.keyMappingRejected': ['chooseOtherProperty', carried('keyName')],
  'zuqRef.parameterNotTopLevelField': ['chooseOtherField'],
  'zuqRef.parameterNotZuqField': ['validation:refusal.zuqFieldMount.parameterWithoutZuqFormat', 'chooseOtherField'],
  'zuqRef.targetKeyPropertyNotFound': [
    'validation:refusal.userDataBinding.sourcePropertyNotFound',
    'chooseOtherProperty',
  ],
  'zuqRef.targetKeyPropertyTypeInvalid': ['validation:refusal.userDataBinding.sourceNotString', 'chooseOtherProperty'],
  'zuqRef.targetMountTypeNotFound': ['validation:refusal.userDataBinding.sourceMountUnresolved', 'chooseOtherProperty'],
  'zuqRef.zuqFormatMismatch': ['chooseOtherField'],
}
