import { CliFailure } from '#cli/frame/cli-result.ts'
import type { NamespaceNotBuiltReason } from '#core/deploy/build/namespaces/namespace-judgement.ts'
import { blockingCauseOfDeployReport, blockingCausesOfDeployWarning } from '#core/deploy/template/blocking-causes.ts'
import {
  type DeployTemplateWarning,
  type DeployTemplateWarningKind,
  isReportGroupWarning,
  type ReportGroupWarning,
} from '#core/deploy/template/deploy-warnings.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { MasterDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import type { RowRecordOutcome } from '#core/rows/composition/overlay-evaluation.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { applicationErrorText, blockerText, buildErrorFinding } from './deploy-texts/build-error-texts.ts'
import { reportFinding } from './deploy-texts/report-texts.ts'
import { type DeployFinding, findingLines, modelText, nameList, typeText } from './deploy-texts/shown-text.ts'
import { overlayCallText, transformErrorText } from './deploy-texts/transform-texts.ts'

/** Why a package has no template. */
export type TemplateRefusal = {
  readonly packageId: PackageId
  /** A line for each thing to repair. */
  readonly reasons: readonly string[]
  readonly actionTransformRefusalCode?: 'CLI_ACTION_TRANSFORM_INVALID' | 'CLI_ACTION_TRANSFORM_INCOMPLETE'
}

/** One refused package keeps all templates from being written. What refuses several packages is said once. */
export function templateBuildRefusal(
  refusals: readonly TemplateRefusal[],
  consequence = 'no template was written',
): CliFailure {
  const refusedBy = new Map<string, PackageId[]>()
  for (const { packageId, reasons } of refusals) {
    for (const reason of reasons) entryOf(refusedBy, reason, (): PackageId[] => []).push(packageId)
  }
  const list = Array.from(refusedBy, ([reason, packageIds]) => `\n  ${nameList(packageIds)}: ${reason}`)
  const detail = refusals.map(({ packageId }) => packageId)
  const codes = refusals.map(({ actionTransformRefusalCode }) => actionTransformRefusalCode)
  if (codes.includes(undefined)) {
    const message = `${refusals.length} package(s) could not build a deploy template; ${consequence}${list.join('')}`
    return CliFailure.operation('CLI_TEMPLATE_BUILD_REFUSED', message, detail)
  }
  const message =
    `${refusals.length} package(s) depend on action transforms with errors or unfinished outputs; ` +
    `${consequence}${list.join('')}`
  return CliFailure.operation(
    codes.includes('CLI_ACTION_TRANSFORM_INVALID') ? 'CLI_ACTION_TRANSFORM_INVALID' : 'CLI_ACTION_TRANSFORM_INCOMPLETE',
    message,
    detail,
  )
}

type WarningLines = {
  readonly blocking: boolean
  /** Those of the package, for findings about a resource below the one that a warning names. */
  readonly resources?: Pick<MasterDataResourceCollection, 'get'>
}

/** What keeps the template from being sent, or what may be sent all the same; without the package's name. */
export const deployWarningLines = (
  warnings: readonly DeployTemplateWarning[],
  { blocking, resources }: WarningLines,
): readonly string[] =>
  findingLines(
    warnings.flatMap((warning) =>
      findingsOf(warning, blocking).map(({ text, rows, resourceId }) => {
        const resource = resourceId && resources?.get(resourceId)
        const place = resource ? resourceText(resource.id, resource.location) : siteText(warning)
        return { text: `${place}${text}`, rows }
      }),
    ),
  )

const siteText = (warning: DeployTemplateWarning): string =>
  'resourceId' in warning ? resourceText(warning.resourceId, warning) : ''

const resourceText = (id: MasterDataResourceId, location: KvxResourceLocation): string =>
  `${modelText(location)} (${id}): `

function findingsOf(warning: DeployTemplateWarning, blocking: boolean): readonly DeployFinding[] {
  if (isReportGroupWarning(warning)) {
    return warning.reports
      .filter((report) => (blockingCauseOfDeployReport(report) !== undefined) === blocking)
      .map(reportFinding)
  }
  return blockingCausesOfDeployWarning(warning).length > 0 === blocking ? [findingOf(warning.kind, warning)] : []
}

