/*
 * Turns the id faults found among a package's rows into error diagnostics, each with a code,
 * metadata, a message, the rows concerned and a way to mend them. The analysis of the package
 * gives groups of rows that share an id and issues of single rows; both go into one list, and the
 * `kind` of an entry then selects everything that is said about it. Labels and shared deploy ids
 * are worked out once per type within a call. Findings, also of several packages, can afterwards
 * be gathered into a blocker that names the packages holding the rows.
 */
import {
  type DiagnosticTypeLabel,
  diagnosticTypeLabel,
  diagnosticTypeLabelText,
} from '#core/model/canonical-types/type-labels.ts'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { Package, PackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import { assertNever, invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeInstanceId, PackageId } from '#core/values/names/identifiers.ts'
import { chooseInstanceIdentityRepair, type InstanceIdentityRepair, type RepairStepInput } from './repair-steps.ts'
import { deployIdsSharedAcrossPackages, type SharedDeployId } from './shared-deploy-ids.ts'
import {
  analyzePackageInstanceIds,
  type DuplicateIdGroup,
  type RowIdIssue,
  type TypeInstanceIdAnalysis,
} from './type-id-analysis.ts'

/**
 * A group stands for several rows and an issue for one. `kind` tells them apart in the switches
 * below, where `assertNever` makes a kind without a case fail to compile.
 */
type IdentityFindingSource = DuplicateIdGroup | RowIdIssue

type FindingKind = IdentityFindingSource['kind']

/**
 * `satisfies` demands an entry for each kind, spelled with the kind's own name, while `as const`
 * keeps the literal texts from which `InstanceIdentityCode` is made.
 */
export const INSTANCE_IDENTITY_DIAGNOSTIC_CODE = {
  duplicateId: 'instanceIdentity.duplicateId',
  compositeKeyValueInvalid: 'instanceIdentity.compositeKeyValueInvalid',
  compositeKeyIdDrift: 'instanceIdentity.compositeKeyIdDrift',
  singleEntryIdDrift: 'instanceIdentity.singleEntryIdDrift',
} as const satisfies { readonly [Kind in FindingKind]: `instanceIdentity.${Kind}` }

export type InstanceIdentityCode = (typeof INSTANCE_IDENTITY_DIAGNOSTIC_CODE)[FindingKind]

/** The rows that a finding concerns, under one id. */
type FoundInstance = {
  readonly type: PackageTypeKey
  /**
   * For a shared id the id of the group, otherwise the id that the row has now, even when it is
   * the wrong one.
   */
  readonly displayId: DomainTypeInstanceId
  /**
   * Several for a shared id, one for the other kinds. Row keys tell rows apart where ids cannot.
   */
  readonly rowKeys: readonly AuthoredValueRowKey[]
}

/** A row, or rows that share an id, that must not be sent so. */
export type InstanceIdentityFinding = Diagnostic & {
  /**
   * The result of the analysis as it was, for readers that need more than the text metadata.
   */
  readonly source: IdentityFindingSource
  /** The package that holds the rows. */
  readonly anchor: { readonly kind: 'package'; readonly packageId: PackageId }
  readonly code: InstanceIdentityCode
  readonly instance: FoundInstance
  readonly repair: InstanceIdentityRepair
}

/** What is wrong with the ids of the package's rows: shared ids first, then row by row. */
export function packageInstanceIdentityDiagnostics(pkg: Package, project: Project): readonly InstanceIdentityFinding[] {
  const { duplicateGroups, rowIssues, analysisOf } = analyzePackageInstanceIds(project, pkg)
  const sources: readonly IdentityFindingSource[] = [...duplicateGroups, ...rowIssues]
  // A package without faults ends here, before labels or repairs are worked out.
  if (sources.length === 0) return []
  // Both caches last for one call, because their contents depend on the package and the project
  // passed in. The key is the text of the type, since a `Map` compares objects by reference.
  const labels = new Map<string, DiagnosticTypeLabel>()
  const sharings = new Map<string, ReadonlyMap<AuthoredValueRowKey, SharedDeployId>>()
  return sources.map((source) => {
    const { type } = source
    const typeText = PackageTypeKey.toKeyString(type)
    const analysis = analysisOf(type)
    const label = cachedCompute(labels, typeText, () => labelOf(project, pkg, type, analysis))
    // Passed on as a function because it may run for a composite-key drift alone. For a shared id
    // of an unresolved type it would end in the invariant violation below.
    const sharingsOfType = () =>
      cachedCompute(sharings, typeText, () => sharedDeployIdsOf(project, pkg, type, analysis))
    return {
      source,
      anchor: { kind: 'package', packageId: pkg.id },
      severity: 'error',
      ...instanceIdentityCodeAndMetadata(source),
      message: formatInstanceIdentityFindingMessage(pkg, source, label),
      instance: instanceOf(source),
      repair: chooseInstanceIdentityRepair(stepInputOf(source, sharingsOfType), analysis.repairFacts()),
    }
  })
}

/**
 * Rows can be of a type that their package cannot resolve. The label is then made from the type
 * id, so that the message can still be written.
 */
const labelOf = (
  project: Project,
  pkg: Package,
  { domainTypeId }: PackageTypeKey,
  { resolution }: TypeInstanceIdAnalysis,
): DiagnosticTypeLabel =>
  resolution === undefined
    ? diagnosticTypeLabel(pkg, domainTypeId, project)
    : { kind: 'resolved', name: resolution.resolved.name }

function sharedDeployIdsOf(
  project: Project,
  pkg: Package,
  type: PackageTypeKey,
  { resolution }: TypeInstanceIdAnalysis,
): ReadonlyMap<AuthoredValueRowKey, SharedDeployId> {
  // A drift is found by comparing an id with the key of the resolved type, so a missing resolution
  // here means that the analysis contradicts itself.
  if (resolution === undefined) {
    return invariantViolation('a row with composite-key id drift has no resolved type')
  }
  return deployIdsSharedAcrossPackages(project, pkg, { ...type, typeName: resolution.resolved.name })
}

/**
 * `sharedDeployId` stays undefined for a drifted row whose id no other package would send, and the
 * repair is then the ordinary one.
 */
const stepInputOf = (
  source: IdentityFindingSource,
  sharings: () => ReadonlyMap<AuthoredValueRowKey, SharedDeployId>,
): RepairStepInput =>
  source.kind === 'compositeKeyIdDrift'
    ? { kind: source.kind, sharedDeployId: sharings().get(source.rowKey) }
    : { kind: source.kind }

function instanceOf(source: IdentityFindingSource): FoundInstance {
  const { type } = source
  switch (source.kind) {
    case 'duplicateId':
      return { type, displayId: source.id, rowKeys: source.rowKeys }
    case 'compositeKeyValueInvalid':
      return { type, displayId: source.instanceId, rowKeys: [source.rowKey] }
    case 'compositeKeyIdDrift':
    case 'singleEntryIdDrift':
      // The present id is shown, as that is how the row can be found. The expected one goes into
      // the metadata and the message.
      return { type, displayId: source.actualId, rowKeys: [source.rowKey] }
    default:
      return assertNever(source)
  }
}

/**
 * Metadata values are texts, so a group of three rows gives the count `'3'`.
 */
function instanceIdentityCodeAndMetadata(
  source: IdentityFindingSource,
): Pick<InstanceIdentityFinding, 'code'> & { readonly metadata: Readonly<Record<string, string>> } {
  const code = INSTANCE_IDENTITY_DIAGNOSTIC_CODE[source.kind]
  switch (source.kind) {
    case 'duplicateId':
      return { code, metadata: { count: String(source.rowKeys.length) } }
    case 'compositeKeyValueInvalid': {
      const { reason, member } = source.failure
      // A failure need not concern one key member. Without a member nothing is spread, and
      // `propertyId` is absent instead of undefined.
      return { code, metadata: { reason, ...(member && { propertyId: member.propertyId }) } }
    }
    case 'compositeKeyIdDrift':
    case 'singleEntryIdDrift':
      return { code, metadata: { expectedId: source.expectedId } }
    default:
      return assertNever(source)
  }
}

function formatInstanceIdentityFindingMessage(
  { name: packageName }: Pick<Package, 'name'>,
  source: IdentityFindingSource,
  label: DiagnosticTypeLabel,
): string {
  // Follows the word "type" in each message, as in `"Item" in package "game"`.
  const place = `"${diagnosticTypeLabelText(label)}" in package "${packageName}"`
  switch (source.kind) {
    case 'duplicateId':
      return `Duplicate instance id "${source.id}" of type ${place} (${source.rowKeys.length} rows). Each id must be unique before deploying.`
    case 'compositeKeyValueInvalid':
      return `Instance "${source.instanceId}" of type ${place} has invalid composite-key values (${source.failure.message}). Fix the key fields before deploying.`
    case 'singleEntryIdDrift':
      return `Instance "${source.actualId}" of single-entry type ${place} must use the id "${source.expectedId}". Fix the id before deploying.`
    case 'compositeKeyIdDrift':
      return `Instance "${source.actualId}" of type ${place} has an id that no longer matches its composite-key values (expected "${source.expectedId}"). Re-sync before deploying.`
    default:
      return assertNever(source)
  }
}

/** Keeps a package from being deployed. */
export type IdentitySendBlocker = {
  readonly kind: 'identity'
  readonly diagnostics: readonly InstanceIdentityFinding[]
  /**
   * True as soon as one finding can be mended in the master data editor; others may still need
   * another way.
   */
  readonly canRepairRows: boolean
  /** The packages that hold the rows, each once. */
  readonly rowPackages: readonly PackageRef[]
}

/**
 * An empty list also gives a blocker, with no packages and `canRepairRows` false, so whether there
 * is anything to block is for the caller to decide.
 */
export function buildIdentitySendBlocker(
  project: Project,
  diagnostics: readonly InstanceIdentityFinding[],
): IdentitySendBlocker {
  // A set keeps the order of first insertion: findings in `game`, `game` and `event` give `game`,
  // then `event`.
  const packageIds = new Set(diagnostics.map(({ anchor }) => anchor.packageId))
  return {
    kind: 'identity',
    diagnostics,
    canRepairRows: diagnostics.some(({ repair }) => repair.inMasterDataEditor),
    rowPackages: Array.from(
      packageIds,
      (packageId) =>
        project.getPackage(packageId)?.toRef() ??
        invariantViolation(`identity diagnostic anchored to package '${packageId}' outside the project`),
    ),
  }
}
