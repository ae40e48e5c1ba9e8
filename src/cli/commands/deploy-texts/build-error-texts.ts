/*
 * Turns errors that stop a master data build into sentences for the person who has to repair the
 * resources, rows or packages. The wording sits in tables keyed by kind, reason or code, and small
 * generic functions pick an entry so that the compiler checks it against the members of its own
 * variant. A build error becomes a finding with its text, rows and resource; an error that carries
 * blockers joins the text of each blocker. Other application errors take a template chosen by
 * their code and filled from what the error carries, or fall back to the general English wording.
 * The tables are constants, so the same error gives the same text whatever was worded before it.
 */
import type { BuildBlocker, BuildBlockerCause } from '#core/deploy/build/build-blockers.ts'
import type { MasterDataBuildError } from '#core/deploy/build/build-errors.ts'
import type { KeyMetadataReason } from '#core/deploy/rows/composite-metadata.ts'
import type { UnresolvedRowSourceReason } from '#core/deploy/rows/deploy-row-types.ts'
import { translateEnglish } from '#core/messages/english.ts'
import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { formatUnknownDetail } from '#core/values/errors/diagnostic-texts.ts'
import type { ValidationCode } from '#core/values/errors/validation-code.ts'
import { codeWords, type DeployFinding, modelText, valueText } from './shown-text.ts'

/**
 * Narrows the union to the member with the given kind, so that an entry of ERROR_TEXTS can
 * destructure members which only that error has.
 */
type ErrorOf<Kind> = Extract<MasterDataBuildError, { readonly kind: Kind }>

/**
 * Clauses, not sentences: rowSourceUnresolved puts them after "cannot be read:" and adds the
 * remedy itself, so an entry here should hold none. The Record makes a new reason without a text
 * fail to compile.
 */
const ROW_SOURCE_TEXTS: Readonly<Record<UnresolvedRowSourceReason, string>> = {
  missingSource: 'the package reads no rows of its type',
  missingRoot: 'the source of its type is missing',
  siteRootMismatch: 'its type now stands for rows of another one',
  rowSourceUnavailable: 'the rows of its type are not available',
}

/**
 * A mapped type instead of a Record of one function type, because each function takes only the
 * reason of its own kind. That is why candidateCount and memberName can be read below without a
 * check.
 */
const METADATA_TEXTS: {
  readonly [Kind in KeyMetadataReason['kind']]: (reason: Extract<KeyMetadataReason, { readonly kind: Kind }>) => string
} = {
  noMetadataField: () =>
    'the rows have a composite key, but the model has no field that could tell it to the game; mount it on a type ' +
    'without one',
  instanceNotFound: () => 'the row of a record cannot be found again; check the ids of its type',
  instanceIdAmbiguous: ({ candidateCount }) => `${candidateCount} rows have one id; give each its own`,
  memberValueInvalid: ({ memberName }) => `the key member "${memberName}" has no usable value; fill it`,
}

/**
 * Words a limit, not the actual count: a minimum of 1 with no rows reads "needs at least one row
 * and has 0". Zero takes the plural form.
 */
const rowCountText = (count: number): string => (count === 1 ? 'one row' : `${count} rows`)

/**
 * Some entries call metadataText and blockerText, constants that are defined further down. This
 * works because the calls stand inside functions that run after the module has loaded; calling
 * them while the table is built would throw.
 */
