import type { BuildScope } from '#core/deploy/master-data/graph/build-inputs.ts'
import { packageMasterDataAnalysis } from '#core/deploy/rows/package-analysis.ts'
import { type DeployTemplateWarning, MasterDataResourceSite } from '#core/deploy/template/deploy-warnings.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { TypeResolution } from '#core/model/project/types/type-resolutions.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { ProgramSiteFinding } from '#core/transforms/binding-checks/documents/program-issues.ts'
import {
  type ActionPropertyTransformDiagnostic,
  collectOverlayActionTransformIssues,
} from '#core/transforms/transform-checks/overlays/overlay-transform-diagnostics.ts'
import { overlayTransformHosts } from '#core/transforms/transform-checks/overlays/overlay-transform-selection.ts'
import { resourceTransformTargets } from '#core/transforms/transform-checks/overlays/resource-transforms.ts'
import type { TransformValidationError } from '#core/transforms/transform-checks/transform-validation-error.ts'

type CallScope = Pick<BuildScope, 'pkg' | 'project' | 'bound' | 'catalog'>

/** Calls that give other actions than their authors mean, or none: of resources, then of overlays. */
export const collectFaultyTransformCalls = (scope: CallScope): readonly DeployTemplateWarning[] => [
  ...faultyResourceCalls(scope),
  ...faultyOverlayCalls(scope),
]

const faultyResourceCalls = ({ pkg, project, catalog }: CallScope): readonly DeployTemplateWarning[] => {
  const { analyses } = packageMasterDataAnalysis({ pkg, project, catalog })
  return pkg.masterDataResources.toArray().flatMap((resource) =>
    (analyses.get(resource.id)?.documentValidation.documentIssues.programSites ?? []).flatMap((site) => {
      const error = callErrorOf(site)
      if (error === undefined || site.kind === 'resourceStructure') return []
      return [
        {
          kind: 'transformCallInvalid' as const,
          ...MasterDataResourceSite.fromResource(resource),
          scope: site.scope,
          error,
        },
      ]
    }),
  )
}

/** Without what merely deserves a look. */
function callErrorOf(site: ProgramSiteFinding): TransformValidationError | undefined {
  if (site.kind === 'bindingError') {
    return site.issue.code === 'transformInvalid' ? site.issue.transformError : undefined
  }
  if (site.kind !== 'bindingWarning' || site.issue.kind !== 'transformValidationWarning') return undefined
  return site.issue.blocksGeneration ? site.issue.transformError : undefined
}

/** Of the package itself, and of others for what its resources send. */
function faultyOverlayCalls({ pkg, project, bound, catalog }: CallScope): readonly DeployTemplateWarning[] {
  const hosts = new Map<string, readonly [Package, TypeResolution]>()
  const add = (host: Package, resolution: TypeResolution) =>
    hosts.set(PackageTypeKey.toKeyString(resolution.declaration), [host, resolution])
  for (const resolution of project.typeIndex.resolvedTypesInPackage(pkg).values()) add(pkg, resolution)
  for (const resource of pkg.masterDataResources) {
    for (const { mountedTypeId } of resourceTransformTargets(resource, bound)) {
      for (const { hostPkg, hostResolution } of overlayTransformHosts(mountedTypeId, pkg, project)) {
        add(hostPkg, hostResolution)
      }
    }
  }
  return Array.from(hosts.values()).flatMap(([host, resolution]) =>
    overlayCallWarnings(resolution, { pkg: host, project, catalog }),
  )
}

type HostScope = Pick<CallScope, 'pkg' | 'project' | 'catalog'>

const overlayCallWarnings = (resolution: TypeResolution, host: HostScope): readonly DeployTemplateWarning[] =>
  collectOverlayActionTransformIssues({
    ...host,
    resolution,
    resolveActionLiteralCategory: (name) => host.catalog.getActionCategory(name),
  }).flatMap((issue) => overlayCallWarning(resolution, issue) ?? [])

function overlayCallWarning(
  { declaration, resolved }: TypeResolution,
  issue: ActionPropertyTransformDiagnostic,
): DeployTemplateWarning | undefined {
  const { packageId, domainTypeId: typeId } = declaration
  const site = { packageId, domainType: { typeId, label: { kind: 'resolved', name: resolved.name } } } as const
  const { targetPropertyId } = issue
  switch (issue.kind) {
    case 'orphanedTarget':
      return { kind: 'actionPropertyTransformTargetMissing', ...site, targetPropertyId }
    // The build tells these at the resource whose actions are missing.
    case 'replaceConflict':
    case 'transformNotFound':
      return undefined
    default:
      return { kind: 'actionPropertyTransformInvalid', ...site, issue }
  }
}

/** Transforms of overlays whose type is gone, so that nobody can tell what they were laid over. */
export const unreadableOverlayCalls = (host: HostScope): readonly DeployTemplateWarning[] =>
  Array.from(host.project.typeIndex.resolvedTypesInPackage(host.pkg).values()).flatMap((resolution) =>
    resolution.canonicalType === undefined ? overlayCallWarnings(resolution, host) : [],
  )
