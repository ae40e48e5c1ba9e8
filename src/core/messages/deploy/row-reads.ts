import type { ResourceKeySkipReason } from '#core/deploy/master-data/build-warnings.ts'
import type {
  ParentMatchReason,
  PropertyReadReason,
  RefTargetReason,
  SourceReadWarning,
  WarningRowSource,
} from '#core/deploy/reads/read-warnings.ts'
import { wordError } from '#core/messages/errors/application-error-texts.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import { wordWithheldRow } from '#core/messages/rows/withheld-rows.ts'
import type { ZuqAssemblyIssue } from '#core/rows/binding-analysis/zuq-keys/zuq-key-assembly.ts'
import type { TypeReference } from '#core/rows/identity/instance-view.ts'
import type { ExpressionEvaluationError } from '#core/values/expressions/parsed-expression.ts'

const typeOf = ({ label }: TypeReference, names: FindingNames): string => names.type(label)

const PROPERTY_READS: WordingTable<'findings:propertyRead', PropertyReadReason, 'reason'> = {
  refTargetPropertyDefinitionMissing: ['chooseOtherProperty'],
  refTargetTypeViewUnavailable: ['correctOthers'],
  mountTypeMismatch: ['findings:source.differentMountPath', 'chooseOtherPropertyOrRows'],
  nonLocalMountPath: ['chooseOtherProperty'],
  valueMissing: ['findings:cell.required', 'enterValue'],
  refTargetValueMissing: ['findings:cell.required', 'enterValue'],
  userDataProperty: ['chooseOtherProperty'],
  notAuthoredOnGrid: ['chooseOtherProperty'],
}

/** Why a row gives no value of a property. */
export const wordPropertyRead = wordedBy(
  'findings:propertyRead',
  PROPERTY_READS,
  ({ reason }: PropertyReadReason) => reason,
)

const REFERENCE_READS: WordingTable<'findings:referenceRead', RefTargetReason, 'reason'> = {
  refPropertyDefinitionMissing: ['findings:source.refChainInvalid_propertyMissing', 'chooseOtherProperty'],
  refTypeViewUnavailable: ['findings:propertyRead.refTargetTypeViewUnavailable', 'correctOthers'],
  noInstance: [
    'findings:cell.missingRef',
    'chooseRow',
    ({ refId, targetType }, names) => ({ row: refId, type: typeOf(targetType, names) }),
  ],
  notSent: ({ refId, withheldBy }, names) => wordWithheldRow({ row: refId, withheldBy }, names),
  refValueMissing: ['findings:cell.required', 'enterValue'],
  refValueNotString: ['findings:cell.refIdInvalid', 'chooseRow'],
  targetMountUnresolvable: ['findings:source.refChainInvalid_targetUnresolvable', 'chooseOtherProperty'],
  targetRowsUnresolvable: ({ cause }, names) => wordError(cause, names),
}

/** Why a reference leads to no row. */
export const wordReferenceRead = wordedBy(
  'findings:referenceRead',
  REFERENCE_READS,
  ({ reason }: RefTargetReason) => reason,
)

const PARENT_MATCHES: WordingTable<'findings:parentMatch', ParentMatchReason, 'reason'> = {
  childTypeUnresolved: ['findings:host.unresolvedImport', 'checkDependencies'],
  noRefProperty: ['chooseRowsTogether'],
  multipleRefProperties: ['findings:rowScope.ambiguousRefProperties', 'chooseRowsTogether'],
  refValueMissing: ['findings:rowScope.refValueMissing', 'enterValue'],
  refNotMatched: ['findings:rowScope.targetRowMissing', 'chooseRow'],
  multipleRefMatches: ['giveOwnIds', ({ refValue, matchCount }) => ({ row: refValue, count: matchCount })],
}

/** Why a row finds no single row of its parent. */
export const wordParentMatch = wordedBy(
  'findings:parentMatch',
  PARENT_MATCHES,
  ({ reason }: ParentMatchReason) => reason,
)

type ParentRead = Extract<SourceReadWarning, { readonly kind: 'parentResourceNotFound' }>

