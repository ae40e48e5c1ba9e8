/*
 * Turns the warnings of a master data build into findings, each with a sentence, the row concerned
 * and the resource. The kind of a warning picks a function from one large table; that function
 * writes the sentence and takes the clause for a nested reason from a smaller table or a switch.
 * Those clauses are grammatical fragments, so each has to fit the words that its caller puts
 * around it. Errors nested in a warning are worded by applicationErrorText, as they are elsewhere
 * in the deploy texts. Tables and switches follow the unions of the warnings, which lets the
 * compiler point at a reason without a text.
 */
import type { ActionRequestIssue } from '#core/catalog/actions/action-request-issue.ts'
import type { MasterDataBuildWarning, ResourceKeySkipReason } from '#core/deploy/build/build-warnings.ts'
import type { ParentMatchReason, PropertyReadReason, RefTargetReason } from '#core/deploy/reads/read-warnings.ts'
import type { BindingSourceIssue } from '#core/rows/binding-analysis/sources/source-issues.ts'
import type { RowScopeIssueKind } from '#core/rows/row-scopes/row-scope-issue.ts'
import type { ReferenceBlocker } from '#core/values/expressions/row-evaluation.ts'
import { ValuePath } from '#core/values/paths/property-path.ts'
import type { StoredValueIssue } from '#core/values/types/property-value.ts'
import { applicationErrorText } from './build-error-texts.ts'
import {
  codeWords,
  type DeployFinding,
  fieldText,
  modelText,
  resourceKeyText,
  rowSourceText,
  typeText,
  valueText,
  withholdersText,
} from './shown-text.ts'

/** The members of a union that have the value at the tag, also those that share it with others. */
type Tagged<Union, Tag extends string, Value> = Union extends { readonly [Key in Tag]: infer Own }
  ? Value extends Own
    ? Union
    : never
  : never

/**
 * Uses Tagged and not Extract, so that a warning type whose kind is itself a union of several
 * literals still counts for each of them.
 */
type ReportOf<Kind> = Tagged<MasterDataBuildWarning, 'kind', Kind>

/**
 * Stand between "gets no value:" and the property id in parentheses. The caller ends with "choose
 * another source", so these clauses name only the cause.
 */
const SOURCE_TEXTS: Readonly<Record<BindingSourceIssue['kind'], string>> = {
  mountPathUnresolvable: 'the type that it reads does not exist',
  parentMissing: 'the parent resource that it reads through does not exist',
  parentProviderInvalid: 'the parent resource that it reads through gives no rows',
  propertyMissing: 'the property that it reads does not exist',
  refChainInvalid: 'a reference that it follows does not exist or leads elsewhere',
}

/**
 * Follow "cannot read ...:" and close the sentence, so unlike SOURCE_TEXTS each one brings its own
 * remedy after a semicolon.
 */
const PROPERTY_TEXTS: Readonly<Record<PropertyReadReason['reason'], string>> = {
  refTargetPropertyDefinitionMissing: 'the referenced type has no such property; choose another one',
  refTargetTypeViewUnavailable: 'the referenced type cannot be read; repair its declaration',
  mountTypeMismatch: 'the row belongs to another type than the binding reads',
  nonLocalMountPath: 'the property belongs to a type of another package; read one of the own type',
  valueMissing: 'it has no value; enter one',
  refTargetValueMissing: 'it has no value in the referenced row; enter one there',
  userDataProperty: 'it is filled while the game runs; read one that master data fills',
  notAuthoredOnGrid: 'rows store no value of it; read another property',
}

/**
 * Predicates for "reads a value of ... that"; they start with a verb and leave the "correct it" to
 * the caller.
 */
const VALUE_TEXTS: Readonly<Record<StoredValueIssue['kind'], string>> = {
  primitive: 'is of another type',
  notEnumValue: 'is none of its choices',
  notActionLiteral: 'is no action',
  notArray: 'is no list',
  localizedString: 'is no text in languages',
}

