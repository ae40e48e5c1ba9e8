import type { BindingExpansionWarning } from '#core/deploy/expansion/expansion-warnings.ts'
import type { ParentMatchReason, PropertyReadReason, RefTargetReason } from '#core/deploy/reads/read-warnings.ts'
import { MountedRow } from '#core/model/instances/mounted-row.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { KnownCellProvenance, ReferenceReadCell, RowWithOrigin } from '#core/rows/composition/row-provenance.ts'
import type { PropertyReadSite } from '#core/rows/identity/instance-view.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import { assertNever } from '#core/values/invariant.ts'
import { applicationErrorIdentity, DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'

/** Equal for warnings that say the same of a resource, whichever rows they name. */
export function bindingExpansionWarningKey(warning: BindingExpansionWarning): string {
  const { viaArguments, actionProperty } = warning
  const read = referenceReadOf(warning)
  let key = warningKeyWithoutScope(warning)
  if (read?.kind === 'known') key = JSON.stringify([key, ...cellKeys(read)])
  if (viaArguments !== undefined) key = `${JSON.stringify(viaArguments)}\0${key}`
  return actionProperty === undefined ? key : `${actionProperty}\0${key}`
}

/** Only warnings about a reference tell which cell holds it. */
export const referenceReadOf = (warning: BindingExpansionWarning): ReferenceReadCell | undefined =>
  warning.kind === 'refTargetNotFound' || warning.kind === 'refValueTargetNotSent' ? warning.referenceRead : undefined

type KnownReferenceCell = Extract<ReferenceReadCell, Pick<KnownCellProvenance, 'kind'>>

/** Tells the cells of references apart. */
const cellKeys = (read: KnownReferenceCell): readonly unknown[] => [
  RowSourceCoordinate.key(read.source),
  MountedRow.identityKey(read.row),
  read.authorPackageId,
  read.supplierPackageId,
  read.propertyId,
  read.elementIndex,
]

/** Where a warning stands, and what differs from row to row for one and the same fault. */
const SCOPE_MEMBERS: ReadonlySet<string> = new Set([
  'resourceId',
  'elementName',
  'instanceId',
  'actionProperty',
  'viaArguments',
  'referenceRead',
  'readCell',
  'unsentField',
])

/** What the warning says, without the resource, the element and the row that it says it of. */
const warningKeyWithoutScope = (warning: BindingExpansionWarning): string =>
  DomainFingerprint.canonicalize(
    Object.fromEntries(Object.entries(contentOf(warning)).filter(([name]) => !SCOPE_MEMBERS.has(name))),
  )

function contentOf(warning: BindingExpansionWarning): object {
  const { kind } = warning
  switch (warning.kind) {
    case 'refTargetNotFound':
      return { kind, parameterName: warning.parameterName, cause: refTargetNotFoundCauseKey(warning) }
    case 'propertyNotFound': {
      const { parameterName, propertyId } = warning
      return { kind, parameterName, propertyId, cause: propertyNotFoundCauseKey(warning) }
    }
    case 'ambiguousParentInstance': {
      const { parameterName, parentResourceId } = warning
      return { kind, parameterName, parentResourceId, cause: parentInstanceCauseKey(warning) }
    }
    case 'sourcePathInvalid': {
      const { outsideView } = warning
      if (outsideView?.refusal !== 'valuesRefused' || outsideView.deployRefusal === undefined) return warning
      const deployRefusal = applicationErrorIdentity(outsideView.deployRefusal)
      return { ...warning, outsideView: { ...outsideView, deployRefusal } }
    }
    case 'expressionEvalError': {
      const { error } = warning
      if (error.code !== 'EXPR_AGGREGATION_SOURCE_UNRESOLVED') return warning
      return { ...warning, error: { ...error, cause: applicationErrorIdentity(error.cause) } }
    }
    default:
      return warning
  }
}

function refTargetNotFoundCauseKey(cause: RefTargetReason): string {
  const { reason } = cause
  switch (cause.reason) {
    case 'refPropertyDefinitionMissing':
    case 'refTypeViewUnavailable':
      return `${reason}=${readSiteKey(cause.readSite)}`
    case 'noInstance':
    case 'notSent':
      return `${reason}=${cause.targetType.typeId}:${cause.refId}`
    case 'refValueMissing':
    case 'refValueNotString':
      return reason
    case 'targetMountUnresolvable':
      return `${reason}:${DomainFingerprint.canonicalize(cause.targetMountPath)}`
    case 'targetRowsUnresolvable': {
      const identity = DomainFingerprint.canonicalize({ identity: applicationErrorIdentity(cause.cause) })
      return [reason, cause.targetPackageId, cause.targetType.typeId, identity].join(':')
    }
    default:
      return assertNever(cause)
  }
}

function propertyNotFoundCauseKey(cause: PropertyReadReason): string {
  const { reason } = cause
  switch (cause.reason) {
    case 'refTargetPropertyDefinitionMissing':
    case 'refTargetTypeViewUnavailable': {
      const hops = cause.refChain.map(({ propertyId }) => propertyId).join('.')
      return `${reason}=${readSiteKey(cause.readSite)}:${hops}`
    }
    case 'mountTypeMismatch':
      return `${reason}=${cause.mountType.typeId}:${cause.instanceType.typeId}`
    case 'nonLocalMountPath':
    case 'valueMissing':
    case 'refTargetValueMissing':
    case 'userDataProperty':
    case 'notAuthoredOnGrid':
      return reason
    default:
      return assertNever(cause)
  }
}

function parentInstanceCauseKey(cause: ParentMatchReason): string {
  const { reason } = cause
  switch (cause.reason) {
    case 'refNotMatched':
      return `${reason}=${cause.refValue}`
    case 'multipleRefMatches':
      return `${reason}=${cause.refValue}:${cause.matchCount}`
    case 'multipleRefProperties':
      return `${reason}=${cause.refPropertyCount}`
    case 'refValueMissing':
      return `${reason}=${cause.refPropertyName}`
    case 'childTypeUnresolved':
    case 'noRefProperty':
      return reason
    default:
      return assertNever(cause)
  }
}

/** Rows that are read as the same type lack the same property. */
const readSiteKey = ({ rowId: _, ...site }: PropertyReadSite): string => DomainFingerprint.canonicalize(site)

export type StoredRow = {
  readonly resourceId: MasterDataResourceId
  readonly instanceId: MountedRowId
  /** Absent when nobody knows who wrote the row. */
  readonly sourceRow?: RowWithOrigin | undefined
}

/** Names a row of a resource, also among rows of several packages with the same id. */
export const storedRowKey = ({ resourceId, instanceId, sourceRow }: StoredRow): string =>
  JSON.stringify([
    resourceId,
    instanceId,
    sourceRow?.origin?.authorPackageId ?? null,
    sourceRow === undefined ? null : MountedRow.keyOf(sourceRow.instance),
  ])
