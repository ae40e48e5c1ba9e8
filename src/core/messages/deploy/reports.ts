import { type StaticArgumentIssue, StaticValueIssue } from '#core/catalog/values/static-value-issue.ts'
import type { MasterDataBuildWarning } from '#core/deploy/master-data/build-warnings.ts'
import { wordBindingError } from '#core/messages/bindings/binding-errors.ts'
import { wordFormula, wordFormulaValue } from '#core/messages/bindings/formulas.ts'
import { wordSource } from '#core/messages/bindings/sources.ts'
import { wordLocalizedText, wordRequest, wordStaticValue } from '#core/messages/bindings/values.ts'
import { type FindingNames, packagesInvolved } from '#core/messages/findings/finding-names.ts'
import { type FindingText, type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import { wordCause } from '#core/messages/rows/cells.ts'
import { wordRowScope } from '#core/messages/rows/row-scopes.ts'
import { wordWithheldRow } from '#core/messages/rows/withheld-rows.ts'
import { LOST_TRANSFORM, wordTransformError } from '#core/messages/transforms/transform-errors.ts'
import type { DelegationPosition } from '#core/transforms/requests/delegation-diagnostics.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import {
  wordFormulaResult,
  wordParentMatch,
  wordParentRead,
  wordPropertyRead,
  wordReferenceRead,
  wordResourceKey,
  wordResourceName,
} from './row-reads.ts'

type OfTransform = { readonly transformPackageId: PackageId; readonly transformId: ActionTransformId }

const transformNamed = ({ transformPackageId, transformId }: OfTransform, names: FindingNames) => ({
  transform: names.transform(transformPackageId, transformId),
})

const ARGUMENTS: WordingTable<'findings:request', StaticArgumentIssue, 'kind'> = {
  shape: ({ detail }, names) => wordStaticValue(detail, names),
  unknownActionName: ({ actionName }, names) => wordRequest({ kind: 'unknownAction', path: [], actionName }, names),
  categoryMismatch: (issue, names) =>
    wordRequest({ ...issue, kind: 'actionCategoryMismatch', path: [], literalActionName: issue.actionName }, names),
}

const wordArgument = wordedBy('findings:request', ARGUMENTS, ({ kind }: StaticArgumentIssue) => kind)

const placeOfCall = ({
  delegatingOutputIndex: outputIndex = 0,
  targetPackageId,
  targetTransformId,
}: DelegationPosition) => ({ kind: 'delegation', outputIndex, targetPackageId, targetTransformId }) as const