/**
 * Follow "reads a row of ..., but". The parent type has been named by then, and "it" or "the row"
 * means the child row whose parent is sought.
 */
const PARENT_TEXTS: Readonly<Record<ParentMatchReason['reason'], string>> = {
  childTypeUnresolved: 'the type of the row cannot be read; repair its declaration',
  noRefProperty: 'nothing tells which parent row it belongs to; give its type a reference to the type of the parent',
  multipleRefProperties: 'several references lead to the type of the parent; choose one in the row selection',
  refValueMissing: 'the reference to the parent row is empty; fill it',
  refNotMatched: 'the reference to the parent row names no row; correct it',
  multipleRefMatches: 'the reference to the parent row names several rows; give each its own id',
}

/**
 * Shared by parentScopeUnresolved and rowScopeUnresolved, so a clause must read well after "cannot
 * be paired:" as well as after "cannot be selected:". Each ends the sentence and holds the remedy.
 */
const ROW_SCOPE_TEXTS: Readonly<Record<RowScopeIssueKind, string>> = {
  refValueMissing: 'the reference is empty; fill it',
  refValueNotString: 'the reference is no text; enter the id of a row',
  targetRowMissing: 'the reference names no row; correct it',
  targetRowAmbiguous: 'the reference names several rows; give each its own id',
  rowUnavailable: 'the row cannot be told apart; give each row its own id',
  ambiguousRefProperties: 'several references lead to the type of the ancestor; choose one in the row selection',
  ancestorNotInChain: 'the row selection names a resource that is no ancestor; choose another one',
  childMountUnavailable: 'the type of the resource cannot be read; mount it again',
  ancestorMountUnavailable: 'the type of the ancestor cannot be read; mount it again',
  propertyMissing: 'the row selection names a reference that does not exist; choose another one',
  notRef: 'the row selection names a property that is no reference; choose another one',
  targetUnresolvable: 'the reference leads to a type that does not exist; choose another one',
  targetMismatch: 'the reference leads to another type than the ancestor reads; choose another one',
  ancestorCycle: 'its parents form a circle; move it elsewhere',
  ancestorMissing: 'a parent does not exist; move it elsewhere',
}

/**
 * Predicates for the reference named just before: "reads "x", which has no value; enter one". They
 * have to start with a verb.
 */
const REFERENCE_TEXTS: Readonly<Record<ReferenceBlocker['reason'], string>> = {
  valueMissing: 'has no value; enter one',
  arrayValue: 'is a list; read a single value',
  invalidValueType: 'is neither a number nor a text; correct it',
  bindingNotReadable: 'is filled in a way that expressions cannot read; bind it to a property',
  upstreamSkipped: 'is left out itself; repair it first',
  noBinding: 'is not bound; bind it',
}

/**
 * Predicates for the request or for a place in it. With no action name, an empty path and
 * malformed JSON the sentence is "the request is no JSON; correct the text". The entries with
 * "may" are hedged on purpose in their wording, so keep them apart from those that state a
 * definite fault.
 */
const REQUEST_TEXTS: Readonly<Record<ActionRequestIssue['kind'], string>> = {
  malformedJson: 'is no JSON; correct the text',
  unsupportedBody: 'is no object; correct the request',
  requiredFieldMissing: 'is required; enter a value',
  actionCategoryMismatch: 'holds an action of another category than it takes; choose another one',
  containerInvalid: 'may not be what the backend expects; check whether it takes a list or an object',
  valueInvalid: 'may not have the type that the backend expects; check it',
  unknownAction: 'names an action that the catalog lacks; check its name',
  schemaUnresolved: 'belongs to an action whose fields the catalog does not tell, so that nothing was checked',
}

/**
 * Gives the predicate for 'the reference "x"' in refTargetNotFound. There is no default case: with
 * strict null checks, a reason that lacks a case makes the function fail to compile instead of
 * returning undefined.
 */