type SingleKind = Exclude<DeployTemplateWarningKind, ReportGroupWarning['kind']>

const NOT_BUILT_TEXTS: {
  readonly [Kind in NamespaceNotBuiltReason['kind']]: (
    reason: Extract<NamespaceNotBuiltReason, { readonly kind: Kind }>,
  ) => string
} = {
  nonStaticBindings: () => 'the namespace reads a row, but has none; mount it on a type with one row',
  zeroEntries: () => 'the type that the namespace reads has no row; add one',
  multipleEntries: ({ count }) =>
    `the type that the namespace reads has ${count} rows, but a namespace takes one; remove the others`,
  expansionFailed: ({ blockers, cause }) =>
    [...blockers.map(blockerText), ...(cause === undefined ? [] : [buildErrorFinding(cause).text])].join('; '),
}

const notBuiltText = <Kind extends NamespaceNotBuiltReason['kind']>(
  kind: Kind,
  reason: Extract<NamespaceNotBuiltReason, { readonly kind: Kind }>,
): string => NOT_BUILT_TEXTS[kind](reason)

const plain = (text: string) => (): DeployFinding => ({ text })

const NO_NAME = 'the namespace has no name; enter one'
const CHILD_UNSUPPORTED =
  'templates cannot hold it below a namespace: players or the backend make it while the game runs; remove it'

const INVALID_FIELD_TEXTS: Readonly<
  Record<DeployTemplateWarning<'boundFieldInvalid'>['reason'], (field: string) => string>
> = {
  unknown: (field) => `the catalog has no field ${field}; choose another field for the value, or remove it`,
  duplicate: (field) => `several values are given to ${field}; keep one`,
  takesNoActions: (field) => `${field} takes no actions; choose another field for them`,
}

const suppressorOf = (outcome: RowRecordOutcome): string =>
  outcome.kind === 'overlayOnSuppressedRow' ? `the package ${outcome.suppressedByPackageId}` : 'a dependency'

