import { type OwnedElements, walkOwnedSchemas } from '#codegen/binders/context/owned-models.ts'
import { planningOf } from '#codegen/binders/context/planning.ts'
import { isReservedPropertyName, isReservedTypeName } from '#codegen/csharp-text/reserved-names.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelEmission } from '#core/model/canonical-types/canonical-type-registry.ts'
import { type DomainTypeProperty, InlineElementSchema } from '#core/model/domain-types/properties/property-tree.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { type Fault, NO_FAULTS, type PackageCheck } from '#core/validation/packages/findings.ts'
import type { TypeIssue } from '#core/validation/types/type-issues.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

type FaultsByPackage = ReadonlyMap<PackageId, readonly Fault[]>

const faultsOfProjects = new WeakChainCache<FaultsByPackage>()

/** Names of types and properties with which the generated classes would not compile. Told where each was given. */
export const reservedNameFaults: PackageCheck = ({ bound: { pkg, project }, catalog }) =>
  cachedComputeWeakChain(faultsOfProjects, [project.structure, catalog], '', () => faultsIn(project, catalog)).get(
    pkg.id,
  ) ?? NO_FAULTS

function faultsIn(project: Project, catalog: Catalog): FaultsByPackage {
  const { index, registry } = planningOf(project, catalog, '')
  const found = index.entries.flatMap(({ pkg, snapshots }) =>
    registry
      .selectModelEmissions(pkg, snapshots.values())
      .flatMap((emission) => [
        ...namesOfType(pkg.id, emission),
        ...walkOwnedSchemas(emission).flatMap(namesOfElements),
      ]),
  )
  return Map.groupBy(found, ({ subject }) => subject.packageId)
}

const faultAt = ({ packageId, domainTypeId }: PackageTypeKey, source: TypeIssue): Fault => ({
  family: 'typeIssue',
  subject: { kind: 'domainType', packageId, domainTypeId },
  tier: 'error',
  source,
})

function namesOfType(packageId: PackageId, { snapshot, emitTypeName }: ModelEmission): readonly Fault[] {
  const { resolved } = snapshot
  const ownType = { packageId, domainTypeId: snapshot.id }
  const ofType = isReservedTypeName(emitTypeName)
    ? [faultAt(ownType, { kind: 'typeNameReserved', name: emitTypeName })]
    : []
  return [
    ...ofType,
    ...reservedAmong(resolved.effectiveProperties.ordered, emitTypeName).map(({ id, name }) =>
      faultAt(resolved.properties.getDeclaringType(id) ?? ownType, {
        kind: 'propertyNameReserved',
        name,
        propertyPath: [id],
        propertyNames: [name],
      }),
    ),
  ]
}

function namesOfElements({ rows: { declaringHost }, schema, steps, names }: OwnedElements): readonly Fault[] {
  const above = steps.map(({ propertyId, propertyName }) => ({ id: propertyId, name: propertyName }))
  return reservedAmong(InlineElementSchema.effectiveProperties(schema).ordered, names.modelName).map(({ id, name }) =>
    faultAt(declaringHost, {
      kind: 'propertyNameReserved',
      name,
      propertyPath: [...above.map((step) => step.id), id],
      propertyNames: [...above.map((step) => step.name), name],
    }),
  )
}

const reservedAmong = (properties: readonly DomainTypeProperty[], typeName: string): readonly DomainTypeProperty[] =>
  properties.filter(({ name }) => isReservedPropertyName(name, typeName))