function refTargetText(read: RefTargetReason): string {
  switch (read.reason) {
    case 'noInstance':
      return `refers to "${read.refId}", but ${typeText(read.targetType)} has no such row; correct it`
    // Differs from noInstance in its remedy: the id is not called wrong, the row is held back, so
    // the text tells by what and asks for another row.
    case 'notSent':
      return `refers to "${read.refId}" of ${typeText(read.targetType)}, which ${withholdersText(read.withheldBy)}; refer to another row`
    case 'refValueMissing':
      return 'is empty; fill it'
    case 'refValueNotString':
      return 'is no text; enter the id of a row'
    // The nested error is worded in full by applicationErrorText, so no further remedy is added
    // behind it.
    case 'targetRowsUnresolvable':
      return `refers to ${typeText(read.targetType)}, whose rows cannot be read: ${applicationErrorText(read.cause)}`
    case 'refPropertyDefinitionMissing':
      return 'does not exist; choose another one'
    case 'refTypeViewUnavailable':
      return 'belongs to a type that cannot be read; repair its declaration'
    case 'targetMountUnresolvable':
      return 'leads to a type that does not exist; choose another one'
  }
}

/**
 * Completes "it gets no keys of the resource that it refers to:". As in refTargetText, the missing
 * default makes the compiler ask for a case for each reason.
 */
function keySkipText(skip: ResourceKeySkipReason): string {
  switch (skip.reason) {
    case 'targetModelNotInCatalog':
      return `the catalog lacks the model ${modelText(skip.targetModel)}; choose another model, or use a catalog that has it`
    case 'unresolvedKeys':
      return `its keys ${skip.keyNames.join(', ')} have no value; bind them`
    // Hands over the whole text of the failed resolver's error, without the model or key names
    // that the other cases add.
    case 'targetResolverFailed':
      return applicationErrorText(skip.error)
    case 'sourceUnresolved':
      return 'the rows that give its keys cannot be read; mount it again'
    // Shares the text of the next case: for the reader both come down to no parent that reads the
    // type which gives the key.
    case 'entryTypeMismatch':
    case 'noAncestorMountsType':
      return `no parent reads ${rowSourceText(skip.mountType)}, which gives the key "${skip.keyName}"; bind a fixed value`
    // The opposite of the case above: more than one parent would fit, and none is chosen. A fixed
    // value settles both.
    case 'ambiguousAncestors':
      return `several parents read ${rowSourceText(skip.mountType)}, which gives the key "${skip.keyName}"; bind a fixed value`
    case 'instanceValueMissing':
      return `row "${skip.instanceId}" has no value for the key "${skip.keyName}"; enter one`
  }
}

/**
 * Each function receives only the warnings of its kind, so it can read their members unchecked,
 * and a new kind of warning does not compile without an entry. Most entries that concern a field
 * start with fieldText, which names the field; entries that say "it" rely on the resource shown
 * with the finding.
 */
