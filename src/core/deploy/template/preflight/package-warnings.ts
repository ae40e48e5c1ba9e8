import type { MasterDataBuildWarning } from '#core/deploy/master-data/build-warnings.ts'
import type { BuildScope } from '#core/deploy/master-data/graph/build-inputs.ts'
import type { ComposedDeployIdentityIssue } from '#core/deploy/rows/deploy-row-types.ts'
import { type DeployTemplateWarning, MasterDataResourceSite } from '#core/deploy/template/deploy-warnings.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { ParentRef } from '#core/model/references/parent-ref.ts'
import { checkResourceParent } from '#core/model/resources/resource-collections.ts'
import type { OverlayRecord } from '#core/rows/composition/row-composition.ts'
import type { InlineElementDeployIssue } from '#core/rows/identity/deploy/deploy-identity-issue.ts'
import { InstanceTypeResolution } from '#core/rows/identity/instance-type-resolution.ts'
import { CompositeKeyFailureDetail } from '#core/rows/identity/keys/composite-key-failure.ts'
import { resourceWriteConflicts } from '#core/transforms/binding-checks/schema/resource-binding-facts.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'
import type { ComposedDeployRows, MasterDataDeployRows } from './deploy-rows.ts'
import { collectInvalidFields } from './invalid-fields.ts'
import { collectTakenOverReferences } from './taken-over-references.ts'
import { collectFaultyTransformCalls } from './transform-calls.ts'
import { collectUnknownValues } from './unknown-values.ts'
import { collectUnreadValues } from './unread-values.ts'

type PackageScope = Pick<BuildScope, 'project' | 'pkg' | 'bound' | 'catalog'>

/** What a template of the package leaves out or sends otherwise than it is meant, whatever its namespaces are. */
export const collectDeployTemplateWarnings = (
  scope: PackageScope,
  deployRows: MasterDataDeployRows,
): readonly DeployTemplateWarning[] => [
  ...detachedResources(scope),
  ...collectInvalidFields(scope),
  ...writeConflictWarnings(scope),
  ...unresolvedInstanceTypes(scope),
  ...collectFaultyTransformCalls(scope),
  ...deployRows.inlineIssues.map(inlineElementWarning),
  ...deployRows.compositions.flatMap((rows) => skippedOverlays(rows)),
  ...deployRows.compositions.flatMap((rows) =>
    rows.identityIssues.map((issue) => toDeployIdentityWarning(rows, issue)),
  ),
  ...collectTakenOverReferences(scope),
  ...collectUnreadValues(scope),
  ...collectUnknownValues(scope.bound, scope.catalog),
]

/** What stands below one of these resources needs no word of its own. */
const detachedResources = ({ pkg }: PackageScope): readonly DeployTemplateWarning[] =>
  pkg.masterDataResources.toArray().flatMap((resource) => {
    const parentId = ParentRef.parentId(resource.parent)
    const checked = checkResourceParent(pkg.masterDataResources, resource)
    if (checked.kind === 'success' || parentId === undefined) return []
    const reason = checked.error.kind === 'resourceParentCycle' ? 'circular' : 'missing'
    return [{ kind: 'parentOutsideNamespaces', ...MasterDataResourceSite.fromResource(resource), parentId, reason }]
  })

const writeConflictWarnings = ({ pkg }: PackageScope): readonly DeployTemplateWarning[] =>
  pkg.masterDataResources.toArray().flatMap((resource) =>
    resourceWriteConflicts(resource).map((conflict) => {
      const report: MasterDataBuildWarning = { ...conflict, resourceId: resource.id }
      return { kind: 'masterDataBuildWarning', ...MasterDataResourceSite.fromResource(resource), reports: [report] }
    }),
  )

/** Rows and changes that are part of no type: no package sends them. */
export function unresolvedInstanceTypes({
  pkg,
  project,
}: Pick<PackageScope, 'pkg' | 'project'>): readonly DeployTemplateWarning[] {
  const isUnresolved = (type: PackageTypeKey): boolean =>
    InstanceTypeResolution.resolve({ project, rowPackage: pkg, type }).kind !== 'resolved'
  const warningOf = (instanceId: DomainTypeInstanceId, type: PackageTypeKey): DeployTemplateWarning => ({
    kind: 'instanceTypeUnresolved',
    packageId: pkg.id,
    instanceId,
    instanceTypeId: type.domainTypeId,
    instanceTypePackageId: type.packageId,
  })
  const { authoredInstances: rows, overlayInstances: overlays } = pkg
  return [
    ...rows.types
      .filter(isUnresolved)
      .flatMap((type) => Array.from(rows.getByType(type), ({ id }) => warningOf(id, type))),
    ...overlays.types
      .filter(isUnresolved)
      .flatMap((type) =>
        Array.from(overlays.getByType(type), ({ sourceInstanceId }) => warningOf(sourceInstanceId, type)),
      ),
  ]
}

const inlineElementWarning = (found: InlineElementDeployIssue): DeployTemplateWarning => ({
  kind: found.issue.code,
  ...found,
})

/**
 * Changes of rows that are not there come before those of rows that a dependency hides, and those of rows that the
 * package does not reach come last.
 */
function skippedOverlays({ composition, domainType }: ComposedDeployRows): readonly DeployTemplateWarning[] {
  const overlays = composition.overlayRecords
  const siteOf = (source: OverlayRecord) => ({
    source,
    packageId: source.packageId,
    domainType,
    rowId: source.overlay.sourceInstanceId,
  })
  return [
    ...overlays.flatMap((source): DeployTemplateWarning[] => {
      if (source.outcome.kind !== 'unmatchedOverlay') return []
      const kind = source.outcome.reason === 'ownRow' ? 'overlayOnOwnRow' : 'overlayTargetsMissingRow'
      return [{ kind, ...siteOf(source) }]
    }),
    ...overlays.flatMap((source): DeployTemplateWarning[] =>
      source.outcome.kind === 'overlayOnSuppressedRow' ? [{ kind: source.outcome.kind, ...siteOf(source) }] : [],
    ),
    ...overlays.flatMap((source): DeployTemplateWarning[] =>
      source.outcome.kind === 'overlayOutsideDependencies' ? [{ ...source.outcome, ...siteOf(source) }] : [],
    ),
  ]
}

export function toDeployIdentityWarning(
  { composition: { type: canonicalType }, domainType }: ComposedDeployRows,
  issue: ComposedDeployIdentityIssue,
): DeployTemplateWarning {
  const { authorPackageId, rowKey, instanceId: rowId } = issue
  const ofRow = { domainType, authorPackageId, rowKey, rowId }
  switch (issue.kind) {
    case 'compositeKeyValueInvalid': {
      const cause = CompositeKeyFailureDetail.from(issue.failure)
      return { kind: 'compositeKeyDeployIdInvalid', ...ofRow, cause, memberId: issue.failure.member?.propertyId }
    }
    case 'deployIdCollision': {
      const { deployId, keyPropertyIds, count } = issue
      return { kind: 'compositeKeyDeployIdCollision', ...ofRow, deployId, canonicalType, keyPropertyIds, count }
    }
    case 'storedIdShadowed': {
      const { deployId, keyPropertyIds, shadowingInstanceIds: shadowingRowIds, storedIdKey } = issue
      const shadowed = { deployId, canonicalType, keyPropertyIds, shadowingRowIds, storedIdKey }
      return { kind: 'compositeKeyStoredIdShadowed', ...ofRow, ...shadowed }
    }
    default:
      return assertNever(issue)
  }
}
