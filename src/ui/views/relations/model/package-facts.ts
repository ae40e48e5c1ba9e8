/*
 * Fills a graph builder with the facts of one package: the types that its resources refer to, its
 * master data resources and its user data resources. The local types come first, then each
 * resource adds its own node and the edges that start at it. Findings go into the same builder as
 * the nodes, so the caller gets both from one build.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { ActionProgram } from '#core/model/bindings/action-program.ts'
import { TransformCall } from '#core/model/bindings/transform-invocation.ts'
import { referencedTypeIds } from '#core/model/packages/package.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { ParentRef } from '#core/model/references/parent-ref.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import type { GraphBuilder } from './fact-graph.ts'
import { addTypeNode } from './import-resolution.ts'
import { addMountEdge, addReadEdges, addTransformEdge } from './resource-edges.ts'
import { collectUserDataResources } from './user-data-facts.ts'

/** What one package has, and what its resources use. */
export function collectPackageRelationsFacts(bound: ProjectPackage, catalog: Catalog, builder: GraphBuilder): void {
  const { pkg } = bound
  // Resources often share a type; the set makes sure that each one is handled once, so a missing
  // extended type is not reported once per resource.
  const types = new Set([...pkg.masterDataResources, ...pkg.userDataResources].flatMap(referencedTypeIds))
  for (const typeId of types) addLocalType(builder, bound, typeId)
  for (const resource of pkg.masterDataResources) collectMasterDataResource(builder, bound, resource, catalog)
  collectUserDataResources(builder, bound, catalog)
}

function addLocalType(builder: GraphBuilder, bound: ProjectPackage, domainTypeId: DomainTypeId): void {
  const { pkg, project } = bound
  const type = { packageId: pkg.id, domainTypeId }
  const id = addTypeNode(builder, bound, type)
  const declared = pkg.domainTypes.get(domainTypeId)
  // Only an extension whose source package is in the project goes on. A source package that is
  // gone is reported with the project facts as extendedPackageMissing, and reporting it here too
  // would tell it twice.
  if (id === undefined || declared?.kind !== 'overlay' || !project.getPackage(declared.source.packageId)) return
  // The package is there but the type has no root in it, as when Item extends goods.Item and goods
  // declares no types.
  if (project.typeIndex.resolvedTypeInPackage(pkg, domainTypeId)?.canonicalType === undefined) {
    const subject: ProblemSubject = { kind: 'domainType', ...type }
    builder.addDiagnostic({ kind: 'extendedTypeMissing', subject, type, source: declared.source })
  }
}

function collectMasterDataResource(
  builder: GraphBuilder,
  bound: ProjectPackage,
  resource: MasterDataResource,
  catalog: Catalog,
): void {
  const { parent, location } = resource
  const subject = { kind: 'masterDataResource', packageId: bound.pkg.id, resourceId: resource.id } as const
  builder.addNode({
    subject,
    parentId: ParentRef.parentId(parent),
    arrayProperty: parent.kind === 'arrayElement' ? parent.arrayProperty : undefined,
    isServiceRoot: parent.kind === 'root' && catalog.isRootModel(location),
  })
  addMountEdge(builder, bound, subject, bound.resolveEffectiveMountPath(resource))
  addReadEdges(builder, bound, subject, resource)
  for (const { program, scope } of MasterDataResource.programScopes(resource)) {
    if (program === undefined) continue
    // A call can contain further calls; flattening them gives a nested transform its own edge as
    // well.
    const calls = ActionProgram.transformInvocations(program).flatMap((call) => TransformCall.callsDepthFirst(call))
    // Only a program that fills an action property has a name to show on the edge; for other
    // scopes the edge carries no field.
    const path = scope.kind === 'actionProperty' ? scope.propertyName : undefined
    for (const { target } of calls) addTransformEdge(builder, bound, subject, { target, path })
  }
}