const PARENT_READS: WordingTable<'findings:parentRead', ParentRead, 'reason'> = {
  missing: ['findings:source.parentMissing', 'chooseOtherProperty'],
  mountTypeUnresolved: ['findings:source.bindingParentMissingMountPath', 'chooseOtherProperty'],
  overrideTypeMismatch: ['findings:source.bindingParentMountTypeMismatch', 'chooseOtherProperty'],
  noParentRows: ['findings:source.bindingParentMissingMountPath', 'addRows'],
}

/** Why nothing is read through a parent of the resource. */
export const wordParentRead = wordedBy('findings:parentRead', PARENT_READS, ({ reason }: ParentRead) => reason)

const keyOfType = (
  { keyName, mountType }: { readonly keyName: string; readonly mountType: WarningRowSource },
  names: FindingNames,
) => ({
  key: keyName,
  type: mountType.kind === 'ordinary' ? typeOf(mountType.domainType, names) : mountType.schemaName,
})

const RESOURCE_KEYS: WordingTable<'findings:resourceKey', ResourceKeySkipReason, 'reason'> = {
  targetModelNotInCatalog: [
    'findings:resourceWarning.actionPropertyModelUnresolved',
    'updateVarn',
    ({ targetModel }) => ({ model: targetModel.modelName }),
  ],
  unresolvedKeys: ['chooseOtherResource', ({ keyNames }) => ({ keys: keyNames })],
  targetResolverFailed: ({ error }, names) => wordError(error, names),
  sourceUnresolved: ['chooseRowType'],
  entryTypeMismatch: ['bindToReference', keyOfType],
  noAncestorMountsType: ['chooseOtherResource', keyOfType],
  ambiguousAncestors: ['chooseOtherResource', keyOfType],
  instanceValueMissing: ['enterValue', ({ instanceId, keyName }) => ({ row: instanceId, key: keyName })],
}

/** Why a resource gets no keys of the one that it refers to. */
export const wordResourceKey = wordedBy(
  'findings:resourceKey',
  RESOURCE_KEYS,
  ({ reason }: ResourceKeySkipReason) => reason,
)

const RESOURCE_NAMES: WordingTable<'findings:resourceName', ZuqAssemblyIssue, 'reason'> = {
  zuqKeyNotString: ['enterOtherValue', ({ keyName }) => ({ key: keyName })],
  zuqKeyWithColon: ['enterOtherValue', ({ keyName }) => ({ key: keyName })],
  zuqFormatMissing: ['updateVarn'],
  zuqKeysMissing: ['fillIn', ({ keyNames }) => ({ keys: keyNames })],
}

/** Why the name of a resource cannot be put together. */
export const wordResourceName = wordedBy(
  'findings:resourceName',
  RESOURCE_NAMES,
  ({ reason }: ZuqAssemblyIssue) => reason,
)

const FORMULA_RESULTS: WordingTable<'findings:formulaResult', ExpressionEvaluationError, 'code'> = {
  EXPR_NON_NUMERIC_OPERAND: ['correctFormulaValues'],
  EXPR_DIVISION_BY_ZERO: ['correctFormulaValues'],
  EXPR_NUMBER_OUT_OF_RANGE: ['correctFormulaValues'],
  EXPR_NON_NUMERIC_AGGREGATION_VALUE: ['findings:formulaResult.EXPR_NON_NUMERIC_OPERAND', 'correctFormulaValues'],
  EXPR_EMPTY_AGGREGATION: ['addRows'],
  EXPR_AGGREGATION_SOURCE_UNRESOLVED: ['correctOthers'],
  EXPR_UNKNOWN_DOMAIN_TYPE: [
    'findings:formulaReference.domainType',
    'correctFormula',
    ({ typeReference: type }) => ({ type: type.kind === 'id' ? type.typeId : type.typeName }),
  ],
  EXPR_UNKNOWN_PROPERTY: [
    'findings:formulaReference.property',
    'correctFormula',
    ({ typeName, propertyReference: property }) => ({
      type: typeName,
      property: property.kind === 'id' ? property.propertyId : property.propertyName,
    }),
  ],
  EXPR_NON_NUMERIC_PROPERTY: ['correctFormula', ({ propertyName }) => ({ property: propertyName })],
}

/** Why a formula has no result. */
export const wordFormulaResult = wordedBy(
  'findings:formulaResult',
  FORMULA_RESULTS,
  ({ code }: ExpressionEvaluationError) => code,
)
