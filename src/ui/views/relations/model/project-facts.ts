/*
 * Builds the graph in which packages are the nodes, joined by their dependencies and by the types
 * they extend. It reads only the structure of the project. A reference to a package that is not
 * there becomes a diagnostic in place of an edge.
 */
import type { Project } from '#core/model/project/project.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { GraphBuilder, nodeId } from './fact-graph.ts'

const packageNodeId = (packageId: PackageId): string => nodeId({ kind: 'package', packageId })

/** The packages alone, with what they declare to build on. */
export function collectProjectRelationsFacts({ structure }: Project) {
  const builder = new GraphBuilder()
  // All packages get a node before any edge is drawn, so a package without dependencies shows up
  // too.
  for (const { id } of structure.values()) builder.addNode({ subject: { kind: 'package', packageId: id } })
  for (const { id, dependencies, domainTypes } of structure.values()) {
    const subject = { kind: 'package', packageId: id } as const
    for (const { packageId } of dependencies) {
      if (structure.has(packageId)) {
        builder.addEdge({ kind: 'dependency', source: packageNodeId(id), target: packageNodeId(packageId) })
      } else builder.addDiagnostic({ kind: 'dependencyMissing', subject, packageId })
    }
    for (const { id: domainTypeId, source, name } of domainTypes.getOverlayTypes()) {
      const extended = structure.get(source.packageId)
      if (extended !== undefined) {
        const target = packageNodeId(source.packageId)
        // The edge shows the name that the extended type has in its own package. If that package
        // no longer declares the type, the name of the extension stands in.
        const propertyName = extended.domainTypes.get(source.domainTypeId)?.name ?? name
        builder.addEdge({ kind: 'extension', source: packageNodeId(id), target, propertyName })
      } else {
        const type = { packageId: id, domainTypeId }
        builder.addDiagnostic({ kind: 'extendedPackageMissing', subject, type, packageId: source.packageId })
      }
    }
  }
  return builder.build()
}