const ERROR_TEXTS: { readonly [Kind in MasterDataBuildError['kind']]: (error: ErrorOf<Kind>) => string } = {
  parseElementTypeFailed: ({ elementName, elementType }) =>
    `the catalog gives "${elementName}" the type ${elementType}, which holds no rows; use a catalog that fits this version`,
  duplicateKey: ({ keyValues, rows }) => {
    // Spreading turns the name and value pairs into an array that can be counted and walked in
    // order. The name goes to valueText as well, since the form of the value may depend on it.
    const keys = [...keyValues].map(([name, value]) => ({ name, value: valueText(name, value) }))
    // A single key shows its value alone; a composite key puts the name before each value, because
    // bare values would not tell which part is which. Keys a and b thus read "a ..., b ...".
    const shown = keys.length === 1 ? keys.map(({ value }) => value) : keys.map(({ name, value }) => `${name} ${value}`)
    // Two rows are spelled out and any other count stays a number: three rows give "3 rows have
    // the key".
    const count = rows.length === 2 ? 'two' : rows.length
    return `${count} rows have the key ${shown.join(', ')}; give each its own`
  },
  missingKeyField: ({ fieldName }) =>
    `the key "${fieldName}" gets no value that can be one; bind it to a text that the row has`,
  // The text depends on the nested reason, so the choice is handed on to METADATA_TEXTS by the
  // kind of that reason.
  compositeKeyMetadataUnsupported: ({ reason }) => metadataText(reason.kind, reason),
  compositeKeyMetadataConflict: () =>
    'the metadata of the row is needed for its composite key, but holds another text; leave "metadata" unbound',
  itemCountBelowMinimum: ({ elementName, actual, minimum }) =>
    `"${elementName}" needs at least ${rowCountText(minimum)} and has ${actual}; add rows`,
  itemCountAboveMaximum: ({ elementName, actual, maximum }) =>
    `"${elementName}" takes at most ${rowCountText(maximum)} and has ${actual}; remove rows`,
  masterDataValueBelowMinimum: ({ path, value, minimum }) =>
    `"${path}" is ${valueText(path, value)}, less than ${minimum}; raise it`,
  masterDataValueAboveMaximum: ({ path, value, maximum }) =>
    `"${path}" is ${valueText(path, value)}, more than ${maximum}; lower it`,
  // One error can carry several blockers. Each text starts with its resource id, which keeps the
  // parts apart even though a part may contain a semicolon of its own. An empty list gives an
  // empty text.
  buildBlocked: ({ blockers }) => blockers.map(blockerText).join('; '),
  nonLocalMountPath: ({ source: { ownerPackageId, ownerResourceId } }) =>
    `the mount of ${ownerResourceId} in package ${ownerPackageId} reads a type of another package; declare an overlay ` +
    'of that type in the package and mount the resource on it',
  ownedSourceUnresolved: ({ resourceId }) => `the inline list that ${resourceId} reads does not exist; mount it again`,
  rowSourceUnresolved: ({ resourceId, cause }) =>
    `the rows of ${resourceId} cannot be read: ${ROW_SOURCE_TEXTS[cause.reason]}; mount it again`,
  unsupportedUnmountedBinding: ({ resourceId, refusal: { parameterName } }) =>
    `"${parameterName}" of ${resourceId} reads a row, but the resource has none; mount it on a type or enter a fixed value`,
  unsupportedUnmountedProgram: ({ resourceId }) =>
    `the action of ${resourceId} reads a row, but the resource has none; mount it on a type or choose a fixed action`,
}

/** The kind is given apart, so that the compiler knows which text belongs to it. */
const errorText = <Kind extends MasterDataBuildError['kind']>(kind: Kind, error: ErrorOf<Kind>): string =>
  ERROR_TEXTS[kind](error)

/**
 * Takes the kind apart from the reason, as errorText does; indexing with reason.kind directly
 * would give a union of functions that the compiler cannot match to the reason.
 */
const metadataText = <Kind extends KeyMetadataReason['kind']>(
  kind: Kind,
  reason: Extract<KeyMetadataReason, { readonly kind: Kind }>,
): string => METADATA_TEXTS[kind](reason)

/**
 * A duplicate key is filed under the resource of its first row, also when its rows come from
 * several resources; without rows the resource stays undefined. Other errors give their own
 * resourceId if they have one.
 */
export const buildErrorFinding = (error: MasterDataBuildError): DeployFinding => ({
  text: errorText(error.kind, error),
  rows: rowsOf(error),
  resourceId:
    error.kind === 'duplicateKey' ? error.rows[0]?.resourceId : 'resourceId' in error ? error.resourceId : undefined,
})

function rowsOf(error: MasterDataBuildError): readonly string[] {
  // Gives one entry for each clashing row, in the order of the error. A row without an instance id
  // is shown by its resource id, so one resource may appear more than once.
  if (error.kind === 'duplicateKey') return error.rows.map(({ instanceId, resourceId }) => instanceId ?? resourceId)
  // Only some members of the union declare instanceId, hence the test with "in" before the read;
  // the second test covers a member that is present but undefined. Without an id the list is
  // empty, not undefined.
  return 'instanceId' in error && error.instanceId !== undefined ? [error.instanceId] : []
}