const REPORTS: WordingTable<'findings:report', MasterDataBuildWarning, 'kind'> = {
  sourceThroughDependencyResource: [
    'findings:transform.argumentSourceThroughDependencyResource',
    'chooseOtherProperty',
  ],
  sourcePathInvalid: ({ issue }, names) => wordSource(issue, names),
  propertyNotFound: (report, names) =>
    report.reason === 'valueMissing' && report.propertyName === undefined
      ? wordSource({ kind: 'propertyMissing' }, names)
      : wordPropertyRead(report, names),
  propertyValueTypeMismatch({ issue }, names) {
    if (issue.kind === 'idNotNumber') return wordCause({ ...issue, rowPackageEditable: true }, names)
    return issue.kind === 'localizedString'
      ? wordLocalizedText(issue.issue, names)
      : wordStaticValue(StaticValueIssue.propertyValueDetail(issue), names)
  },
  refTargetNotFound: wordReferenceRead,
  parentResourceNotFound: wordParentRead,
  circularParentReference: ['chooseOtherProperty'],
  ambiguousParentInstance: wordParentMatch,
  refValueTargetNotSent({ reason, refId, targetType }, names) {
    switch (reason.kind) {
      case 'missing':
        return wordReferenceRead({ reason: 'noInstance', refId, targetType }, names)
      case 'refTargetNotSent':
        return wordWithheldRow({ row: refId, withheldBy: reason.withheldBy }, names)
      case 'ambiguous':
        return wordCause(
          { ...reason, kind: 'ambiguousRef', refId, targetType: targetType.label, readBy: 'deploySendsAsAuthored' },
          names,
        )
      default:
        return assertNever(reason)
    }
  },
  parentScopeUnresolved: ({ issue }, names) => wordRowScope(issue, names),
  rowScopeUnresolved: ({ issue }, names) => wordRowScope(issue, names),
  ambiguousAncestorRef: ['findings:rowScope.ambiguousRefProperties', 'chooseRowsTogether'],
  parentInstanceIdsMixed: ['chooseRowsTogether'],
  childRowsWithoutParentRow: ['addRows', ({ rowCount }) => ({ count: rowCount })],

  aggregationHostIdentityIssue: ['changeKeyValues'],
  aggregationElementOmitted: ['giveOwnKeys'],
  expressionParseError: ({ error }, names) => wordFormula(error, names),
  expressionCircularRef: ['correctFormula'],
  expressionEvalError: ({ error }, names) => wordFormulaResult(error, names),
  expressionUnresolvedRef: wordFormulaValue,

  unsupportedMasterDataBindingKind: ['findings:binding.unsupportedBindingKind', 'fillOtherwise'],
  conflictingBindingWrites: [
    'validation:pathConflict.MIXED_BINDING_CONFLICT',
    'removeOne',
    ({ otherParameterName }) => ({ other: otherParameterName }),
  ],
  bindingSlotIssue: ({ cause }, names) => wordBindingError(cause, names),

  transformArgumentValueMismatch: ({ issue }, names) => wordArgument(issue, names),
  transformStoredArgumentValueMismatch: ({ issue }, names) => wordStaticValue(issue, names),
  actionTransformRefMultipleOutputsForSingleAction: [
    'chooseOtherTransform',
    ({ argumentName, matchedCount }) => ({ argument: argumentName, count: matchedCount }),
  ],
  transformArgumentsMissing: [
    ({ isEmptyInRow }) => (isEmptyInRow ? 'enterValue' : 'fillArgument'),
    ({ argumentNames }) => ({ arguments: argumentNames }),
  ],
  transformNotFound: LOST_TRANSFORM,
  transformReferenceCircular: ['findings:transform.argumentCircularReference', 'chooseOtherTransform'],
  transformConditionRuntimeUnresolved: ['changeCondition', ({ sourceParameter }) => ({ parameter: sourceParameter })],
  transformConditionFailed: [
    'findings:transform.conditionEvaluationFailed',
    'changeCondition',
    ({ sourceParameter }) => ({ parameter: sourceParameter }),
  ],
  transformResourceKeyMissing: [
    'chooseOtherResource',
    (report, names) => ({ ...transformNamed(report, names), keys: report.resourceKeyNames }),
  ],
  transformSparseArray: [
    'fillGaps',
    (report, names) => ({ ...transformNamed(report, names), fields: report.requestParameters }),
  ],
  transformMultipleOutputsNonList: ['keepOne', ({ matchedCount }) => ({ count: matchedCount })],
  transformDelegationFailed: ({ issue }, names) => wordTransformError({ ...issue, where: placeOfCall(issue) }, names),
  requiredTargetParameterUnbound: [
    'findings:report.transformArgumentsMissing',
    'enterValue',
    ({ parameterNames }) => ({ arguments: parameterNames }),
  ],
  transformResourceRefUnresolved: [
    'findings:transform.dependencyResourceNotResolvable',
    'chooseOtherResource',
    ({ resourceRefKey, ownerPackageId }, names) => ({ resource: names.resourceRef(resourceRefKey, ownerPackageId) }),
  ],
  transformRequestValueInvalid: [
    'findings:request.valueInvalid',
    'enterOtherValue',
    ({ requestParameter, issue }, names) => ({ field: requestParameter, cause: wordStaticValue(issue, names) }),
  ],
  requestSchemaUnresolved: [
    'findings:request.schemaUnresolved',
    'updateVarn',
    ({ actionName }) => ({ action: actionName }),
  ],
  requiredRequestFieldMissing: [
    'findings:request.requiredFieldMissing',
    ({ isKeyMissing }) => (isKeyMissing ? 'correctOthers' : 'fillIn'),
    ({ requestParameter }) => ({ field: requestParameter }),
  ],
  transformTargetShapeUnknown: [
    ({ reason }) => (reason === 'modelMissing' ? 'updateVarn' : 'removeTransform'),
    ({ reason, parameterName }) => ({ context: reason, field: parameterName }),
  ],
  transformReplaceConflict: [
    'findings:laidTransform.replaceConflict',
    'keepOneVersion',
    ({ hostPackageIds }, names) =>
      packagesInvolved(
        hostPackageIds.map((packageId) => ({ packageId })),
        names,
      ),
  ],

  resourceKeyResolutionSkipped: wordResourceKey,
  zuqKeyParentKeyResolutionSkipped: ['enterFixedValue', ({ keyName }) => ({ key: keyName })],
  zuqAssemblySkipped: wordResourceName,

  serviceMismatch: [
    'updateVarn',
    ({ elementName, expectedService, actualService }) => ({
      list: elementName,
      expected: expectedService,
      actual: actualService,
    }),
  ],
  noResourceForElement: ['addEntry', ({ elementName }) => ({ list: elementName })],
  conditionModelUnresolved: [
    'findings:resourceWarning.actionPropertyModelUnresolved',
    'updateVarn',
    ({ modelName }) => ({ model: modelName }),
  ],
  actionValueInvalid: ['findings:cell.notActionLiteral', 'chooseAction'],
  actionRequestIssue: ({ issue }, names) => wordRequest(issue, names),
  primitiveArrayTypeMismatch: ['findings:cell.notAList', 'enterOtherValue'],
  primitiveArrayMissing: [
    'addEntry',
    ({ actualLength = 0, minimumItems }) => ({ count: actualLength, minimum: minimumItems }),
  ],
  requiredFieldMissing: [
    ({ fieldFill }) => (fieldFill === 'sameForEveryRow' ? 'fillIn' : 'enterValue'),
    ({ fieldFill }) => (fieldFill === 'sameForEveryRow' ? { context: 'resource' } : {}),
  ],
  requiredPropertiesMissing: ['enterValue', ({ fieldPaths }) => ({ fields: fieldPaths })],
  valueNotListed: [
    'chooseValue',
    ({ hiddenFields }) => (hiddenFields.length === 0 ? {} : { context: 'hiding', fields: hiddenFields }),
  ],
  listElementMissing: ['enterValue'],
  timestampValueUnconverted: ['findings:value.typeMismatch_timestamp', 'enterOtherValue'],
  directChildResourceDropped: ['addElsewhere'],
  arrayElementResourceDropped: ['findings:report.directChildResourceDropped', 'addElsewhere'],
}

/** What the build of master data reports of a resource or its rows. */
export const wordReport: (report: MasterDataBuildWarning, names: FindingNames) => FindingText = wordedBy(
  'findings:report',
  REPORTS,
  ({ kind }: MasterDataBuildWarning) => kind,
)
