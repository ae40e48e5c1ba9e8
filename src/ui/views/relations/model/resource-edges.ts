/*
 * Draws the edges that start at a resource: to the type of its rows, to the types its bindings
 * read and to the transforms it calls. Each function resolves its target first and adds the edge
 * only when there is a node to point at. What cannot be resolved may become a diagnostic on the
 * same subject, so one broken reference does not stop the rest.
 */
import type { TransformTarget } from '#core/model/bindings/transform-invocation.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { iterateResourceBindingAccess } from '#core/rows/binding-access/resource-access.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { type GraphBuilder, nodeId } from './fact-graph.ts'
import { addMountTarget, addTypeNode } from './import-resolution.ts'

/** From a resource to the type of its rows. */
export function addMountEdge(
  builder: GraphBuilder,
  bound: ProjectPackage,
  subject: ProblemSubject,
  mountPath: MountPath | undefined,
): void {
  if (mountPath === undefined) return
  const target = addMountTarget(builder, bound, mountPath, subject)
  // For a type of another package that cannot be found, addMountTarget has reported the import and
  // still returned a node, so the edge is drawn. Only a mount without any node ends up here.
  if (target === undefined) builder.addDiagnostic({ kind: 'resourceRowsMissing', subject, mountPath })
  else builder.addEdge({ kind: 'mount', source: nodeId(subject), target })
}

/** From a resource to a transform of its package that it calls. */
export function addTransformEdge(
  builder: GraphBuilder,
  { pkg }: ProjectPackage,
  subject: ProblemSubject,
  { target, path }: { readonly target: TransformTarget; readonly path?: string | undefined },
): void {
  // Only transforms of the package itself get an edge; a target that is not selected or lies in
  // another package is passed over without a finding.
  if (target.kind !== 'selected' || target.transformPackageId !== pkg.id) return
  const { transformPackageId: packageId, transformId: actionTransformId } = target
  const transform = pkg.actionTransforms.get(actionTransformId)
  if (transform === undefined) {
    builder.addDiagnostic({ kind: 'transformMissing', subject, transformId: actionTransformId })
    return
  }
  const used = { kind: 'actionTransform', packageId, actionTransformId } as const
  builder.addEdge({
    kind: 'transform',
    source: nodeId(subject),
    target: builder.addNode({ subject: used, category: transform.category }),
    field: path === undefined ? undefined : { path },
  })
}

/** From a resource to the types whose properties its bindings read. */
export function addReadEdges(
  builder: GraphBuilder,
  bound: ProjectPackage,
  subject: ProblemSubject,
  resource: MasterDataResource | UserDataResource,
): void {
  for (const access of iterateResourceBindingAccess({ resource, bound, checks: 'withoutCatalog' })) {
    if (access.kind !== 'read') continue
    const { parameterName, sourceProperty, actionProperty } = access
    if (sourceProperty.kind === 'failure') {
      const { issue, terminalScope } = sourceProperty.error
      const { packageId } = terminalScope
      // The unresolved scope is checked first: without the package, a message about missing rows
      // would point to the wrong cause. Failures of other kinds add no diagnostic here.
      if (terminalScope.kind === 'unresolved') {
        builder.addDiagnostic({ kind: 'bindingPackageUnreachable', subject, parameterName, packageId })
      } else if (issue.kind === 'mountPathUnresolvable') {
        builder.addDiagnostic({ kind: 'bindingRowsMissing', subject, parameterName, packageId })
      }
      continue
    }
    const { selectedDeclaration, sourceRootMountPath, sourcePackageId, property } = sourceProperty.value
    // The package through which the type comes in: the one the source belongs to if it is foreign,
    // otherwise the first package on a dependency mount. For goods.Item read in shop that is
    // goods. When it stays undefined, the default of addTypeNode applies, which is the declaring
    // package.
    const via =
      sourcePackageId !== bound.pkg.id
        ? sourcePackageId
        : sourceRootMountPath.kind === 'dependency'
          ? sourceRootMountPath.firstHopPackageId
          : undefined
    const target = addTypeNode(builder, bound, selectedDeclaration, via)
    if (target === undefined) continue
    const field = { actionProperty: actionProperty?.name, path: parameterName }
    builder.addEdge({ kind: 'binding', source: nodeId(subject), target, field, propertyName: property.name })
  }
}
