import type { LoaderCtorLiteralProblem } from '#core/catalog/bind/loader-constructor-literals.ts'
import type { ResourcePathIssue } from '#core/catalog/catalog.ts'
import type { ValueTypeMismatch } from '#core/catalog/values/static-slot-check.ts'
import { validationRefusalText } from '#core/messages/errors/validation-texts.ts'
import { type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import { wordTransformCall } from '#core/messages/transforms/transform-errors.ts'
import type { BindingIncompatibility, UnwrittenReason } from '#core/rows/binding-analysis/type-grade.ts'
import type { BindingValidationError } from '#core/transforms/binding-checks/binding-issues.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { wordFormulaOfField, wordFormulaReference, wordFormulaValue } from './formulas.ts'
import { wordBindingStructure, wordPathConflict } from './structure.ts'
import { actionKinds, wordPrimitiveValue } from './values.ts'

type Incompatibility = BindingIncompatibility | UnwrittenReason | { readonly kind: 'ownedInlineElementUnsupported' }

const INCOMPATIBILITIES: WordingTable<'findings:incompatibility', Incompatibility, 'kind'> = {
  kindMismatch: ['chooseOrChangeType'],
  primitiveMismatch: ['findings:incompatibility.kindMismatch', 'chooseOrChangeType'],
  enumValuesMissing: ['addChoices', ({ values }) => ({ values })],
  innerModelRequiresNestedBindings: ['fillFields'],
  modelArrayRequiresDecodeBinding: ['fillFields'],
  zuqRequiresZuqMount: ['chooseResource'],
  zuqRefRequiresRefOrString: ['chooseOtherProperty'],
  keyRefRequiresStringKey: ['chooseOtherProperty'],
  refRequiresStringSlot: ['chooseOtherProperty'],
  ownedInlineElementUnsupported: ['chooseOtherProperty'],

  listElementConversion: ['chooseOtherProperty'],
  timestampToString: ['chooseOtherProperty'],
  stringToTimestamp: ['chooseOtherProperty'],
  zuqRefBindingRequired: ['chooseOtherProperty'],
  insideListElement: ['chooseOtherProperty'],
  wordsDecide: ['chooseOrChangeType'],
  choicesUnknown: ['removeFromProperty', ({ values }) => ({ values })],
}

/** Why a property cannot fill a field, or take its value. */
export const wordIncompatibility = wordedBy(
  'findings:incompatibility',
  INCOMPATIBILITIES,
  ({ kind }: Incompatibility) => kind,
)

const MISMATCHES: WordingTable<'findings:valueMismatch', ValueTypeMismatch, 'expected'> = {
  primitive: ({ issue }, names) => wordPrimitiveValue(issue, names),
  array: ['findings:cell.notAList', 'enterOtherValue'],
  innerModel: ['findings:value.notObject', 'enterOtherValue'],
  enumString: ['findings:cell.enumValueNotAllowed', 'chooseValue'],
  zuqString: ['enterOtherValue'],
  actionValue: ['findings:cell.notActionLiteral', 'chooseAction'],
  actionRequest: ['findings:request.malformedJson', 'chooseAction'],
  actionName: ['findings:cell.notActionLiteral', 'chooseAction'],
}

const wordMismatch = wordedBy('findings:valueMismatch', MISMATCHES, ({ expected }: ValueTypeMismatch) => expected)

const PATHS: WordingTable<'findings:fieldPath', ResourcePathIssue, 'kind'> = {
  propertyNotFound: ['removeValue', ({ stepName }) => ({ field: stepName })],
  notArray: ['removeValue', ({ stepName }) => ({ field: stepName })],
  notInnerModel: ['removeValue', ({ stepName }) => ({ field: stepName })],
  fieldNotBindable: ['addChildResource', ({ stepName }) => ({ field: stepName })],
}

const wordPath = wordedBy('findings:fieldPath', PATHS, ({ kind }: ResourcePathIssue) => kind)

const LOADER_VALUES: WordingTable<'findings:loaderValue', LoaderCtorLiteralProblem, 'kind'> = {
  partialDefault: ['removeValue'],
  typeMismatch: ['enterOtherValue'],
}

const wordLoaderValue = wordedBy('findings:loaderValue', LOADER_VALUES, ({ kind }: LoaderCtorLiteralProblem) => kind)

/** "guild/GuildModel" is called by its last part, as in deployments. */
const missingModelIn = (cause: ApplicationError) =>
  cause.kind === 'notFound' && cause.resourceType === 'Model'
    ? { context: 'model', model: cause.id.slice(cause.id.indexOf('/') + 1) }
    : {}

export const BINDING_ERRORS: WordingTable<'findings:binding', BindingValidationError, 'code'> = {
  schemaUnresolved: ['updateVarn', ({ cause }) => missingModelIn(cause)],
  bindingInputInvalid: ['enterOtherValue'],
  targetNotBindable: [
    ({ reason }) => (reason === 'actionProgramTargetNotAction' ? 'removeAction' : 'chooseOtherField'),
    ({ reason }) => ({ context: reason }),
  ],
  unknownAction: ['findings:request.unknownAction', 'chooseOtherAction', ({ actionName }) => ({ action: actionName })],
  actionCategoryMismatch: ['findings:transform.actionCategoryMismatch', 'chooseOtherAction', actionKinds],
  unsupportedBindingKind: ['fillOtherwise'],
  sourceThroughDependencyResource: [
    'findings:transform.argumentSourceThroughDependencyResource',
    'chooseOtherProperty',
  ],
  invalidBindingStructure: ({ structuralError }, names) => wordBindingStructure(structuralError, names),
  invalidPropertyKey: ['removeValue', ({ key }) => ({ key })],
  unknownProperty: ({ issue }, names) => wordPath(issue, names),
  unknownZuqKey: ['chooseOtherKey', ({ keyName }) => ({ key: keyName })],
  keyBindingMissing: ['fillIn'],
  loaderConstructorLiteralInvalid: ({ problem }, names) => wordLoaderValue(problem, names),
  bindingTypeIncompatible: ({ incompatibility }, names) => wordIncompatibility(incompatibility, names),
  valueTypeMismatch: ({ mismatch }, names) => wordMismatch(mismatch, names),
  expressionInvalid: wordFormulaOfField,
  expressionFieldMissing: ({ field: unresolvedRef, numbers }, names) =>
    wordFormulaValue({ reason: 'noBinding', unresolvedRef, numbers }, names),
  expressionReferenceUnresolved: ({ reference }, names) => wordFormulaReference(reference, names),
  decodeElementTypeIncompatible: ({ cause }, names) =>
    (cause.kind === 'validationError' ? validationRefusalText(cause, names) : undefined) ??
    wordIncompatibility({ kind: 'listElementConversion' }, names),
  transformInvalid: ({ transformError }, names) => wordTransformCall(transformError, names),
  pathConflict: ({ conflict }, names) => wordPathConflict(conflict, names),
  sparseArrayIndices: ({ conflict }, names) => wordPathConflict(conflict, names),
  duplicateBinding: ({ conflict }, names) => wordPathConflict(conflict, names),
}

/** Why the values of a resource's fields cannot be taken as they are. */
export const wordBindingError = wordedBy('findings:binding', BINDING_ERRORS, ({ code }: BindingValidationError) => code)