/**
 * These texts follow the resource id and a colon, which is why they can say "it" for the resource.
 * CauseOf stands in for Extract here, for the reason given at that type.
 */
const BLOCKER_TEXTS: {
  readonly [Kind in BuildBlockerCause['kind']]: (cause: CauseOf<Kind>) => string
} = {
  resourceRefUnresolved: () => 'the resource that it refers to does not exist; choose another one',
  resourceRefRequiredForResourceKey: () =>
    'a field takes the key of another resource, but none is chosen; choose the resource',
  programPlacement: () => 'it has an action, but its model is none; remove the action',
  resourceStructure: ({ error }) => `a binding or an action is not complete (${codeWords(error.code)}); correct it`,
  // Without a known mount owner the remedy reads "mount it on another one".
  mountPathUnresolved: ({ diagnostic: { mountOwner } }) =>
    `the type that it reads does not exist; mount ${mountOwner ?? 'it'} on another one`,
  // Any reason other than an unresolved model is worded as a missing action, so a further kind of
  // reason would need a branch of its own here.
  actionSchemaRequiredForBuild: ({ reason }) =>
    reason.kind === 'modelSchemaUnresolved'
      ? `the catalog lacks the model ${modelText(reason.model)}; choose another model, or use a catalog that has it`
      : `the catalog lacks the action ${reason.actionName}; choose another one`,
  actionListAuthoredTwice: ({ propertyName, childIds }) =>
    `"${propertyName}" is filled by the resource and by ${childIds.join(', ')}; keep one of the two`,
  zuqMountTargetUnresolved: ({ parameterName }) =>
    `the resource that "${parameterName}" names does not exist; choose another one`,
  zuqMountTargetAmbiguous: ({ parameterName, ownerPackageIds }) =>
    `the resource that "${parameterName}" names exists in the packages ${ownerPackageIds.join(', ')}; rename one of them`,
}

/**
 * Keeps a cause if the wanted kind is among its kinds. Extract would ask the reverse: a cause with
 * the kind 'a' | 'b' is not assignable to the kind 'a' and would vanish, while here it is kept for
 * both. Inferring Cause first makes the condition run over each member of the union separately.
 */
type CauseOf<Kind> = BuildBlockerCause extends infer Cause
  ? Cause extends { readonly kind: infer Own }
    ? Kind extends Own
      ? Cause
      : never
    : never
  : never

export const blockerText = ({ resourceId, cause }: BuildBlocker): string =>
  `${resourceId}: ${causeText(cause.kind, cause)}`

const causeText = <Kind extends BuildBlockerCause['kind']>(kind: Kind, cause: CauseOf<Kind>): string =>
  BLOCKER_TEXTS[kind](cause)

/**
 * Selects the validation codes by their prefix. As CODE_TEXTS is a Record over this type, a new
 * code under one of these prefixes does not compile until it has a text; codes with another prefix
 * use the general wording.
 */
type DeployCode = Extract<
  ValidationCode,
  `${'deployTemplate' | 'fkFanout' | 'hostMapping' | 'masterDataBuild'}.${string}`
>

