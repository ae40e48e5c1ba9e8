import type { Catalog } from '#core/catalog/catalog.ts'
import { effectiveResourceMounts } from '#core/model/bound-resources/effective-mounts.ts'
import { resolveAllUserDataRoots } from '#core/model/packages/user-data-roots.ts'
import { mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { type GraphBuilder, masterDataNodeId, nodeId } from './fact-graph.ts'
import { addMountTarget } from './import-resolution.ts'
import { addMountEdge, addReadEdges, addTransformEdge } from './resource-edges.ts'

/** What players have, and the master data and types that it belongs to. */
export function collectUserDataResources(builder: GraphBuilder, bound: ProjectPackage, catalog: Catalog): void {
  const { pkg } = bound
  const rootMasters = pkg.masterDataResources
    .toArray()
    .filter(({ parent, location }) => {
      const root = catalog.getService(location.service)?.getSelectableRootModel()
      return parent.kind === 'root' && (root === undefined || catalog.isRootModel(location))
    })
    .map(({ id }) => id)
  const roots = resolveAllUserDataRoots(pkg.structure, new Set(rootMasters))
  for (const mounted of effectiveResourceMounts(pkg.structure)) {
    if (mounted.kind === 'masterData') continue
    const { resource, effectiveMountPath } = mounted
    const subject = { kind: 'userDataResource', packageId: pkg.id, resourceId: resource.id } as const
    const source = builder.addNode({ subject, rootMasterId: roots.get(resource.id) })
    const { linkedMasterResourceId: linked } = resource
    if (linked !== undefined) {
      builder.addEdge({ kind: 'masterLink', source, target: masterDataNodeId(pkg.id, linked) })
    }
    addMountEdge(builder, bound, subject, effectiveMountPath)
    addReadEdges(builder, bound, subject, resource)
    for (const { parameterName: path, entries } of resource.declaredBindings.filterByKind('transformDecode')) {
      for (const { target } of entries) addTransformEdge(builder, bound, subject, { target, path })
    }
    for (const { parameterName, mountPath, propertyId } of foundRows(resource)) {
      const site = bound.resolveMountPathToSite(mountPath)
      const target = addMountTarget(builder, bound, mountPath, subject)
      if (target === undefined) {
        builder.addDiagnostic({ kind: 'bindingRowsMissing', subject, parameterName, packageId: pkg.id })
        continue
      }
      const propertyName = site && mountedSiteEffectiveProperties(site).byId.get(propertyId)?.name
      builder.addEdge({
        kind: 'binding',
        source: nodeId(subject),
        target,
        field: { path: parameterName },
        propertyName,
      })
    }
  }
}

/** Rows that the data of a player is matched with, and the property that finds them. */
function foundRows({ projectionBindings, declaredBindings }: UserDataResource): readonly {
  readonly parameterName: string
  readonly mountPath: MountPath
  readonly propertyId: PropertyId
}[] {
  return [
    ...projectionBindings.ofKind('arrayMembership').map(({ parameterName, targetMountPath, targetKeyPropertyId }) => ({
      parameterName,
      mountPath: targetMountPath,
      propertyId: targetKeyPropertyId,
    })),
    ...declaredBindings.filterByKind('zuqRef').flatMap(({ parameterName, keyMappings }) =>
      keyMappings.map(({ targetMountPath, targetKeyPropertyId }) => ({
        parameterName,
        mountPath: targetMountPath,
        propertyId: targetKeyPropertyId,
      })),
    ),
  ]
}