const FINDINGS: { readonly [Kind in SingleKind]: (warning: DeployTemplateWarning<Kind>) => DeployFinding } = {
  noServiceCatalog: ({ serviceName }) => ({
    text: `the catalog lacks the service ${serviceName}; choose another service, or use a catalog that has it`,
  }),
  noRootModel: ({ serviceName }) => ({
    text: `the service ${serviceName} has no namespaces; remove its resources from the package`,
  }),
  unsupportedRootResource: plain('only a namespace can stand at the top; move the resource below one'),
  parentOutsideNamespaces: ({ parentId, reason }) => ({
    text:
      reason === 'missing'
        ? `it stands below ${parentId}, which does not exist; choose another parent`
        : `it stands below ${parentId}, which stands below it in turn; choose another parent`,
  }),
  boundFieldInvalid: ({ fieldName, reason, actionName }) => ({
    text: INVALID_FIELD_TEXTS[reason](`"${fieldName}"${actionName === undefined ? '' : ` of ${actionName}`}`),
  }),
  transformCallInvalid: ({ scope, error }) => ({
    text: `${scope.kind === 'rootProgram' ? 'the action' : `"${scope.propertyName}"`}, ${transformErrorText(error)}`,
  }),
  namespaceNonStaticBindings: plain(NOT_BUILT_TEXTS.nonStaticBindings({ kind: 'nonStaticBindings' })),
  namespaceMissingName: plain(NO_NAME),
  namespaceExpansionFailed: ({ reason }) => ({ text: notBuiltText(reason.kind, reason) }),
  settingsBuildFailed: ({ detail }) =>
    detail.kind === 'structured' ? buildErrorFinding(detail.error) : { text: applicationErrorText(detail.error) },
  namespaceWithoutMasterData: plain(
    'no row stands below the namespace, so that the stack loses its master data if it has any; add rows to keep it',
  ),
  unsupportedNamespaceChildResource: plain(CHILD_UNSUPPORTED),
  namespaceChildNonStaticBindings: ({ namespaceName }) => ({
    text: `it stands below the namespace "${namespaceName}" and takes only fixed values; enter them`,
  }),
  namespaceChildMissingName: ({ namespaceName }) => ({
    text: `it stands below the namespace "${namespaceName}" and has no name; enter one`,
  }),
  instanceTypeUnresolved: ({ packageId, instanceId, instanceTypeId, instanceTypePackageId }) => ({
    text:
      `the package ${packageId} has rows of the type ${instanceTypeId} of package ${instanceTypePackageId}, which it ` +
      'cannot reach; restore the type or the dependency, or remove the rows',
    rows: [instanceId],
  }),
  actionPropertyTransformTargetMissing: ({ packageId, domainType, targetPropertyId }) => ({
    text: `${typeText(domainType)} of package ${packageId} transforms the action "${targetPropertyId}", which the type no longer has; remove the transform`,
  }),
  actionPropertyTransformInvalid: ({ packageId, domainType, issue }) => ({
    text:
      `${typeText(domainType)} of package ${packageId} transforms the action ` +
      `"${issue.targetPropertyName ?? issue.targetPropertyId}": ${overlayCallText(issue)}`,
  }),
  overlayOnOwnRow: ({ domainType, rowId }) => ({
    text: `the package changes rows of ${typeText(domainType)} that it writes itself; change the rows instead`,
    rows: [rowId],
  }),
  overlayTargetsMissingRow: ({ domainType, rowId }) => ({
    text: `the package changes rows of ${typeText(domainType)} that do not exist; remove the changes`,
    rows: [rowId],
  }),
  overlayOnSuppressedRow: ({ domainType, rowId, source }) => ({
    text: `the package changes rows of ${typeText(domainType)} that ${suppressorOf(source.outcome)} hides; remove the changes`,
    rows: [rowId],
  }),
  inlineElementIdentityUnresolved: ({ schemaName, issue }) => ({
    text: `an element of "${schemaName}" has no usable key; fill it`,
    rows: [issue.rootHostInstanceId],
  }),
  inlineElementKeyDuplicate: ({ schemaName, issue }) => ({
    text: `two elements of "${schemaName}" have one key; give each its own`,
    rows: [issue.rootHostInstanceId],
  }),
  compositeKeyDeployIdInvalid: ({ domainType, rowId }) => ({
    text: `the key of a row of ${typeText(domainType)} is not complete, so that the row has no id; fill the key`,
    rows: [rowId],
  }),
  compositeKeyDeployIdCollision: ({ domainType, deployId, rowId }) => ({
    text: `rows of ${typeText(domainType)} have the same key and would all be sent as "${deployId}"; change the keys`,
    rows: [rowId],
  }),
  compositeKeyStoredIdShadowed: ({ domainType, rowId, shadowingRowIds }) => ({
    text:
      `the id of a row of ${typeText(domainType)} no longer follows from its key, and references to it lead to ` +
      `${shadowingRowIds.join(', ')}; update the ids of the type`,
    rows: [rowId],
  }),
  storedValueUnread: ({ packageId, domainType, reason, path, rowIds }) => ({
    text:
      `rows of ${typeText(domainType)} in package ${packageId} store "${path.join('.')}", ` +
      (reason === 'notAList'
        ? 'which is no list; correct it'
        : 'which does not exist; restore the property, or remove it'),
    rows: rowIds,
  }),
  referenceTakenOver: ({ domainType, targetType, refId, rowId }) => ({
    text:
      `rows of ${typeText(domainType)} refer to "${refId}" of ${typeText(targetType)}, which another package hides or ` +
      'replaces while another row took its id; choose the row again',
    rows: [rowId],
  }),
}

const findingOf = <Kind extends SingleKind>(kind: Kind, warning: DeployTemplateWarning<Kind>): DeployFinding =>
  FINDINGS[kind](warning)