/** Names in braces are members of the error's context or cause. */
const CODE_TEXTS: Readonly<Record<DeployCode, string>> = {
  'deployTemplate.childHasAction':
    '{service} {modelName} ({resourceId}) below the namespace "{namespaceName}" has an action, but takes none; remove the action',
  'deployTemplate.namespaceNameShared':
    'several namespaces of {serviceName} are called "{namespaceName}"; give each its own name',
  'deployTemplate.resourceNameTaken': 'two resources would be sent as {resourceName}; give one of them another name',
  'fkFanout.duplicateTemplate':
    '{resourceRef} and {otherResourceRef} both make the rows of "{arrayProperty}"; remove one of them',
  'fkFanout.invalidProperty':
    'the rows of {childTypeId} are to make elements by a reference that does not exist; choose another one',
  'fkFanout.manualSibling':
    '"{arrayProperty}" is filled by {resourceRef} for each referring row, and by {otherResourceRef}; remove one of them',
  'fkFanout.mountPathMismatch': '{resourceRef} is not mounted on the type whose rows it is made for; mount it there',
  'fkFanout.notArrayElement': '{resourceRef} is made for each referring row, but stands in no list; move it into one',
  'fkFanout.notRef': 'the property {propertyId} of {childTypeId} is no reference; choose one that names the parent row',
  'fkFanout.parentMismatch':
    'the reference {propertyId} of {childTypeId} names rows of another type than the parent reads; choose another one',
  'fkFanout.parentNotLocal': 'the parent {parentResourceRef} reads no type of its own package; mount it on one',
  'hostMapping.compositeKeyContested':
    'the packages {packageNames} give the type {domainTypeName} different keys; keep one',
  'hostMapping.compositeRefDeclarationPackageMissing':
    'the key of {domainTypeName} refers to a type of a package that is missing; install it',
  'hostMapping.compositeRefTarget': 'the key of {domainTypeName} refers to a type that cannot be read; correct the key',
  'hostMapping.resolverSourceNameAmbiguous':
    'the package reads two types called {resolverSourceName} ({typeIds}); rename one of them',
  'hostMapping.rowSourceUnresolved': 'the inline list {mount} does not exist; mount its resources again',
  'hostMapping.rowValueOutsideView':
    'row "{rowId}" of {domainTypeName} has a value of "{propertyName}" from {writerPackageName}, which package ' +
    '{viewPackageName} does not send; declare the property there or clear the value',
  'hostMapping.rowsConflicted':
    'packages write rows of {domainTypeName} that contradict each other; let one of them depend on the other, or change its rows',
  'hostMapping.rowsUnresolved':
    'the rows of {domainTypeName} cannot be put together; install the package that defines it',
  'hostMapping.sourceUnresolved':
    'the type {domainTypeName} builds on one that does not exist; install the package {sourcePackageId}',
  'hostMapping.typeCompositionDisabled':
    'the packages {packageNames} declare {domainTypeName} in ways that contradict each other; rename a property or a type',
  'hostMapping.viewUnreadable':
    'the package {packageName} writes rows of {domainTypeName}, but its own declaration of the type cannot be read; ' +
    'repair that declaration',
  'hostMapping.writerValueUnreadable':
    'row "{rowId}" of {domainTypeName} has a value of "{propertyName}" from {packageName}, whose own declaration of the ' +
    'type cannot be read; repair that declaration',
  'masterDataBuild.unmountedBindingUnsupported':
    '"{parameterName}" of {resourceRef} takes a key from a row, but the resource has none; mount it on a type',
}

/**
 * Tests own keys only, so that an inherited name such as "toString" does not pass for a code. The
 * type guard is what lets the caller index CODE_TEXTS.
 */
const isDeployCode = (code: string): code is DeployCode => Object.hasOwn(CODE_TEXTS, code)

/** Errors of other parts of the system read as in the window. */
export function applicationErrorText(error: ApplicationError): string {
  // Both an error of another kind and a validation error without a template here leave by this
  // branch; below it the code is known to have a text.
  if (error.kind !== 'validationError' || !isDeployCode(error.code)) {
    return errorWordingIn({ translations: translateEnglish }).errorLine(error)
  }
  // The context is spread last and so wins over a member of the cause with the same name.
  // Spreading an undefined cause or context adds nothing.
  const carried: Readonly<Record<string, unknown>> = { ...error.cause, ...error.context }
  // With resourceName "Shop", "sent as {resourceName};" becomes "sent as Shop;". The replacement
  // is a function, so a "$" in a value is inserted literally, and inserted text is not searched
  // for braces again. A name that the error does not carry reaches carriedText as undefined.
  return CODE_TEXTS[error.code].replace(/\{(\w+)\}/g, (_, name: string) => carriedText(carried[name]))
}

/**
 * Lists are flattened by recursion: ['a', ['b', 'c']] gives "a, b, c". A string goes in without
 * quotes, since the templates set their own; other values, undefined included, are left to
 * formatUnknownDetail.
 */
function carriedText(value: unknown): string {
  if (Array.isArray(value)) return value.map(carriedText).join(', ')
  return typeof value === 'string' ? value : formatUnknownDetail(value)
}
