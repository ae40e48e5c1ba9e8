/*
 * Finds the type of the records in an inline list and merges the properties that all its
 * declarations within reach of a package give it. The type id is looked up from the package that
 * declares the list, whereas the declarations are gathered from the dependency closure of the
 * bound package. The same list can therefore have more properties in a dependent package than
 * where it was declared. Each property keeps a link to the declaration it was taken from.
 */
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { MountedSite } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import type { TypeResolution } from '#core/model/project/types/type-resolutions.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import type { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'

/** The properties that several declarations give one type. */
export type LineageProperties = {
  readonly properties: ResolvedType['properties']['effective']
  /** The declaration that brought each property in. */
  readonly declarationOf: ReadonlyMap<PropertyId, TypeResolution>
}

/** Of two properties with one id, that of the ordinally smaller package counts. */
function composeLineages(declarations: readonly TypeResolution[]): LineageProperties {
  const [only, ...others] = declarations
  if (only !== undefined && others.length === 0) {
    // A single declaration needs no merge, so its own effective properties are passed on as they
    // are.
    const properties = only.resolved.properties.effective
    return { properties, declarationOf: new Map(properties.ordered.map(({ id }) => [id, only])) }
  }
  const byId = new Map<PropertyId, DomainTypeProperty>()
  const byName = new Map<PropertyName, DomainTypeProperty>()
  const declarationOf = new Map<PropertyId, TypeResolution>()
  // Sorting a copy makes the outcome independent of the order in which declarations arrive. With
  // `shared` as int32 in `left` and as string in `right`, `left` sorts first and int32 stays.
  for (const resolution of declarations.toSorted(byDeclaration)) {
    for (const property of resolution.resolved.effectiveProperties.ordered) {
      // The first property wins whole; nothing of a later one with the same id is mixed in.
      if (byId.has(property.id)) continue
      byId.set(property.id, property)
      declarationOf.set(property.id, resolution)
      // Two ids may share a name. Both then stay in `ordered` and `byId`, while a lookup by name
      // finds the first.
      if (!byName.has(property.name)) byName.set(property.name, property)
    }
  }
  return { properties: { ordered: [...byId.values()], byId, byName }, declarationOf }
}

/**
 * The type id breaks the tie between declarations in one package.
 */
const byDeclaration = ({ declaration: a }: TypeResolution, { declaration: b }: TypeResolution): number =>
  compareIdentifierOrdinal(a.packageId, b.packageId) || compareIdentifierOrdinal(a.domainTypeId, b.domainTypeId)

/** A property that holds a list of records of another type. */
type InlineListProperty = {
  readonly site: MountedSite
  readonly propertyId: PropertyId
  readonly targetTypeId: DomainTypeId
}

export type ListInlineElement = LineageProperties & {
  /** What the type id means to the package that declares the list. */
  readonly resolution: TypeResolution
}

/** The type of the records in a list, with all that a package sees of it. */
export function resolveListInlineElement(
  { site, propertyId, targetTypeId }: InlineListProperty,
  bound: ProjectPackage,
): ListInlineElement | undefined {
  const { project, pkg } = bound
  const { typeIndex, dependencyGraph } = project
  // For a mounted type this is the type that declares the property, which need not be the mounted
  // type itself. The target id must be read from that type's package, as its closure decides what
  // the id refers to.
  const declaring =
    site.kind === 'inlineElement'
      ? site.declaringHost
      : site.resolution.resolved.properties.getDeclaringType(propertyId)
  const declaringPackage = declaring && project.getPackage(declaring.packageId)
  if (declaringPackage === undefined) return undefined
  const found = typeIndex.resolveTypeIdInClosureOf(declaringPackage, targetTypeId, { lookup: 'declaration' })
  if (found.kind !== 'resolved') return undefined
  const resolution = bound.requireTypeResolution(found.match.pkg, found.match.domainType.id)
  const { canonicalType } = resolution
  // Without a canonical type there is no root by which to find further declarations, so the one
  // found stands alone.
  if (canonicalType === undefined) return { resolution, ...composeLineages([resolution]) }
  // Seen from `game`, this yields the declarations in `left` and `right`; seen from `base`, just
  // its own.
  const declarations = typeIndex
    .furthestDeclarationsOfRoot(dependencyGraph.getDependencyClosurePackages(pkg), canonicalType)
    .map((declaration) => bound.requireTypeResolution(declaration.pkg, declaration.domainType.id))
  return { resolution, ...composeLineages(declarations) }
}
