import type { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import type { Package, PackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { type TypeResolution, typeResolutionLineage } from '#core/model/project/types/type-resolutions.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { deploySourceUnresolved } from '#core/rows/identity/deploy/deploy-row-selection.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import type { DomainTypeInstanceId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import { deployViewOf } from './deploy-view.ts'

type AbsentProperty = {
  readonly propertyId: PropertyId
  /** Absent when no declaration that the package builds on knows it any more. */
  readonly propertyName?: PropertyName | undefined
  /** Rows of the package that hold a value. */
  readonly inRows: readonly DomainTypeInstanceId[]
  /** Reads the values for a deployment, or declares the property on top of the package. */
  readonly declaredBy?: PackageRef | undefined
}

/** Rows of a package hold values of properties that the package does not declare. */
export type AbsentPropertyValuesIssue = {
  readonly kind: 'valuesOfAbsentProperties'
  readonly properties: readonly AbsentProperty[]
  /** Those whose values nobody reads, so that they can be dropped. */
  readonly removableProperties: readonly PropertyId[]
  readonly deployViewKnown: boolean
  /** The type of these rows, where the package declares nothing of it: then their table has the values, and no page of a type. */
  readonly rowType?: PackageTypeKey
}

type TypeScope = Pick<PackageReadScope, 'project' | 'pkg'>

/** Nobody can tell which properties the package has while one of its declarations is broken. */
export function absentPropertyValuesOf(
  scope: TypeScope,
  type: PackageTypeKey,
): AbsentPropertyValuesIssue | { readonly kind: 'sourceUnresolved'; readonly declaration: PackageTypeKey } {
  const { project, pkg } = scope
  const own = declarationsReadingRows(project, pkg, type)
  if (own.unresolved !== undefined) return { kind: 'sourceUnresolved', declaration: own.unresolved.declaration }
  const view = deployViewOf(scope, type)
  const dependents = dependentDeclarationsOf(scope, type)
  const deployViewKnown = view !== undefined && dependents.every(({ unresolved }) => unresolved === undefined)
  const properties = Array.from(holdersOfValues(pkg, type), ([propertyId, inRows]): AbsentProperty => {
    const dependent = dependents.find(({ declarations }) => declares(declarations, propertyId))
    const declaredBy = view?.properties.byId.has(propertyId) ? view.viewPackage : dependent?.pkg.toRef()
    const declared = [...own.declarations.flatMap(typeResolutionLineage), ...(dependent?.declarations ?? [])]
    const propertyName = nameAmong(declared, propertyId) ?? view?.properties.byId.get(propertyId)?.name
    return { propertyId, propertyName, inRows, declaredBy }
  }).filter(({ propertyId }) => !declares(own.declarations, propertyId) && !lostName(own.declarations, propertyId))
  return {
    kind: 'valuesOfAbsentProperties',
    properties,
    removableProperties: deployViewKnown
      ? properties.filter(({ declaredBy }) => declaredBy === undefined).map(({ propertyId }) => propertyId)
      : [],
    deployViewKnown,
  }
}

const declares = (declarations: readonly TypeResolution[], propertyId: PropertyId): boolean =>
  declarations.some(({ resolved }) => resolved.effectiveProperties.byId.has(propertyId))

/** A property that another one robs of its name keeps its values: it has them again once one of the two is renamed. */
const lostName = (declarations: readonly TypeResolution[], propertyId: PropertyId): boolean =>
  declarations.some(({ resolved }) => resolved.properties.getResolvedById(propertyId)?.state === 'nameTaken')

const nameAmong = (declarations: readonly TypeResolution[], propertyId: PropertyId): PropertyName | undefined =>
  declarations
    .map(({ resolved }) => resolved.effectiveProperties.byId.get(propertyId)?.name)
    .find((name) => name !== undefined)

/** Rows with a value, by property; the package's own rows first, then those of others that it changes. */
function holdersOfValues(pkg: Package, type: PackageTypeKey): ReadonlyMap<PropertyId, readonly DomainTypeInstanceId[]> {
  const holders = new Map<PropertyId, DomainTypeInstanceId[]>()
  const add = (rowId: DomainTypeInstanceId, values: ReadonlyMap<PropertyId, unknown>) => {
    for (const propertyId of values.keys()) entryOf(holders, propertyId, () => []).push(rowId)
  }
  for (const { id, values } of pkg.authoredInstances.getByType(type)) add(id, values)
  for (const { sourceInstanceId, overrides } of pkg.overlayInstances.getByType(type)) add(sourceInstanceId, overrides)
  return holders
}

type ReadingDeclarations = {
  readonly pkg: Package
  readonly declarations: readonly TypeResolution[]
  /** The first one whose source is broken and could be a declaration of the type. */
  readonly unresolved?: TypeResolution | undefined
}

/** The declarations of a package under which it reads the rows of a type. */
function declarationsReadingRows(project: Project, pkg: Package, type: PackageTypeKey): ReadingDeclarations {
  const resolutions = Array.from(project.typeIndex.resolvedTypesInPackage(pkg).values())
  const couldMeanType = (resolution: TypeResolution): boolean => {
    const { sourcePackageId } = deploySourceUnresolved(resolution).source
    const source = project.getPackage(sourcePackageId)
    return source === undefined || project.dependencyGraph.closureIncludes(source, type.packageId)
  }
  return {
    pkg,
    declarations: resolutions.filter(
      ({ canonicalType }) => canonicalType !== undefined && PackageTypeKey.equals(canonicalType, type),
    ),
    unresolved: resolutions.find((resolution) => resolution.canonicalType === undefined && couldMeanType(resolution)),
  }
}

/** Of all packages that build on this one. */
const dependentDeclarationsOf = ({ project, pkg }: TypeScope, type: PackageTypeKey): readonly ReadingDeclarations[] =>
  project.dependencyGraph
    .getTransitiveReverseDependents(pkg.id)
    .map((dependent) => declarationsReadingRows(project, dependent, type))