const REPORT_TEXTS: { readonly [Kind in MasterDataBuildWarning['kind']]: (report: ReportOf<Kind>) => string } = {
  sourceThroughDependencyResource: (report) =>
    `${fieldText(report)} reads through ${report.dependencyResource}, a resource of another package; read a property of the own type`,
  sourcePathInvalid: (report) =>
    `${fieldText(report)} gets no value: ${SOURCE_TEXTS[report.issue.kind]} (${report.propertyId}); choose another source`,
  // The name is preferred and the id stands in when the warning carries no name, so the reader
  // still has something to search for.
  propertyNotFound: (report) =>
    `${fieldText(report)} cannot read "${report.propertyName ?? report.propertyId}": ${PROPERTY_TEXTS[report.reason]}`,
  propertyValueTypeMismatch: (report) =>
    `${fieldText(report)} reads a value of "${report.propertyName}" that ${VALUE_TEXTS[report.issue.kind]}; correct it`,
  // Only the last reference of the chain is named, as the place where the lookup ended: for a
  // chain of a and b the text speaks of "b". It is shown by name, else by id, and an empty chain
  // leaves the quotes empty. The report itself carries the reason, which is why it is passed on
  // whole.
  refTargetNotFound: (report) => {
    const hop = report.refChain.at(-1)
    return `${fieldText(report)} gets no value: the reference "${hop?.propertyName ?? hop?.propertyId ?? ''}" ${refTargetText(report)}`
  },
  // These two reasons are told as a parent without a row, which adding one solves. Any other
  // reason is told as a parent that is missing or reads no type, where only another source helps.
  parentResourceNotFound: (report) =>
    report.reason === 'noParentRows' || report.reason === 'overrideTypeMismatch'
      ? `${fieldText(report)} reads the parent ${resourceKeyText(report.parentResourceRefKey)}, which has no row; add one`
      : `${fieldText(report)} reads the parent ${resourceKeyText(report.parentResourceRefKey)}, which does not exist or reads no type; choose another source`,
  circularParentReference: (report) =>
    `${fieldText(report)} reads through parents that form a circle at ${resourceKeyText(report.parentResourceRefKey)}; choose another source`,
  ambiguousParentInstance: (report) =>
    `${fieldText(report)} reads a row of ${typeText(report.parentType)}, but ${PARENT_TEXTS[report.reason]}`,
  // Both branches must complete "which": a missing row "does not exist", a withheld one is
  // described by what holds it back.
  refValueTargetNotSent: (report) =>
    `"${report.propertyName}" refers to "${report.refId}" of ${typeText(report.targetType)}, which ${
      report.reason.kind === 'missing' ? 'does not exist' : withholdersText(report.reason.withheldBy)
    }`,
  parentScopeUnresolved: (report) =>
    `rows of ${resourceKeyText(report.childResourceRefKey)} and ${resourceKeyText(report.ancestorResourceRefKey)} cannot be paired: ${ROW_SCOPE_TEXTS[report.issue.kind]}`,
  // With the scope allRows there is no ancestor to name, so the sentence speaks of selecting rows.
  // The other scopes carry ancestorResourceId, and it tells which rows the pairing failed with.
  rowScopeUnresolved: (report) =>
    report.rowScope.kind === 'allRows'
      ? `its rows cannot be selected: ${ROW_SCOPE_TEXTS[report.issue.kind]}`
      : `its rows cannot be paired with those of ${report.rowScope.ancestorResourceId}: ${ROW_SCOPE_TEXTS[report.issue.kind]}`,
  // The consequence is added only while the scope is not resolved. Once it is, the pairing is
  // settled and the text merely asks for an explicit choice between the references.
  ambiguousAncestorRef: ({ childType, ancestorType, refCount, scopeResolution }) =>
    `${rowSourceText(childType)} has ${refCount} references to ${rowSourceText(ancestorType)}${
      scopeResolution === 'resolved' ? '' : ', so that every row stands below every parent row'
    }; choose one in the row selection`,
  parentInstanceIdsMixed: ({ elementName }) =>
    `only some rows of "${elementName}" tell their parent rows; choose a row selection`,
  // Names two different things: the model of the parent that has no row, and the row source to
  // which rows must be added to give it one.
  childRowsWithoutParentRow: ({ rowCount, parentModel, parentRowSource }) =>
    `${rowCount} rows are not sent, because ${modelText(parentModel)} above them has none; add rows to ${rowSourceText(parentRowSource)}`,

  aggregationHostIdentityIssue: ({ issue, owner }) =>
    `an expression calculates with elements of the row "${issue.instanceId}" of package ${owner}, whose key gives it no id of its own; correct the key`,
  // The index counts from zero and the text from one, so index 0 is shown as "element 1".
  aggregationElementOmitted: ({ schemaName, rootHostInstanceId, index }) =>
    `an expression leaves out element ${index + 1} of "${schemaName}" in the row "${rootHostInstanceId}", because its key is empty or taken; correct the key`,
  // Shifted by one for the same reason: an error at position 0 is reported at position 1.
  expressionParseError: (report) =>
    `the expression of ${fieldText(report)} cannot be read at position ${report.error.position + 1}; correct it`,
  // Shows the path in the order of the evaluation report, so that a cycle path of a and b reads "a
  // > b" and the reader can pick the reference to remove.
  expressionCircularRef: (report) =>
    `the expression of ${fieldText(report)} needs its own result (${report.cyclePath.join(' > ')}); remove one of the references`,
  // The code is made readable step by step: EXPR_SOME_CODE loses its prefix, becomes "SOME CODE"
  // and then "some code", which codeWords receives. The prefix has to go first, because the match
  // is case-sensitive and contains the underscore that the next step replaces.
  expressionEvalError: (report) =>
    `the expression of ${fieldText(report)} has no result (${codeWords(report.error.code.replace('EXPR_', '').replaceAll('_', ' ').toLowerCase())}); correct it or the values that it reads`,
  // The evaluation reason picks a predicate that also holds the remedy, so nothing follows it
  // here.
  expressionUnresolvedRef: (report) =>
    `the expression of ${fieldText(report)} reads "${report.unresolvedRef}", which ${REFERENCE_TEXTS[report.reason]}`,

  unsupportedMasterDataBindingKind: (report) =>
    `${fieldText(report)} is bound to several properties, which master data cannot send; choose one`,
  conflictingBindingWrites: (report) =>
    `${fieldText(report)} and "${report.otherParameterName}" are written over each other; remove one of them`,
  // The field is named by the cause and not by fieldText, since the parameter name is read from
  // there.
  bindingSlotIssue: ({ cause }) => `the value of "${cause.parameterName}" has not the type of the field; correct it`,

  transformArgumentValueMismatch: (report) =>
    `the argument "${report.argumentName}" of ${fieldText(report)} has not the type of its parameter; correct it`,
  transformStoredArgumentValueMismatch: (report) =>
    `the argument "${report.argumentName}" of ${fieldText(report)} reads a value that is no time; correct it`,
  // Concerns a single argument that receives several actions; transformMultipleOutputsNonList
  // below says the same of the whole field, and its remedy is therefore another one.
  actionTransformRefMultipleOutputsForSingleAction: (report) =>
    `the argument "${report.argumentName}" of ${fieldText(report)} takes one action and gets ${report.matchedCount}; let the transform give one`,
  // The remedy depends on where the gap is: if the arguments are empty in the row, the values that
  // they read must be entered; otherwise the arguments themselves are to be filled in.
  transformArgumentsMissing: (report) =>
    `${fieldText(report)} lacks the arguments ${report.argumentNames.join(', ')}; ${
      report.isEmptyInRow ? 'enter the values that they read' : 'fill them in'
    }`,
  transformNotFound: (report) =>
    `${fieldText(report)} runs the transform ${report.transformId} of package ${report.transformPackageId}, which does not exist or is no dependency; choose another one`,
  transformReferenceCircular: (report) =>
    `${fieldText(report)} runs the transform ${report.transformId}, which needs its own result; choose another argument`,
  // Separate from transformConditionFailed: here the value is not known until the game runs, so
  // correcting it would not help and another parameter has to be compared.
  transformConditionRuntimeUnresolved: (report) =>
    `a condition of the transform ${report.transformId} compares "${report.sourceParameter}", which is known only while the game runs; compare another parameter`,
  transformConditionFailed: (report) =>
    `a condition of the transform ${report.transformId} cannot compare "${report.sourceParameter}"; correct its value`,
  transformResourceKeyMissing: (report) =>
    `the transform ${report.transformId} needs the keys ${report.resourceKeyNames.join(', ')} of a resource; choose the resource or bind its keys`,
  transformSparseArray: (report) =>
    `the transform ${report.transformId} leaves gaps in ${report.requestParameters.join(', ')}; fill the arguments of all entries`,
  transformMultipleOutputsNonList: (report) =>
    `${fieldText(report)} takes one action and gets ${report.matchedCount}; let one transform replace the others`,
  // Only the kind of the nested issue is shown, put into words by codeWords, because the fault
  // lies in the target of the transform while the remedy lies in its own outputs.
  transformDelegationFailed: (report) =>
    `the transform ${report.transformId} passes its work on to one that cannot run (${codeWords(report.issue.kind)}); correct its outputs`,
  requiredTargetParameterUnbound: (report) =>
    `the transform ${report.transformId} passes on ${report.parameterNames.join(', ')}, which another one requires; enter the values`,
  transformResourceRefUnresolved: (report) =>
    `the transform ${report.transformId} names ${resourceKeyText(report.resourceRefKey)} of package ${report.ownerPackageId}, which cannot be found from here; choose another resource`,
  transformRequestValueInvalid: (report) =>
    `the transform ${report.transformId} gives "${report.requestParameter}" of ${report.actionName} a value that does not fit; correct it`,
  requestSchemaUnresolved: (report) =>
    `the catalog does not tell the fields of ${report.actionName}; use a catalog that does`,
  requiredRequestFieldMissing: (report) =>
    `the transform ${report.transformId} leaves "${report.requestParameter}" of ${report.actionName} empty; map a value to it`,
  transformTargetShapeUnknown: (report) =>
    `${fieldText(report)} is no field of the model that takes an action; remove its transform`,
  transformReplaceConflict: (report) =>
    `the packages ${report.hostPackageIds.join(', ')} both replace the action "${report.targetProperty}"; keep one`,

  // The resource that lacks the keys is not named in the text; "it" is the resource of the
  // finding. The reason comes from keySkipText, remedy included.
  resourceKeyResolutionSkipped: (report) => `it gets no keys of the resource that it refers to: ${keySkipText(report)}`,
  zuqKeyParentKeyResolutionSkipped: ({ propertyName, keyName }) =>
    `"${propertyName}" needs the key "${keyName}" of a parent as a fixed value; enter it there`,
  // A switch inside one kind, because the reasons carry different members: one key name, a list of
  // key names, or nothing beyond the property. Reading report.keyNames is possible only after the
  // reason has been narrowed.
  zuqAssemblySkipped: (report) => {
    switch (report.reason) {
      case 'zuqKeyNotString':
        return `"${report.propertyName}" needs a text as key "${report.keyName}"; bind one`
      case 'zuqKeyWithColon':
        return `"${report.propertyName}" has a colon in its key "${report.keyName}", which no name holds; take it out`
      case 'zuqFormatMissing':
        return `the catalog does not tell how the name in "${report.propertyName}" is written; use a catalog that does`
      case 'zuqKeysMissing':
        return `"${report.propertyName}" lacks the keys ${report.keyNames.join(', ')}; fill them`
    }
  },

  serviceMismatch: ({ elementName, expectedService, actualService }) =>
    `"${elementName}" takes rows of ${actualService}, not of ${expectedService}; use a catalog that fits this version`,
  noResourceForElement: ({ elementName }) => `"${elementName}" needs rows, but no resource gives any; add a resource`,
  conditionModelUnresolved: ({ serviceName, modelName }) =>
    `the catalog lacks the model ${serviceName} ${modelName}; choose another model, or use a catalog that has it`,
  // placeText adds the path only when the faulty value lies inside the element; for the element
  // itself the sentence runs on without it.
  actionValueInvalid: ({ elementName, issue }) =>
    `"${elementName}" holds a value that is no action${placeText(issue.path)}; choose an action`,
  // The action name and the place are both optional and bring their own leading space, so leaving
  // out either does not leave a double space.
  actionRequestIssue: ({ issue }) =>
    `the request${issue.actionName === undefined ? '' : ` of ${issue.actionName}`}${placeText(issue.path)} ${REQUEST_TEXTS[issue.kind]}`,
  primitiveArrayTypeMismatch: ({ elementName }) => `"${elementName}" is no list; bind one`,
  // The default covers a warning without a length: a minimum of 2 then reads "needs at least 2
  // values and has 0". It applies to undefined only.
  primitiveArrayMissing: ({ elementName, minimumItems, actualLength = 0 }) =>
    `"${elementName}" needs at least ${minimumItems} values and has ${actualLength}; add values`,
  // The path is preferred because it tells where a nested field stands; the bare name serves when
  // there is no path.
  requiredFieldMissing: ({ fieldName, fieldPath }) => `"${fieldPath ?? fieldName}" is required and empty; fill it`,
  // Gathers all the missing fields of one warning in a single sentence, each path in quotes.
  requiredPropertiesMissing: ({ fieldPaths }) =>
    `it has no ${fieldPaths.map((path) => `"${path}"`).join(', ')}, without which the backend may refuse it; ` +
    'fill them',
  // An unlisted value has two outcomes. If no fields depend on it, it is sent unchanged and the
  // text only suggests a correction. If hiddenFields holds names, say "a" and "b", the sentence
  // ends with '"a", "b" would be left out; choose one', because the loss reaches beyond the field
  // itself.
  valueNotListed: ({ fieldPath, word, hiddenFields }) => {
    const unknown = `"${fieldPath}" is ${valueText(fieldPath, word)}, which is none of its choices`
    return hiddenFields.length === 0
      ? `${unknown} and is sent as it is; correct it if it is misspelt`
      : `${unknown}, so that ${hiddenFields.map((name) => `"${name}"`).join(', ')} would be left out; choose one`
  },
  listElementMissing: ({ fieldPath }) =>
    `"${fieldPath}" is an empty place in a list; enter a value, or remove the place`,
  // Says that the text is sent unconverted, so the reader knows that the value was not dropped.
  timestampValueUnconverted: ({ fieldName, fieldPath }) =>
    `"${fieldPath ?? fieldName}" holds a text that is no time and is sent as it is; correct it`,
  directChildResourceDropped: ({ resourceRefKey, childModel, parentModel }) =>
    `${resourceKeyText(resourceRefKey)} has no place in its parent, ${modelText(parentModel)}: no single list there takes ${modelText(childModel)}; name the list, or choose another parent`,
  arrayElementResourceDropped: ({ resourceRefKey, childModel, parentModel, arrayProperty }) =>
    `${resourceKeyText(resourceRefKey)} is not sent: "${arrayProperty}" of ${modelText(parentModel)} takes no ${modelText(childModel)}; move it elsewhere`,
}

/**
 * Returns either nothing or a text that starts with a space, so callers must attach it directly to
 * the word before it. An empty path stands for the whole value, and no place is named for it.
 */
const placeText = (path: ValuePath): string => (path.length === 0 ? '' : ` at "${ValuePath.format(path)}"`)

/**
 * The kind is passed beside the report so that both share one type parameter; with
 * REPORT_TEXTS[report.kind](report) the compiler could not tell that the function and the report
 * belong together.
 */
const reportText = <Kind extends MasterDataBuildWarning['kind']>(kind: Kind, report: ReportOf<Kind>): string =>
  REPORT_TEXTS[kind](report)

/**
 * The list of rows holds the one instance id or is empty, also when the member exists but is
 * undefined. Many warnings lack instanceId or resourceId by type, so "in" is tested before each
 * read; a missing resource is passed on as undefined.
 */
export const reportFinding = (report: MasterDataBuildWarning): DeployFinding => ({
  text: reportText(report.kind, report),
  rows: 'instanceId' in report && report.instanceId !== undefined ? [report.instanceId] : [],
  resourceId: 'resourceId' in report ? report.resourceId : undefined,
})
