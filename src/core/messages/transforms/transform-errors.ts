import { wordSource } from '#core/messages/bindings/sources.ts'
import { actionKinds, wordStaticValue } from '#core/messages/bindings/values.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { type FindingText, type Remedy, type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import { USER_ID_PLACEHOLDER } from '#core/model/bindings/user-id-placeholder.ts'
import type { TransformGap } from '#core/transforms/transform-checks/outputs/transform-gaps.ts'
import {
  isOfCalledTransform,
  type TransformValidationError,
} from '#core/transforms/transform-checks/transform-validation-error.ts'
import type { TransformFinding } from '#core/validation/packages/findings.ts'
import type { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import { wordTransformStructure } from './transform-structure.ts'

const actionNamed = ({ actionName }: { readonly actionName: string }) => ({ action: actionName })

const parameterNamed = ({ parameterName }: { readonly parameterName: string }) => ({ parameter: parameterName })

const modelNamed = ({ model }: { readonly model: string }) => ({ model })

const resourceNamed = (
  {
    resourceRef: { key, readFromPackageId },
  }: { readonly resourceRef: { readonly key: string; readonly readFromPackageId: PackageId } },
  names: FindingNames,
) => ({ resource: names.resourceRef(key, readFromPackageId) })

/** The call may go through others: the transform that is named is the one to mend. */
const calledTransform = (
  {
    targetPackageId,
    targetTransformId,
  }: { readonly targetPackageId: PackageId; readonly targetTransformId: ActionTransformId },
  names: FindingNames,
) => ({
  transform: names.transform(targetPackageId, targetTransformId),
  package: names.package({ packageId: targetPackageId }),
})

type LostTransform = {
  readonly transformPackageId: PackageId
  readonly reason: 'packageNotInDependencyClosure' | 'transformNotFoundInPackage'
}

const isOutOfReach = ({ reason, transformPackageId }: LostTransform, { hasPackage }: FindingNames): boolean =>
  reason === 'packageNotInDependencyClosure' && hasPackage(transformPackageId)

/** For a call whose transform is gone, or in a package on which the caller does not depend. */
const lostTransform = <Others extends Remedy, WithoutOthers extends Remedy>(
  others: Others,
  withoutOthers: WithoutOthers,
) =>
  [
    'findings:bindingValue.transformNotFound',
    (lost: LostTransform, names: FindingNames) => {
      if (isOutOfReach(lost, names)) return 'dependOnPackage'
      return names.hasTransforms() ? others : withoutOthers
    },
    (lost: LostTransform, names: FindingNames) =>
      isOutOfReach(lost, names)
        ? { context: 'package', package: names.package({ packageId: lost.transformPackageId }) }
        : {},
  ] as const

/** The others may all be of another kind. */
export const LOST_TRANSFORM = lostTransform('chooseOtherTransformOrAction', 'chooseActionInstead')
export const LOST_LAID_TRANSFORM = lostTransform('chooseOtherTransform', 'removeTransform')

const TRANSFORMS: WordingTable<'findings:transform', TransformValidationError, 'kind'> = {
  structural: ({ error }, names) => wordTransformStructure(error, names),
  actionCategoryMismatch: ['chooseOtherAction', actionKinds],
  unknownOutputAction: ['findings:request.unknownAction', 'chooseOtherAction', ({ where }) => actionNamed(where)],
  transformCategoryMismatch: ['findings:transform.actionCategoryMismatch', 'chooseOtherTransformOrAction', actionKinds],
  dependencyResourceNotResolvable: ['chooseOtherResource', resourceNamed],
  importedResourceNotResolvable: [
    'findings:transform.dependencyResourceNotResolvable',
    'chooseOtherResource',
    resourceNamed,
  ],
  transitiveResourceRefCleared: [
    'findings:transform.dependencyResourceNotResolvable',
    'chooseOtherResource',
    resourceNamed,
  ],
  transitiveMappingRevertUnresolved: [
    'findings:transform.dependencyResourceNotResolvable',
    'chooseOtherResource',
    resourceNamed,
  ],

  unknownActionParameter: ['removeValue'],
  parameterNotArray: ['fillWhole'],
  parameterNotInnerModel: ['fillWhole'],
  unknownInnerModel: ['updateVarn'],
  unknownInnerModelProperty: ['findings:transform.unknownActionParameter', 'removeValue'],
  parameterTypeMismatch: ['chooseOrChangeParameter', ({ sourceParameter }) => ({ parameter: sourceParameter })],
  staticValueMismatch: ({ issue }, names) => wordStaticValue(issue, names),
  fixedUser: [
    'findings:bindingWarning.fixedUser',
    'enterPlayer',
    ({ user }) => ({ user, placeholder: USER_ID_PLACEHOLDER }),
  ],
  resourceKeyNotInModel: ['enterOtherValue', modelNamed],
  mountedResourceNoOwnKey: ['enterOtherValue', modelNamed],
  mountedResourcePropertyRequired: ['chooseKey', modelNamed],
  mountedResourceUnknownOwnKey: ['chooseOtherKey', ({ model, keyPropertyName }) => ({ model, key: keyPropertyName })],
  mountedResourcePropertyTypeIncompatible: ['chooseOtherKey', ({ keyName }) => ({ key: keyName })],

  argumentInvalidStaticValue: ({ issue }, names) => wordStaticValue(issue, names),
  argumentUnknownAction: ['findings:request.unknownAction', 'chooseOtherAction', actionNamed],
  argumentActionCategoryMismatch: ['findings:transform.actionCategoryMismatch', 'chooseOtherAction', actionKinds],
  argumentTransformNotAction: ['enterValue'],
  argumentTransformCategoryMismatch: ['findings:transform.actionCategoryMismatch', 'chooseOtherTransform', actionKinds],
  argumentCircularReference: ['chooseOtherTransform'],
  argumentTransformNotFound: ['chooseOtherTransform'],
  argumentSourceThroughDependencyResource: ['chooseOtherProperty'],
  argumentSourceUnresolvable: ({ issue }, names) => wordSource(issue, names),
  argumentTypeMismatch: ['chooseOtherProperty'],
  duplicateArgument: ['removeOne'],
  argumentWithoutParameter: ['removeArgument'],
  requiredArgumentMissing: [
    'findings:transform.unsetDelegationBinding',
    'fillArgument',
    ({ where }) => ({ parameter: where.nestedPath?.at(-1) ?? where.parameter }),
  ],

  delegationBindingInvalidStaticValue: ({ issue }, names) => wordStaticValue(issue, names),
  delegationBindingUnknownAction: ['findings:request.unknownAction', 'chooseOtherAction', actionNamed],
  delegationBindingActionCategoryMismatch: [
    'findings:transform.actionCategoryMismatch',
    'chooseOtherAction',
    actionKinds,
  ],
  delegationBindingTypeMismatch: ['chooseOrChangeParameter', ({ sourceParameter }) => ({ parameter: sourceParameter })],
  delegationBindingWithoutParameter: ['findings:transform.argumentWithoutParameter', 'removeArgument'],
  invalidNestedDelegationTarget: ['finishTransform', calledTransform],
  targetPackageNotInClosure: ['dependOnPackage', calledTransform],
  targetNotFoundInPackage: ['chooseOtherTransform', calledTransform],
  circularReference: ['chooseOtherTransform', calledTransform],
  unsetTargetOutputAction: ['finishTransform', calledTransform],
  unsetTargetOutputSource: [
    'finishTransform',
    (error, names) => ({ ...calledTransform(error, names), field: error.actionParameterName }),
  ],
  unsetDelegationBinding: ['fillArgument', parameterNamed],
  requiredTargetParameterUnbound: ['findings:transform.unsetDelegationBinding', 'fillArgument', parameterNamed],
  undeclaredTargetParameterRead: [
    'correctTransform',
    (error, names) => ({ ...calledTransform(error, names), ...parameterNamed(error) }),
  ],
  conditionEvaluationFailed: ['changeCondition', parameterNamed],
}

/** What is wrong with an action transform, or with a call of one. */
export const wordTransformError = wordedBy(
  'findings:transform',
  TRANSFORMS,
  ({ kind }: TransformValidationError) => kind,
)

/** Where a transform is called: what is wrong inside it is told and mended there. */
export const wordTransformCall = (error: TransformValidationError, names: FindingNames): FindingText =>
  isOfCalledTransform(error)
    ? {
        fact: names.t('findings:transform.calledIsFaulty'),
        remedy: names.t('validation:remedy.correctCalledTransform'),
      }
    : wordTransformError(error, names)

const GAPS: WordingTable<'findings:transformGap', TransformGap, 'kind'> = {
  outputMissing: ['addOutput'],
  actionMissing: ['chooseAction'],
  transformMissing: ['chooseTransform'],
  sourceParameterMissing: ['chooseParameter'],
  requiredFieldMissing: ['findings:transformGap.sourceParameterMissing', 'fillIn'],
}

export const wordGap = wordedBy('findings:transformGap', GAPS, ({ kind }: TransformGap) => kind)

export const wordTransform = (finding: TransformFinding, names: FindingNames) =>
  finding.kind === 'gap' ? wordGap(finding.gap, names) : wordTransformError(finding.issue.error, names)
