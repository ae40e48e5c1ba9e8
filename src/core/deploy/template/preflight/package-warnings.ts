import type { MasterDataBuildWarning } from '#core/deploy/build/build-warnings.ts'
import type { BuildScope } from '#core/deploy/build/graph/build-inputs.ts'
import type { ComposedDeployIdentityIssue } from '#core/deploy/rows/deploy-row-types.ts'
import { type DeployTemplateWarning, MasterDataResourceSite } from '#core/deploy/template/deploy-warnings.ts'
import type { Project } from '#core/model/project/project.ts'
import type { TypeResolution } from '#core/model/project/types/type-resolutions.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { ParentRef } from '#core/model/references/parent-ref.ts'
import { checkResourceParent } from '#core/model/resources/resource-collections.ts'
import type { OverlayRecord } from '#core/rows/composition/row-composition.ts'
import type { InlineElementDeployIssue } from '#core/rows/identity/deploy/deploy-identity-issue.ts'
import { InstanceTypeResolution } from '#core/rows/identity/instance-type-resolution.ts'
import { CompositeKeyFailureDetail } from '#core/rows/identity/keys/composite-key-failure.ts'
import { resourceWriteConflicts } from '#core/transforms/binding-checks/schema/resource-binding-facts.ts'
import { overlayTransformHosts } from '#core/transforms/transform-checks/overlays/overlay-transform-selection.ts'
import { resourceTransformTargets } from '#core/transforms/transform-checks/overlays/resource-transforms.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { DomainTypeInstanceId, PackageId } from '#core/values/names/identifiers.ts'
import type { ComposedDeployRows, MasterDataDeployRows } from './deploy-rows.ts'
import { collectInvalidFields } from './invalid-fields.ts'
import { collectTakenOverReferences } from './taken-over-references.ts'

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
  ...orphanedTransforms(scope),
  ...deployRows.inlineIssues.map(inlineElementWarning),
  ...deployRows.compositions.flatMap((rows) => skippedOverlays(scope, rows)),
  ...deployRows.compositions.flatMap((rows) =>
    rows.identityIssues.map((issue) => toDeployIdentityWarning(scope.project, rows, issue)),
  ),
  ...collectTakenOverReferences(scope),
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

function unresolvedInstanceTypes({ pkg, project }: PackageScope): readonly DeployTemplateWarning[] {
  const isUnresolved = (type: PackageTypeKey): boolean =>
    InstanceTypeResolution.resolve({ project, rowPackage: pkg, type }).kind !== 'resolved'
  const warningOf = (instanceId: DomainTypeInstanceId, type: PackageTypeKey): DeployTemplateWarning => ({
    kind: 'instanceTypeUnresolved',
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

/** Transforms over properties that the type no longer inherits: nothing runs them, and their actions are missing. */
function orphanedTransforms({ pkg, project, bound }: PackageScope): readonly DeployTemplateWarning[] {
  const own = [...project.typeIndex.resolvedTypesInPackage(pkg).values()]
  const hosts = new Map<string, TypeResolution>()
  for (const resource of pkg.masterDataResources) {
    for (const { mountedTypeId } of resourceTransformTargets(resource, bound)) {
      for (const { hostPkg, hostResolution } of overlayTransformHosts(mountedTypeId, pkg, project)) {
        if (hostPkg.id !== pkg.id) hosts.set(PackageTypeKey.toKeyString(hostResolution.declaration), hostResolution)
      }
    }
  }
  return [...own, ...hosts.values()].flatMap(orphanedTransformsOf)
}

function orphanedTransformsOf(resolution: TypeResolution): readonly DeployTemplateWarning[] {
  if (resolution.kind !== 'overlay' || resolution.source === undefined) return []
  const { declaration, domainType, resolved, source } = resolution
  const inherited = source.resolved.effectiveProperties.byId
  return domainType.actionPropertyTransforms.toArray().flatMap(({ targetPropertyId }) =>
    inherited.has(targetPropertyId)
      ? []
      : [
          {
            kind: 'actionPropertyTransformTargetMissing',
            packageId: declaration.packageId,
            domainType: { typeId: declaration.domainTypeId, label: { kind: 'resolved', name: resolved.name } },
            targetPropertyId,
          },
        ],
  )
}

const inlineElementWarning = (found: InlineElementDeployIssue): DeployTemplateWarning => ({
  kind: found.issue.code,
  ...found,
})

/** Changes of rows that are not there come before those of rows that a dependency hides. */
function skippedOverlays(
  { project }: PackageScope,
  { composition, domainType }: ComposedDeployRows,
): readonly DeployTemplateWarning[] {
  const overlays = composition.overlayRecords
  const warningOf = (
    kind: 'overlayOnOwnRow' | 'overlayTargetsMissingRow' | 'overlayOnSuppressedRow',
    source: OverlayRecord,
  ): DeployTemplateWarning => ({
    kind,
    source,
    packageId: source.packageId,
    domainType,
    rowId: source.overlay.sourceInstanceId,
    ...repairSiteOf(project, source.packageId, composition.type),
  })
  return [
    ...overlays.flatMap((source) =>
      source.outcome.kind === 'unmatchedOverlay'
        ? [warningOf(source.outcome.reason === 'ownRow' ? 'overlayOnOwnRow' : 'overlayTargetsMissingRow', source)]
        : [],
    ),
    ...overlays.flatMap((source) =>
      source.outcome.kind === 'overlayOnSuppressedRow' ? [warningOf('overlayOnSuppressedRow', source)] : [],
    ),
  ]
}

function toDeployIdentityWarning(
  project: Project,
  { composition: { type: canonicalType }, domainType }: ComposedDeployRows,
  issue: ComposedDeployIdentityIssue,
): DeployTemplateWarning {
  const { authorPackageId, rowKey, instanceId: rowId } = issue
  const ofRow = { domainType, authorPackageId, rowKey, rowId, ...repairSiteOf(project, authorPackageId, canonicalType) }
  switch (issue.kind) {
    case 'compositeKeyValueInvalid':
      return { kind: 'compositeKeyDeployIdInvalid', ...ofRow, cause: CompositeKeyFailureDetail.from(issue.failure) }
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

/** The declaration under which a package shows and changes the rows of a type. */
function repairSiteOf(
  project: Project,
  packageId: PackageId,
  type: PackageTypeKey,
): { readonly repairSite?: PackageTypeKey } {
  const pkg = project.getPackage(packageId)
  const [declaration] = pkg === undefined ? [] : project.typeIndex.declarationsOfRoot(pkg, type)
  return declaration === undefined ? {} : { repairSite: { packageId, domainTypeId: declaration.id } }
}
